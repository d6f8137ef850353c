import type { Component } from 'vue'
import SimpleTransactions from './simple-transactions.vue'
import StatementAssetSelect from './statement-asset-select.vue'
import StatementPaste from './statement-paste.vue'
import StatementPreview from './statement-preview.vue'
import StatementPrompt from './statement-prompt.vue'
import VisionTradeImport from './vision-trade-import.vue'

export default {
  'subpages/asset/simple-transactions/simple-transactions': SimpleTransactions,
  'subpages/asset/simple-transactions/vision-trade-import': VisionTradeImport,
  'subpages/asset/simple-transactions/statement-asset-select': StatementAssetSelect,
  'subpages/asset/simple-transactions/statement-prompt': StatementPrompt,
  'subpages/asset/simple-transactions/statement-paste': StatementPaste,
  'subpages/asset/simple-transactions/statement-preview': StatementPreview,
} satisfies Record<string, Component>
