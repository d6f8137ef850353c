import type { Component } from 'vue'
import Detail from './detail.vue'
import Edit from './edit.vue'
import List from './list.vue'
import SelectAssets from './select-assets.vue'
import Sort from './sort.vue'

export default {
  'subpages/goal-account/list': List,
  'subpages/goal-account/detail': Detail,
  'subpages/goal-account/edit': Edit,
  'subpages/goal-account/select-assets': SelectAssets,
  'subpages/goal-account/sort': Sort,
} satisfies Record<string, Component>
