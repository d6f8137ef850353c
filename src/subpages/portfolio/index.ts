import type { Component } from 'vue'
import AddAsset from './add-asset/add-asset.vue'
import Detail from './detail/detail.vue'
import PortfolioXirr from './portfolio-xirr/portfolio-xirr.vue'
import SystemAssets from './system-assets/system-assets.vue'

export default {
  'add-asset/add-asset': AddAsset,
  'detail/detail': Detail,
  'portfolio-xirr/portfolio-xirr': PortfolioXirr,
  'system-assets/system-assets': SystemAssets,
} satisfies Record<string, Component>
