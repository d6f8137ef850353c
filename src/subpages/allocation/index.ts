import type { Component } from 'vue'
import AssetBreakdown from './asset-breakdown-detail.vue'
import Contribution from './contribution.vue'
import Equity from './equity.vue'
import FundHoldings from './fund-holdings.vue'
import IndexDetail from './index-detail.vue'
import Overview from './overview.vue'

export default {
  'subpages/analysis/configuration/asset-breakdown-detail': AssetBreakdown,
  'subpages/analysis/configuration/contribution': Contribution,
  'subpages/analysis/configuration/equity': Equity,
  'subpages/analysis/configuration/fund-holdings': FundHoldings,
  'subpages/analysis/configuration/index-detail': IndexDetail,
  'subpages/analysis/configuration/overview': Overview,
} satisfies Record<string, Component>
