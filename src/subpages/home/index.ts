import type { Component } from 'vue'
import FeatureCenter from './feature-center/feature-center.vue'
import HomeSettings from './home-settings/home-settings.vue'
import Survey from './survey/survey.vue'

export default {
  'subpages/common/feature-center/feature-center': FeatureCenter,
  'subpages/home/home-settings/home-settings': HomeSettings,
  'subpages/home/survey/survey': Survey,
} satisfies Record<string, Component>
