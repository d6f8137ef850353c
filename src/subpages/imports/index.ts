import type { Component } from 'vue'
import AssetPicker from './asset-picker.vue'
import DataExport from './data-export.vue'
import DataImport from './data-import.vue'
import EAccountImport from './e-account-import.vue'
import ImportDetail from './import-detail.vue'
import ImportHistory from './import-history.vue'
import VisionImport from './vision-import.vue'

export default {
  'subpages/my/data-export/data-export': DataExport,
  'subpages/my/data-import/data-import': DataImport,
  'subpages/my/data-import/asset-picker': AssetPicker,
  'subpages/my/data-import/e-account-import': EAccountImport,
  'subpages/my/data-import/vision-import': VisionImport,
  'subpages/my/data-import/import-history': ImportHistory,
  'subpages/my/data-import/import-detail': ImportDetail,
} satisfies Record<string, Component>
