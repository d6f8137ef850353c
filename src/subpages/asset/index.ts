import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import SimpleTransactions from './simple-transactions/simple-transactions.vue'

export default {
  'detail/detail': Detail,
  'simple-transactions/simple-transactions': SimpleTransactions,
} satisfies Record<string, Component>
