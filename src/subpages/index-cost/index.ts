import type { Component } from 'vue'
import AddIndex from './add-index.vue'
import AllIndexes from './all-indexes.vue'
import IndexSort from './index-sort.vue'
import Analysis from './index.vue'
import Overview from './overview.vue'
import Records from './records.vue'
import SelectAssets from './select-assets.vue'

export default {
  overview: Overview,
  'all-indexes': AllIndexes,
  'index-sort': IndexSort,
  index: Analysis,
  records: Records,
  'select-assets': SelectAssets,
  'add-index': AddIndex,
} satisfies Record<string, Component>
