import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { useUserStore } from '@/stores/user'
import AssetCard from './asset-card.vue'

test.each(['standard', 'compact'] as const)('a %s card hides all figures with the amounts', (density) => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const held = {
    id: 'a',
    name: '青石水泥',
    code: '609801',
    market: 'a',
    type: 'stock',
    quantity: 777,
    amount: 7777,
    price: 7.77,
    price_date: '2026-03-02',
    has_cost: true,
    cost_price_status: 'calibrated',
    original_cost_price: 7.7,
    position_pnl: 77.7,
    position_pnl_rate: 7.7,
    cumulative_pnl: 777.7,
    cumulative_pnl_status: 'calibrated',
    holding_pnl: 7.7,
    holding_pnl_rate: 0.77,
    xirr: 7.77,
    xirr_enabled: true,
  } as Asset
  const sold = { ...held, quantity: 0, amount: 0, is_cleared: true, cleared_date: '2026-03-02' }
  for (const item of [held, sold])
    expect(mount(AssetCard, { props: { item, density } }).text()).not.toMatch(/7/)
})
