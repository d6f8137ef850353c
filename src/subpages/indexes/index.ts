import type { Component } from 'vue'
import AddIndex from './add-index.vue'
import AllIndexes from './all-indexes.vue'
import IndexSort from './index-sort.vue'
import Analysis from './index.vue'
import Overview from './overview.vue'
import Records from './records.vue'
import SelectAssets from './select-assets.vue'

export default {
  'subpages/index-cost/overview': Overview,
  'subpages/index-cost/all-indexes': AllIndexes,
  'subpages/index-cost/index-sort': IndexSort,
  'subpages/index-cost/index': Analysis,
  'subpages/index-cost/records': Records,
  'subpages/index-cost/select-assets': SelectAssets,
  'subpages/index-cost/add-index': AddIndex,
} satisfies Record<string, Component>
