import type { Component } from 'vue'
import Account from './account/account.vue'
import Interest from './interest/interest.vue'
import Settings from './settings/settings.vue'

export default {
  account: Account,
  interest: Interest,
  settings: Settings,
} satisfies Record<string, Component>
