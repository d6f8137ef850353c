import type { Component } from 'vue'
import AnalysisSettings from './analysis-settings/analysis-settings.vue'
import CategoryManage from './category-manage/category-manage.vue'
import ChartFullscreen from './chart-fullscreen/chart-fullscreen.vue'
import ChartSort from './chart-sort/chart-sort.vue'
import Edit from './edit/edit.vue'
import Preview from './preview/preview.vue'
import TargetSetting from './target-setting/target-setting.vue'
import Templates from './templates/templates.vue'
import Wizard from './wizard/wizard.vue'

export default {
  'subpages/analysis/analysis-settings/analysis-settings': AnalysisSettings,
  'subpages/analysis/category-manage/category-manage': CategoryManage,
  'subpages/analysis/chart-fullscreen/chart-fullscreen': ChartFullscreen,
  'subpages/analysis/chart-sort/chart-sort': ChartSort,
  'subpages/analysis/edit/edit': Edit,
  'subpages/analysis/preview/preview': Preview,
  'subpages/analysis/target-setting/target-setting': TargetSetting,
  'subpages/analysis/templates/templates': Templates,
  'subpages/analysis/wizard/wizard': Wizard,
} satisfies Record<string, Component>
