import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { h } from 'vue'
import type { Asset } from '@/api/assets'
import { useUserStore } from '@/stores/user'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import AssetCard from './asset-card.vue'

test.each([
  ['standard', ['12.5%', '3.30%', '2.20%', '1.10%', '11.11%']],
  ['compact', ['12.5%', '2.20%', '1.10%']],
] as const)('a %s card masks amounts, quantities and prices, but no rates', (density, rates) => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const held = {
    id: 'a',
    name: '青石水泥',
    code: '609801',
    market: 'a',
    type: 'stock',
    ratioStr: '12.5%',
    quantity: 777,
    amount: 7777,
    price: 7.77,
    price_date: '2026-03-02',
    has_cost: true,
    cost_price_status: 'calibrated',
    original_cost_price: 7.7,
    position_pnl: 77.7,
    position_pnl_rate: 1.1,
    cumulative_pnl: 777.7,
    cumulative_pnl_status: 'calibrated',
    holding_pnl: 7.7,
    holding_pnl_rate: 2.2,
    xirr: 3.3,
    xirr_enabled: true,
  } as Asset
  const sold = { ...held, quantity: 0, amount: 0, is_cleared: true, cleared_date: '2026-03-02' }
  const [heldText = '', soldText = ''] = [held, sold].map((item) =>
    mount(AssetCard, { props: { item, density } }).text(),
  )
  expect(heldText + soldText).not.toMatch(/7/)
  expect(heldText.match(/[\d.]+%/g)).toEqual(rates)
  expect(soldText).toContain('年化 +3.30%')
})

test('a tap on an annual return that is incalculable opens the page that says why, and nothing else', async () => {
  setActivePinia(createPinia())
  const item = { id: 'a', name: '青石水泥', quantity: 1, amount: 10, xirr_enabled: true } as Asset
  const onCardClick = vi.fn()
  const app = await openPage('pages/portfolio/portfolio', () => h(AssetCard, { item, onCardClick }))
  await press('暂不可算')
  expect(currentLocation()).toEqual({
    path: 'subpages/asset/profit-settings/profit-settings',
    query: { assetId: 'a' },
  })
  expect(onCardClick).not.toHaveBeenCalled()
  app.unmount()
})
