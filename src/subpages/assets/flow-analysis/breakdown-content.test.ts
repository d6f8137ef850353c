import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import type { FlowAnalysis } from '@/api/assetHistory'
import { useUserStore } from '@/stores/user'
import BreakdownContent from './breakdown-content.vue'

test('hides prices with the amounts, but no rates of return', async () => {
  setActivePinia(createPinia())
  const analysis = {
    available: true,
    asset: { name: '指数联接', book_price: 1.5 },
    conclusion: { cumulative_pnl: 300, cumulative_pnl_rate: 0.25, net_invested: 1200 },
    composition: { market_value: 1500, shares: { held: 1000 } },
    efficiency: { annualized: 0.12 },
    cost_methods: {
      average_buy: { rate: 0.25, unit_cost: 1.2, position_pnl: 300 },
      diluted: { unit_cost: 1.2 },
    },
  } as FlowAnalysis
  const page = mount(BreakdownContent, { props: { analysis } })
  const shownNumbers = () => page.findAll('b, dd, .annual, .compared').filter((one) => /\d/.test(one.text()))
  expect(shownNumbers().length).toBeGreaterThan(15)
  useUserStore().setHideAssets(true)
  await nextTick()
  expect(shownNumbers().map((one) => one.text())).toEqual([
    ...['+25.00%', '+25.00%', '+12.00%', '当前持仓收益率+25.00%', '+25.00%'],
  ])
  useUserStore().setHideAssets(false)
})
