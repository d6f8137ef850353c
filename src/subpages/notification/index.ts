import type { Component } from 'vue'
import Detail from './detail.vue'
import List from './list.vue'

export default { list: List, detail: Detail } satisfies Record<string, Component>
