import type { Component } from 'vue'
import SimpleTransactions from './simple-transactions/simple-transactions.vue'

export default {
  'simple-transactions/simple-transactions': SimpleTransactions,
} satisfies Record<string, Component>
