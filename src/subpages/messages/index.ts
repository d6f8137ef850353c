import type { Component } from 'vue'
import Detail from './detail.vue'
import List from './list.vue'

export default {
  'subpages/notification/list': List,
  'subpages/notification/detail': Detail,
} satisfies Record<string, Component>
