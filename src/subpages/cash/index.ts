import type { Component } from 'vue'
import Account from './account/account.vue'
import Interest from './interest/interest.vue'
import Settings from './settings/settings.vue'

export default {
  'subpages/cash/account': Account,
  'subpages/cash/interest': Interest,
  'subpages/cash/settings': Settings,
} satisfies Record<string, Component>
