import { expect, test } from 'vitest'
import {
  holdingRows,
  offersCalibration,
  previewWarning,
  profitRows,
  tradeRows,
  type PreviewInput,
} from './transactionPreview'

const input = (change: Partial<PreviewInput> = {}): PreviewInput => ({
  preview: { amount: 720, original_amount: 100, quantity: 12.5, date: '2026-03-02', fee: 0 },
  type: 'buy',
  asset: { type: 'fund' },
  symbol: '$',
  originalSymbol: '$',
  ...change,
})
const texts = (rows: { label: string; text: string; note?: string }[]) =>
  Object.fromEntries(rows.map((row) => [row.label, [row.text, row.note].filter(Boolean).join(' ')]))

test('shows an amount with its own currency symbol', () => {
  expect(texts(tradeRows(input()))).toEqual({
    类型: '买入',
    日期: '2026-03-02',
    金额: '$100.00',
    份额: '12.50',
  })
  expect(texts(tradeRows(input({ asset: { type: 'stock', is_hk_connect: true } }))).金额).toBe('¥720.00')
  expect(texts(tradeRows(input({ preview: { amount: 720 } }))).金额).toBe('¥720.00')
  expect(texts(tradeRows(input({ preview: {} })))).toEqual({ 类型: '买入', 日期: '' })
})

test('shows payment account and corrected value where they belong', () => {
  const correction = input({
    type: 'adjustment',
    asset: { is_custom: true },
    symbol: '¥',
    originalSymbol: '¥',
    remark: '[修正后资产:88.5] 年终',
    showLinkedAssetRow: true,
    preview: { original_amount: -11.5 },
  })
  expect(texts(tradeRows(correction))).toMatchObject({
    关联资产: '未关联任何资产',
    修正后总资产: '¥88.50',
    变动金额: '-¥11.50',
  })
})

test('shows the holding before and after, and only with a price in money', () => {
  const preview = {
    before_qty: 100,
    after_qty: 87.5,
    delta_qty: -12.5,
    current_price: 1.5,
    price_date: '2026-02-27',
    original_before_amount: 150,
    original_after_amount: 131.25,
  }
  expect(texts(holdingRows(input({ preview, originalSymbol: '¥' })))).toEqual({
    份额: '100.00 → 87.50 (-12.50)',
    最新价: '¥1.5000 (02-27)',
    当前市值: '¥150.00 → ¥131.25',
  })
  expect(texts(holdingRows(input({ preview: { ...preview, current_price: null } })))).toMatchObject({
    最新价: '--',
    当前市值: '--',
  })
})

test('says how reliable profits are', () => {
  const profit = (preview: PreviewInput['preview']) => profitRows(input({ preview })).at(-1)
  expect(profit({ cost_status: 'need_calibration', position_pnl: 5 })).toMatchObject({ text: '--（待校准）' })
  expect(profit({ position_pnl: 0 })).toMatchObject({ text: '+0.00', tone: 'neutral' })
  expect(profit({ position_pnl: -3 })).toMatchObject({ text: '-3.00', tone: 'down' })
  expect(profit({})).toMatchObject({ text: '--' })
})

test('a warning offers to calibrate, unless the position is locked', () => {
  expect(previewWarning(input())).toBeUndefined()
  const calibrate = input({ needCalibration: true })
  expect(previewWarning(calibrate)).toMatchObject({
    tone: 'info',
    hint: '你也可以先提交并返回，稍后再校准。',
  })
  expect(offersCalibration(calibrate)).toBe(true)
  const anchored = input({ needCalibration: true, preview: { alert_type: 'same_day_anchor' } })
  expect(previewWarning(anchored)?.hint).toBe('')
  expect(offersCalibration(anchored)).toBe(false)
  expect(previewWarning(input({ isAdjustment: true }))).toMatchObject({
    tone: 'warning',
    title: '修正会触发待校准',
  })
})
