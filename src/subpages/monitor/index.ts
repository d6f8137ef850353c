import type { Component } from 'vue'
import AnchorsBatch from './price-anchor/anchors-batch.vue'
import PriceAnchors from './price-anchor/price-anchors.vue'

export default {
  'price-anchor/index': PriceAnchors,
  'price-anchor/anchors-batch': AnchorsBatch,
} satisfies Record<string, Component>
