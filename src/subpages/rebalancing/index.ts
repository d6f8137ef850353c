import type { Component } from 'vue'
import Scope from './create/scope.vue'
import Wizard from './create/wizard.vue'
import Plan from './index.vue'
import SelectPlan from './select-plan.vue'
import TargetSetting from './target-setting.vue'

export default {
  'subpages/rebalance/index': Plan,
  'subpages/rebalance/target-setting': TargetSetting,
  'subpages/rebalance/select-plan': SelectPlan,
  'subpages/rebalance/create/wizard': Wizard,
  'subpages/rebalance/create/scope': Scope,
} satisfies Record<string, Component>
