import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { customPreviewRows } from '@/services/trades/customTrade'
import { holdingRows, profitRows, tradeRows, type PreviewInput } from '@/services/trades/transactionPreview'
import { useUserStore } from '@/stores/user'
import PreviewRows from './preview-rows.vue'

test('if amounts are masked, shows what was typed and nothing about the holding', () => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const preview = {
    amount: 720,
    before_qty: 100,
    after_qty: 87.5,
    delta_qty: -12.5,
    current_price: 1.5,
    before_amount: 150,
    after_amount: 131.25,
    position_pnl: 33,
  }
  const cashBalanceChange = '余额 ¥880.00 → ¥160.00'
  const input: PreviewInput = {
    preview,
    type: 'buy',
    asset: {},
    symbol: '¥',
    originalSymbol: '¥',
    cashBalanceChange,
  }
  const asset = { id: '1', original_amount: 500 } as Asset
  const own = customPreviewRows('buy', asset, { original_amount: 100 }, '¥')
  const rows = [...tradeRows(input), ...holdingRows(input), ...profitRows(input), ...own.trade, own.total]
  const text = mount(PreviewRows, { props: { rows } }).text()
  expect(text.match(/\d[\d,.]*/g)).toEqual(['720.00', '12.50', '100.00'])
})
