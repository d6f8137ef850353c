import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import Edit from './edit/edit.vue'
import List from './list/list.vue'
import Ocr from './ocr/ocr.vue'

export default {
  'subpages/insurance/list': List,
  'subpages/insurance/detail': Detail,
  'subpages/insurance/edit': Edit,
  'subpages/insurance/ocr': Ocr,
} satisfies Record<string, Component>
