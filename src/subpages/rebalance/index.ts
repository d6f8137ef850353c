import type { Component } from 'vue'
import Scope from './create/scope.vue'
import Wizard from './create/wizard.vue'
import Plan from './index.vue'
import SelectPlan from './select-plan.vue'
import TargetSetting from './target-setting.vue'

export default {
  index: Plan,
  'target-setting': TargetSetting,
  'select-plan': SelectPlan,
  'create/wizard': Wizard,
  'create/scope': Scope,
} satisfies Record<string, Component>
