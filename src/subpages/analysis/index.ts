import type { Component } from 'vue'
import AnalysisSettings from './analysis-settings/analysis-settings.vue'
import CategoryManage from './category-manage/category-manage.vue'
import ChartFullscreen from './chart-fullscreen/chart-fullscreen.vue'
import ChartSort from './chart-sort/chart-sort.vue'
import AssetBreakdown from './configuration/asset-breakdown-detail.vue'
import Contribution from './configuration/contribution.vue'
import Equity from './configuration/equity.vue'
import FundHoldings from './configuration/fund-holdings.vue'
import IndexDetail from './configuration/index-detail.vue'
import Overview from './configuration/overview.vue'
import DividendHistory from './dividend-history/record.vue'
import DividendRecord from './dividend-record/record.vue'
import Edit from './edit/edit.vue'
import Preview from './preview/preview.vue'
import TargetSetting from './target-setting/target-setting.vue'
import Templates from './templates/templates.vue'
import Wizard from './wizard/wizard.vue'

export default {
  'analysis-settings/analysis-settings': AnalysisSettings,
  'category-manage/category-manage': CategoryManage,
  'chart-fullscreen/chart-fullscreen': ChartFullscreen,
  'chart-sort/chart-sort': ChartSort,
  'configuration/asset-breakdown-detail': AssetBreakdown,
  'configuration/contribution': Contribution,
  'configuration/equity': Equity,
  'configuration/fund-holdings': FundHoldings,
  'configuration/index-detail': IndexDetail,
  'configuration/overview': Overview,
  'dividend-history/record': DividendHistory,
  'dividend-record/record': DividendRecord,
  'edit/edit': Edit,
  'preview/preview': Preview,
  'target-setting/target-setting': TargetSetting,
  'templates/templates': Templates,
  'wizard/wizard': Wizard,
} satisfies Record<string, Component>
