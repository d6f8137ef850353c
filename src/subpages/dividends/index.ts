import type { Component } from 'vue'
import DividendHistory from './dividend-history/record.vue'
import DividendPreference from './dividend-preference/dividend-preference.vue'
import DividendRecord from './dividend-record/record.vue'

export default {
  'subpages/analysis/dividend-history/record': DividendHistory,
  'subpages/analysis/dividend-record/record': DividendRecord,
  'subpages/portfolio/dividend-preference/index': DividendPreference,
} satisfies Record<string, Component>
