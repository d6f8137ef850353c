import type { Component } from 'vue'
import Detail from './detail.vue'
import List from './list.vue'

export default {
  'subpages/valuation/list': List,
  'subpages/valuation/detail': Detail,
} satisfies Record<string, Component>
