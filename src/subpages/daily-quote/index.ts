import type { Component } from 'vue'
import DailyQuote from './daily-quote.vue'

export default {
  index: DailyQuote,
} satisfies Record<string, Component>
