import type { Component } from 'vue'
import CommonSettings from './common-settings/common-settings.vue'

export default {
  'common-settings/common-settings': CommonSettings,
} satisfies Record<string, Component>
