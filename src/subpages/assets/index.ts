import type { Component } from 'vue'
import AlignAsset from './align-asset/align-asset.vue'
import AssetsRank from './assets-rank/assets-rank.vue'
import Detail from './detail/detail.vue'
import FlowAnalysis from './flow-analysis/flow-analysis.vue'
import MoveAsset from './move-asset/move-asset.vue'
import ProfitSettings from './profit-settings/profit-settings.vue'
import UpdateStatus from './update-status/update-status.vue'

export default {
  'subpages/asset/align-asset/align-asset': AlignAsset,
  'subpages/asset/detail/detail': Detail,
  'subpages/asset/flow-analysis/flow-analysis': FlowAnalysis,
  'subpages/asset/profit-settings/profit-settings': ProfitSettings,
  'subpages/asset/update-status/update-status': UpdateStatus,
  'subpages/portfolio/assets-rank/assets-rank': AssetsRank,
  'subpages/portfolio/move-asset/move-asset': MoveAsset,
} satisfies Record<string, Component>
