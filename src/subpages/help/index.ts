import type { Component } from 'vue'
import Help from './help.vue'

export default { help: Help } satisfies Record<string, Component>
