import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import List from './list/list.vue'
import PendingTransactions from './pending-transactions/pending-transactions.vue'
import RecordCustom from './record/record-custom.vue'
import RecordTrade from './record/record.vue'
import Records from './records/records.vue'

export default {
  'subpages/transaction/account-records': Records,
  'subpages/transaction/portfolio-records': Records,
  'subpages/transaction/detail/detail': Detail,
  'subpages/transaction/list/list': List,
  'subpages/transaction/pending-transactions/pending-transactions': PendingTransactions,
  'subpages/transaction/record/record': RecordTrade,
  'subpages/transaction/record/record-custom': RecordCustom,
} satisfies Record<string, Component>
