import type { Component } from 'vue'
import AnalysisSettings from './analysis-settings/analysis-settings.vue'
import ChartSort from './chart-sort/chart-sort.vue'
import AssetBreakdown from './configuration/asset-breakdown-detail.vue'
import Contribution from './configuration/contribution.vue'
import Equity from './configuration/equity.vue'
import FundHoldings from './configuration/fund-holdings.vue'
import IndexDetail from './configuration/index-detail.vue'
import Overview from './configuration/overview.vue'
import DividendHistory from './dividend-history/record.vue'
import DividendRecord from './dividend-record/record.vue'
import Wizard from './wizard/wizard.vue'

export default {
  'analysis-settings/analysis-settings': AnalysisSettings,
  'chart-sort/chart-sort': ChartSort,
  'configuration/asset-breakdown-detail': AssetBreakdown,
  'configuration/contribution': Contribution,
  'configuration/equity': Equity,
  'configuration/fund-holdings': FundHoldings,
  'configuration/index-detail': IndexDetail,
  'configuration/overview': Overview,
  'dividend-history/record': DividendHistory,
  'dividend-record/record': DividendRecord,
  'wizard/wizard': Wizard,
} satisfies Record<string, Component>
