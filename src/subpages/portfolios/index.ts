import type { Component } from 'vue'
import AssetSort from './asset-sort/asset-sort.vue'
import Detail from './detail/detail.vue'
import DisplaySettings from './display-settings/display-settings.vue'
import History from './history/history.vue'
import PortfolioDisplaySettings from './portfolio-display-settings/portfolio-display-settings.vue'
import PortfolioSort from './portfolio-sort/portfolio-sort.vue'
import PortfolioXirr from './portfolio-xirr/portfolio-xirr.vue'

export default {
  'subpages/portfolio/asset-sort/asset-sort': AssetSort,
  'subpages/portfolio/detail/detail': Detail,
  'subpages/portfolio/display-settings/display-settings': DisplaySettings,
  'subpages/portfolio/history/history': History,
  'subpages/portfolio/portfolio-display-settings/portfolio-display-settings': PortfolioDisplaySettings,
  'subpages/portfolio/portfolio-sort/portfolio-sort': PortfolioSort,
  'subpages/portfolio/portfolio-xirr/portfolio-xirr': PortfolioXirr,
} satisfies Record<string, Component>
