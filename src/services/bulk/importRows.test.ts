import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import type { TradeParseItem } from '@/api/imports'
import {
  editRow,
  importFigures,
  importItem,
  importMoney,
  importProblem,
  lacksOnlyFee,
  isImportable,
  isIncomplete,
  omitAmount,
  missingText,
  rowOfPicture,
  rowOfStatement,
  unitsBasis,
} from './importRows'

const item = (more: Partial<TradeParseItem> = {}): TradeParseItem => ({
  row_index: 1,
  trade_date: '2026-03-02',
  direction: 'buy',
  state: 'ready',
  amount: 1000,
  price: 2,
  quantity: 499,
  fee: null,
  ...more,
})
const fund: Partial<Asset> = {
  type: 'fund',
  system_asset_id: 's',
  is_exchange_traded: false,
  subscription_fee_rate: 0.15,
}

test.each<[string, Partial<TradeParseItem>, object]>([
  ['a missing fee is what was paid beyond the units', {}, { amount: 1000, quantity: 499, fee: 2 }],
  ['a printed fee stands', { fee: 5 }, { amount: 1000, quantity: 499, fee: 5 }],
  [
    'missing units follow from what was paid',
    { quantity: null },
    { amount: 1000, quantity: 499.25, fee: 1.5 },
  ],
  ['a sale is told before its fee', { direction: 'sell', amount: 996 }, { amount: 998, fee: 2 }],
  ['a missing amount is what units and fee cost', { amount: null, fee: 1 }, { amount: 999, quantity: 499 }],
  ['without amount and fee, the fee is that of the rate', { amount: null }, { amount: 999.5, fee: 1.5 }],
])('%s', (_, read, figures) => {
  expect(importFigures(rowOfPicture(item(read)), fund)).toMatchObject(figures)
})

test('a reinvested dividend counts with the price of its units', () => {
  const changed = editRow(rowOfPicture(item()), { choice: 'reinvest' })
  expect(importMoney(changed, fund)).toEqual({ value: 998, currency: 'CNY' })
  expect(importItem(changed, fund)).toMatchObject({ amount: 0 })
})

test('calculates quantities only for funds, and only once the fee is known', () => {
  const row = rowOfPicture(item({ amount: 1000, price: 1.25, quantity: null }))
  const unitsOf = (of: typeof row, asset: Partial<Asset>) => importFigures(of, asset).quantity
  expect(row.isSelected).toBe(false)
  expect(importItem(row, fund)).toMatchObject({ amount: 1000, price: 1.25, quantity: 798.8, fee: 1.5 })
  expect(unitsBasis(row, fund)).toBe('已按净值+费率(0.15%)推算')
  const unrated = { ...fund, subscription_fee_rate: null }
  expect([unitsOf(row, unrated), lacksOnlyFee(row, unrated)]).toEqual([0, true])
  expect(unitsOf(editRow(row, { isFeeless: true }), unrated)).toBe(800)
  expect(unitsOf(editRow(row, { fee: '1' }), { ...fund, is_exchange_traded: true })).toBe(0)
  expect(unitsOf(editRow(row, { choice: 'sell' }), fund)).toBe(0)
})

test('a row without a readable date needs one', () => {
  const row = rowOfStatement({
    ...item({ trade_date: '' }),
    asset_id: 'a',
    asset_name: '',
    portfolio_id: 'p',
  })
  expect([isImportable(row), isIncomplete(row), missingText(row)]).toEqual([
    false,
    true,
    '这行缺少交易日期。',
  ])
  expect(isImportable(editRow(row, { date: '2026-03-02' }))).toBe(true)
})

test('selects only complete, new rows initially, and sends a duplicate as confirmed', () => {
  expect(rowOfPicture(item()).isSelected).toBe(true)
  const same = rowOfPicture(item({ duplicate_level: 'same' }))
  expect(same.isSelected).toBe(false)
  expect(importItem(same)).toMatchObject({ allow_duplicate: true })
  expect(importItem(rowOfPicture(item()))).not.toHaveProperty('allow_duplicate')
  expect(rowOfPicture(item({ quantity: null, price: null })).isSelected).toBe(false)
  expect(rowOfPicture(item({ state: 'need_manual', direction: '' })).isSelected).toBe(false)
})

test('omits an amount that price, quantity and fee determine, but not one that was really paid', () => {
  const sent = (more: Partial<TradeParseItem>) => omitAmount(importItem(rowOfPicture(item(more)))).amount
  expect([sent({}), sent({ fee: 2 }), sent({ direction: 'sell', amount: 998 })]).toEqual([0, 0, 0])
  expect(sent({ fee: 1.99 })).toBe(1000)
})

test('pays Hong Kong Connect in CNY for prices in HKD', () => {
  const connected: Partial<Asset> = { type: 'stock_hk', is_exchange_traded: true, is_hk_connect: true }
  const sent = (amount: number) =>
    importItem(rowOfPicture(item({ amount, price: 690, quantity: 100, fee: 50 })), connected)
  expect(sent(62150)).toMatchObject({ amount: 62150, settled_amount: 62150, fee: 50 })
  expect(sent(69050)).not.toHaveProperty('settled_amount')
  const dividend = rowOfPicture(item({ direction: 'dividend', amount: 90 }))
  expect(importItem(dividend, connected)).toMatchObject({ amount: 90, settled_amount: 90 })
})

test.each<[string, Partial<TradeParseItem>, string]>([
  ['counts a small difference as the fee', { amount: 1010 }, ''],
  ['rejects a difference that is no fee', { amount: 2000 }, '数字之间对不上，请核对'],
  ['accepts a large fee in the list', { amount: 1200, fee: 202 }, ''],
  ['accepts the exact fee of a small trade', { price: 0.3, quantity: 10, amount: 4.99, fee: 1.99 }, ''],
  ['accepts CNY for a price in HKD', { amount: 900 }, ''],
  [
    'ignores the amount of a reinvested dividend',
    { direction: 'dividend', sub_type: 'reinvest', amount: 5 },
    '',
  ],
])('%s, from the list as after an edit', (_, read, error) => {
  const row = rowOfPicture(item({ quantity: 499, ...read }))
  expect(row).toMatchObject({ error, isInvalid: error !== '', isSelected: error === '' })
  expect(editRow(row, { date: '2026-03-03' })).toMatchObject({ error, isInvalid: error !== '' })
})

test('validates a wrong row again after a correction', () => {
  const base = { ...item(), asset_id: 'a', asset_name: '', portfolio_id: 'p' }
  const wrong = rowOfStatement({ ...base, state: 'invalid', price: null, error: '有数字无法识别' })
  expect(importProblem(wrong, '2026-12-22')).toBe('数据有误，请先修正')
  const mended = editRow(wrong, { price: '2' })
  expect(importProblem(mended, '2026-12-22')).toBe('')
  expect(editRow(mended, { price: '2万' }).error).toBe('有数字无法识别')
  expect(importProblem({ ...mended, date: '2026-12-23' }, '2026-12-22')).toBe('日期不能晚于今天')
})

test('a reinvested dividend costs nothing, and needs its amount when changed to cash', () => {
  const reinvested = editRow(rowOfPicture(item()), { choice: 'reinvest' })
  expect(importItem(reinvested)).toMatchObject({ sub_type: 'reinvest', amount: 0, price: 2, quantity: 499 })
  expect(importProblem(editRow(reinvested, { choice: 'cash' }), '2026-12-22')).toBe(
    '这行「现金分红」缺少分红金额。',
  )
})
