import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import Edit from './edit/edit.vue'
import List from './list/list.vue'

export default { list: List, detail: Detail, edit: Edit } satisfies Record<string, Component>
