import type { Component } from 'vue'
import DailyQuote from './daily-quote/daily-quote.vue'
import AnchorsBatch from './price-anchor/anchors-batch.vue'
import PriceAnchors from './price-anchor/price-anchors.vue'

export default {
  'subpages/daily-quote/index': DailyQuote,
  'subpages/monitor/price-anchor/index': PriceAnchors,
  'subpages/monitor/price-anchor/anchors-batch': AnchorsBatch,
} satisfies Record<string, Component>
