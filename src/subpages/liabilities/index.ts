import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import Manage from './manage/manage.vue'
import RepaymentPlan from './repayment-plan/repayment-plan.vue'
import Settings from './settings/settings.vue'

export default {
  'subpages/liability/detail/detail': Detail,
  'subpages/liability/manage/manage': Manage,
  'subpages/liability/repayment-plan/repayment-plan': RepaymentPlan,
  'subpages/liability/settings/settings': Settings,
} satisfies Record<string, Component>
