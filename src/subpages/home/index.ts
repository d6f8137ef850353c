import type { Component } from 'vue'
import HomeSettings from './home-settings/home-settings.vue'

export default {
  'home-settings/home-settings': HomeSettings,
} satisfies Record<string, Component>
