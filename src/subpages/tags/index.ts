import type { Component } from 'vue'
import AssetTagFilter from './asset-tag-filter/asset-tag-filter.vue'
import BatchTag from './batch-tag/batch-tag.vue'
import TagManager from './tag-manager/tag-manager.vue'
import TagTypeSort from './tag-type-sort/tag-type-sort.vue'
import TagValueSort from './tag-value-sort/tag-value-sort.vue'

export default {
  'subpages/portfolio/asset-tag-filter/asset-tag-filter': AssetTagFilter,
  'subpages/portfolio/batch-tag/batch-tag': BatchTag,
  'subpages/portfolio/tag-manager/tag-manager': TagManager,
  'subpages/portfolio/tag-type-sort/tag-type-sort': TagTypeSort,
  'subpages/portfolio/tag-value-sort/tag-value-sort': TagValueSort,
} satisfies Record<string, Component>
