import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import Manage from './manage/manage.vue'
import RepaymentPlan from './repayment-plan/repayment-plan.vue'
import Settings from './settings/settings.vue'

export default {
  'detail/detail': Detail,
  'manage/manage': Manage,
  'repayment-plan/repayment-plan': RepaymentPlan,
  'settings/settings': Settings,
} satisfies Record<string, Component>
