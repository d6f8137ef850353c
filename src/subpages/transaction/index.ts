import type { Component } from 'vue'
import RecordCustom from './record/record-custom.vue'
import RecordTrade from './record/record.vue'

export default {
  'record/record': RecordTrade,
  'record/record-custom': RecordCustom,
} satisfies Record<string, Component>
