import type { Component } from 'vue'
import Detail from './detail/detail.vue'
import PortfolioXirr from './portfolio-xirr/portfolio-xirr.vue'

export default {
  'detail/detail': Detail,
  'portfolio-xirr/portfolio-xirr': PortfolioXirr,
} satisfies Record<string, Component>
