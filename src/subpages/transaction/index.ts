import type { Component } from 'vue'
import RecordPage from './record/record.vue'

export default {
  'record/record': RecordPage,
} satisfies Record<string, Component>
