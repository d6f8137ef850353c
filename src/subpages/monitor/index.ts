import type { Component } from 'vue'
import PriceAnchors from './price-anchor/price-anchors.vue'

export default {
  'price-anchor/index': PriceAnchors,
} satisfies Record<string, Component>
