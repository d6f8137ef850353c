import type { Component } from 'vue'
import AlignAsset from './align-asset/align-asset.vue'
import Detail from './detail/detail.vue'
import FlowAnalysis from './flow-analysis/flow-analysis.vue'
import ProfitSettings from './profit-settings/profit-settings.vue'
import SimpleTransactions from './simple-transactions/simple-transactions.vue'
import StatementAssetSelect from './simple-transactions/statement-asset-select.vue'
import StatementPaste from './simple-transactions/statement-paste.vue'
import StatementPreview from './simple-transactions/statement-preview.vue'
import StatementPrompt from './simple-transactions/statement-prompt.vue'
import VisionTradeImport from './simple-transactions/vision-trade-import.vue'
import UpdateStatus from './update-status/update-status.vue'

export default {
  'align-asset/align-asset': AlignAsset,
  'detail/detail': Detail,
  'flow-analysis/flow-analysis': FlowAnalysis,
  'profit-settings/profit-settings': ProfitSettings,
  'simple-transactions/simple-transactions': SimpleTransactions,
  'simple-transactions/vision-trade-import': VisionTradeImport,
  'simple-transactions/statement-asset-select': StatementAssetSelect,
  'simple-transactions/statement-prompt': StatementPrompt,
  'simple-transactions/statement-paste': StatementPaste,
  'simple-transactions/statement-preview': StatementPreview,
  'update-status/update-status': UpdateStatus,
} satisfies Record<string, Component>
