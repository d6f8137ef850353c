import type { Component } from 'vue'
import AddAssetRecurring from './add-asset-recurring/add-asset-recurring.vue'
import AddAsset from './add-asset/add-asset.vue'
import SystemAssets from './system-assets/system-assets.vue'

export default {
  'subpages/portfolio/add-asset/add-asset': AddAsset,
  'subpages/portfolio/add-asset-recurring/add-asset-recurring': AddAssetRecurring,
  'subpages/portfolio/system-assets/system-assets': SystemAssets,
} satisfies Record<string, Component>
