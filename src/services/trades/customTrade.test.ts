import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import {
  currentValueOf,
  customPreviewRows,
  malformedCustomField,
  profitPatch,
  type CustomTradeForm,
} from './customTrade'

const deposit: Asset = { id: 'a1', portfolio_id: 'p1', name: '定期存款', original_amount: 500, amount: 3600 }
const form = (change: Partial<CustomTradeForm> = {}): CustomTradeForm => ({
  type: 'adjustment',
  originalAmount: '800',
  fee: '',
  holdingPnl: '',
  holdingLoss: false,
  cumulativePnl: '',
  cumulativeLoss: false,
  ...change,
})

test('deducts the fee from a deposit, but not from a withdrawal', () => {
  const preview = { date: '2026-03-02', original_amount: 100, original_fee: 5 }
  expect(customPreviewRows('buy', deposit, preview, '$').total.text).toBe('$500.00 → $595.00')
  const out = customPreviewRows('sell', deposit, preview, '$')
  expect(out.total.text).toBe('$500.00 → $400.00')
  expect(out.trade.map((row) => row.label)).toEqual(['类型', '日期', '转出金额', '手续费'])
  // A planned transfer doesn't change the value before its date.
  const planned = customPreviewRows('buy', deposit, { ...preview, date: '2999-01-31' }, '$')
  expect([planned.total.note, out.total.note]).toEqual(['2999-01-31 起计入', undefined])
})

test('a correction shows its new value, from the remark or the difference', () => {
  const corrected = customPreviewRows(
    'adjustment',
    deposit,
    { original_amount: 300, remark: '[修正后资产:800]' },
    '¥',
  )
  expect(corrected.trade.map((row) => row.text).slice(2)).toEqual(['¥500.00', '¥800.00', '+¥300.00'])
  const incomplete = customPreviewRows('adjustment', deposit, { original_amount: -12, remark: '年终' }, '¥')
  expect(incomplete.total.text).toBe('¥500.00 → ¥488.00')
  expect(incomplete.trade.at(-1)?.text).toBe('年终')
  expect(currentValueOf({ original_amount: 0, amount: 36 })).toBe(36)
})

test('sends profits with their sign, and only if they were typed', () => {
  expect(profitPatch(form())).toBeUndefined()
  expect(profitPatch(form({ holdingPnl: '120', holdingLoss: true }))).toEqual({
    manual_holding_pnl_original: -120,
  })
  expect(profitPatch(form({ type: 'buy', cumulativePnl: '120' }))).toBeUndefined()
  expect(malformedCustomField(form({ cumulativePnl: '1,200' }))).toBe('累计收益')
  expect(malformedCustomField(form({ type: 'buy', cumulativePnl: '1,200' }))).toBeUndefined()
})
