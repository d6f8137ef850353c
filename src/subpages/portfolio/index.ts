import type { Component } from 'vue'
import AddAsset from './add-asset/add-asset.vue'
import AddAssetRecurring from './add-asset-recurring/add-asset-recurring.vue'
import AssetSort from './asset-sort/asset-sort.vue'
import AssetTagFilter from './asset-tag-filter/asset-tag-filter.vue'
import AssetsRank from './assets-rank/assets-rank.vue'
import BatchTag from './batch-tag/batch-tag.vue'
import Detail from './detail/detail.vue'
import DisplaySettings from './display-settings/display-settings.vue'
import DividendPreference from './dividend-preference/dividend-preference.vue'
import History from './history/history.vue'
import MoveAsset from './move-asset/move-asset.vue'
import PortfolioDisplaySettings from './portfolio-display-settings/portfolio-display-settings.vue'
import PortfolioSort from './portfolio-sort/portfolio-sort.vue'
import PortfolioXirr from './portfolio-xirr/portfolio-xirr.vue'
import SystemAssets from './system-assets/system-assets.vue'
import TagManager from './tag-manager/tag-manager.vue'
import TagTypeSort from './tag-type-sort/tag-type-sort.vue'
import TagValueSort from './tag-value-sort/tag-value-sort.vue'

export default {
  'add-asset/add-asset': AddAsset,
  'add-asset-recurring/add-asset-recurring': AddAssetRecurring,
  'asset-sort/asset-sort': AssetSort,
  'asset-tag-filter/asset-tag-filter': AssetTagFilter,
  'assets-rank/assets-rank': AssetsRank,
  'batch-tag/batch-tag': BatchTag,
  'detail/detail': Detail,
  'display-settings/display-settings': DisplaySettings,
  'dividend-preference/index': DividendPreference,
  'history/history': History,
  'move-asset/move-asset': MoveAsset,
  'portfolio-display-settings/portfolio-display-settings': PortfolioDisplaySettings,
  'portfolio-sort/portfolio-sort': PortfolioSort,
  'portfolio-xirr/portfolio-xirr': PortfolioXirr,
  'system-assets/system-assets': SystemAssets,
  'tag-manager/tag-manager': TagManager,
  'tag-type-sort/tag-type-sort': TagTypeSort,
  'tag-value-sort/tag-value-sort': TagValueSort,
} satisfies Record<string, Component>
