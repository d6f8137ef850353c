import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { useUserStore } from '@/stores/user'
import OverviewCard from './overview-card.vue'

test('hides amounts in every currency, but no rates of return', () => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const asset = {
    original_currency: 'USD',
    original_price: 12.5,
    original_amount: 1000,
    amount: 7000,
    enable_cost_pnl: true,
    position_pnl: 250,
    position_pnl_rate: 33.33,
    holding_pnl_original: -10,
    holding_pnl_rate: -0.99,
  } as Asset
  const card = mount(OverviewCard, { props: { asset } })
  expect(card.findAll('dl > div').map((figure) => figure.findAll('dd').map((text) => text.text()))).toEqual([
    ['$****', '≈ ¥****'],
    ['$****'],
    ['未开启 ›'],
    ['+$****', '+33.33%'],
    ['-$****', '-0.99%'],
    ['未开启 ›'],
  ])
  useUserStore().setHideAssets(false)
})
