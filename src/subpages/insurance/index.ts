import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import Edit from './edit/edit.vue'
import List from './list/list.vue'
import Ocr from './ocr/ocr.vue'

export default { list: List, detail: Detail, edit: Edit, ocr: Ocr } satisfies Record<string, Component>
