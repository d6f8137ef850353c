import type { Component } from 'vue'
import HomeSettings from './home-settings/home-settings.vue'
import Survey from './survey/survey.vue'

export default {
  'home-settings/home-settings': HomeSettings,
  'survey/survey': Survey,
} satisfies Record<string, Component>
