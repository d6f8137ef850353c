import type { Component } from 'vue'
import RecurringCenter from './recurring-center/recurring-center.vue'
import RecurringRecords from './recurring-records/recurring-records.vue'

export default {
  'subpages/transaction/recurring-center/recurring-center': RecurringCenter,
  'subpages/transaction/recurring-records': RecurringRecords,
} satisfies Record<string, Component>
