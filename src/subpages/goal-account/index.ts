import type { Component } from 'vue'
import Detail from './detail.vue'
import Edit from './edit.vue'
import List from './list.vue'
import SelectAssets from './select-assets.vue'
import Sort from './sort.vue'

export default {
  list: List,
  detail: Detail,
  edit: Edit,
  'select-assets': SelectAssets,
  sort: Sort,
} satisfies Record<string, Component>
