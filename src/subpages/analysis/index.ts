import type { Component } from 'vue'
import AssetBreakdown from './configuration/asset-breakdown-detail.vue'
import Contribution from './configuration/contribution.vue'
import Equity from './configuration/equity.vue'
import FundHoldings from './configuration/fund-holdings.vue'
import IndexDetail from './configuration/index-detail.vue'
import Overview from './configuration/overview.vue'

export default {
  'configuration/asset-breakdown-detail': AssetBreakdown,
  'configuration/contribution': Contribution,
  'configuration/equity': Equity,
  'configuration/fund-holdings': FundHoldings,
  'configuration/index-detail': IndexDetail,
  'configuration/overview': Overview,
} satisfies Record<string, Component>
