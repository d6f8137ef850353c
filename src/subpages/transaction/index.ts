import type { Component } from 'vue'
import List from './list/list.vue'
import RecordCustom from './record/record-custom.vue'
import RecordTrade from './record/record.vue'

export default {
  'list/list': List,
  'record/record': RecordTrade,
  'record/record-custom': RecordCustom,
} satisfies Record<string, Component>
