import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import List from './list/list.vue'
import PendingTransactions from './pending-transactions/pending-transactions.vue'
import RecordCustom from './record/record-custom.vue'
import RecordTrade from './record/record.vue'
import Records from './records/records.vue'
import RecurringCenter from './recurring-center/recurring-center.vue'
import RecurringRecords from './recurring-records/recurring-records.vue'

export default {
  'account-records': Records,
  'portfolio-records': Records,
  'detail/detail': Detail,
  'list/list': List,
  'pending-transactions/pending-transactions': PendingTransactions,
  'record/record': RecordTrade,
  'record/record-custom': RecordCustom,
  'recurring-center/recurring-center': RecurringCenter,
  'recurring-records': RecurringRecords,
} satisfies Record<string, Component>
