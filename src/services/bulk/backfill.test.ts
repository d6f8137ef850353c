import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import {
  batchRows,
  changeDirection,
  changeEntryMode,
  copyRow,
  emptyRow,
  isUntouched,
  itemOf,
  moveRow,
  rowNotes,
  sumOfRows,
  type BackfillRow,
} from './backfill'
import {
  asksForMode,
  initialRule,
  estimatedCount,
  proposedStart,
  ruleProblem,
  ruleTip,
  toRule,
} from './recurringRule'

const today = '2026-12-22'
const fund: Partial<Asset> = { type: 'fund', system_asset_id: 's', is_exchange_traded: false }
const buy = (trade: Partial<BackfillRow['trade']>, more: Partial<BackfillRow> = {}): BackfillRow => ({
  ...emptyRow(1, '2026-03-06', 'shares'),
  ...more,
  trade: { leading: 'quantity', size: '', ...trade },
})
const byAmount = { leading: 'amount', size: '1000', price: '2', fee: '10' } as const

test.each<[string, BackfillRow, unknown]>([
  ['what was paid stands', buy(byAmount), { amount: 1000, price: 2, quantity: 495, fee: 10 }],
  ['a buy costs its fee too', buy({ size: '100', price: '1.25', fee: '5' }), { amount: 130, fee: 5 }],
  [
    'a sale is told without its fee',
    buy({ size: '100', price: '1.25', fee: '5' }, { direction: 'sell' }),
    { amount: 125 },
  ],
  ['a fee as large as the amount', buy({ ...byAmount, fee: '1000' }), '手续费不小于金额'],
  [
    'the price of another day',
    buy({ size: '1' }, { found: { date: '2026-03-05', price: '2' } }),
    '请先填写净值',
  ],
  [
    'a price typed for another day',
    buy({ size: '1', price: '3', priceDay: '2026-03-05' }, { found: { date: '2026-03-06', price: '2' } }),
    { price: 2 },
  ],
  ['the price of its day', buy({ size: '1' }, { found: { date: '2026-03-06', price: '2' } }), { price: 2 }],
  ['a figure with letters', buy({ size: '5万', price: '2' }), '请填写份额'],
  ['a day to come', buy({ size: '1', price: '2' }, { date: '2026-12-23' }), '日期不能晚于今天'],
  [
    'an amount alone',
    buy({ leading: 'amount', size: '500', price: '' }, { isAmountOnly: true }),
    { amount: 500 },
  ],
  [
    'an amount alone that was emptied',
    buy({ leading: 'amount', size: '', price: '' }, { isAmountOnly: true }),
    '请填写金额',
  ],
  [
    'an amount alone, changed to a reinvested dividend',
    changeDirection(
      buy({ leading: 'amount', size: '500', price: '2' }, { isAmountOnly: true }),
      'reinvest',
      'amount',
    ),
    '请填写份额',
  ],
  [
    'a dividend',
    buy({}, { direction: 'dividend', subType: 'cash', dividend: '12' }),
    { sub_type: 'cash', amount: 12 },
  ],
])('%s', (_, row, sent) => {
  const item = itemOf(row, {}, today)
  if (typeof sent === 'string') expect(item).toBe(sent)
  else expect(item).toMatchObject(sent as object)
})

test('records only amounts for a custom asset, however purchases are typed', () => {
  const custom = { is_custom: true, type: 'cash' }
  const sent = { amount: 500, price: 1, quantity: 500, fee: 0 }
  expect(itemOf(buy({ size: '500' }), custom, today)).toMatchObject(sent)
  expect(itemOf(buy({ size: '500', leading: 'amount' }), custom, today)).toMatchObject(sent)
  expect(itemOf(buy({ size: '500' }, { direction: 'sell' }), custom, today)).toMatchObject(sent)
  expect(itemOf(buy({ size: 'x' }), custom, today)).toBe('请填写金额')
})

test('calculates a row', () => {
  const row = buy({ size: '100', price: '1.25', fee: '5' }, { direction: 'sell' })
  expect(rowNotes(row, {}).map(({ value }) => value)).toEqual([125, 120])
  // The quantity is rounded, so times the price it differs from the amount.
  const expensive = buy({ leading: 'amount', size: '1000', price: '364.93', fee: '1' })
  expect(rowNotes(expensive, {})).toEqual([{ label: '净买入', value: 999 }])
  expect(sumOfRows([buy(byAmount), row], {})).toBe(1125)
  expect(isUntouched(emptyRow(1, today, 'amount'))).toBe(true)
})

const kept = { price: '2', fee: '10', quantity: '495', amount: '1000' }
const generated = buy({ ...byAmount, kept }, { batchId: 'b' })
test.each([
  ['clears a purchase typed by amount', buy(byAmount), { size: '', fee: '10' }],
  ['keeps a typed quantity', buy({ size: '7', price: '2', fee: '5' }), { size: '7', fee: '5' }],
  ['keeps the quantity of a generated purchase', generated, { size: '495', fee: '10' }],
])('correcting the direction to a sale %s, but not the fee', (_, row, kept) => {
  expect(changeDirection(row, 'sell', 'amount').trade).toEqual({ leading: 'quantity', price: '2', ...kept })
})

test.each([
  ['takes the typed quantity', buy({ size: '1', price: '2' }), { leading: 'quantity', size: '1' }],
  ['takes the quantity of a generated purchase', generated, { leading: 'quantity', size: '495' }],
  [
    "doesn't take an amount as the quantity of a sale",
    buy({ leading: 'amount', size: '500' }, { direction: 'sell', isAmountOnly: true }),
    { leading: 'quantity', size: '' },
  ],
])('copying a row %s', (_, row, trade) => {
  // The next trading day after a Friday is Monday. The price isn't copied, as it belongs to another date.
  expect(copyRow(row, 2, 'shares')).toMatchObject({ date: '2026-03-09', trade })
})

test.each([
  ['converts the amount', buy(byAmount), { leading: 'quantity', size: '495.0000' }],
  ['asks for the quantity in an empty row', buy({ leading: 'amount' }), { leading: 'quantity', size: '' }],
])('typing quantities instead of amounts %s', (_, row, trade) => {
  expect(changeEntryMode(row, 'shares', {}).trade).toMatchObject(trade)
})

test('switching to amounts and back keeps the typed quantity', () => {
  const row = changeEntryMode(buy({ size: '1234.56', price: '1.6985', fee: '0' }), 'amount', {})
  expect(row.trade.size).toBe('2096.90')
  expect(changeEntryMode(row, 'shares', {}).trade.size).toBe('1234.56')
})

test('switching to quantities and back keeps the typed amount although the automatic fee is rounded differently', () => {
  const charged = { ...fund, subscription_fee_rate: 1.5 }
  const row = changeEntryMode(buy({ leading: 'amount', size: '135', price: '1.0865' }), 'shares', charged)
  expect(changeEntryMode(row, 'amount', charged).trade.size).toBe('135')
})

test('switching to quantities without a price empties the field, and switching back restores the amount', () => {
  const row = changeEntryMode(buy({ ...byAmount, price: '' }), 'shares', {})
  expect(row.trade).toMatchObject({ leading: 'quantity', size: '' })
  expect([isUntouched(row), itemOf({ ...row, trade: { ...row.trade, price: '2' } }, {}, today)]).toEqual([
    false,
    '请填写份额',
  ])
  expect(changeEntryMode(row, 'amount', {}).trade).toMatchObject({ leading: 'amount', size: '1000' })
})

const generate = (item: object) =>
  batchRows(
    {
      skipped: [],
      coverage: { clamped: false, net_value_first_date: '' },
      summary: { total: 1, skipped_count: 0, first_date: '', last_date: '', total_amount: 1000 },
      items: [{ tx_date: '2026-03-06', amount: 1000, fee: 1.5, ...item }],
    },
    { direction: 'buy', batchId: 'b', firstKey: 1 },
  )[0]!

test("a generated purchase keeps the backend's quantity until its date changes", () => {
  const row = generate({ price: 1.2345, quantity: 808.83 })
  expect(itemOf(row, {}, today)).toMatchObject({ amount: 1000, quantity: 808.83, fee: 1.5 })
  const found = { date: '2026-03-09', price: '2' }
  expect(itemOf({ ...moveRow(row, '2026-03-09'), found }, {}, today)).toMatchObject({ quantity: 499.25 })
})

test('reads the figures of a generated purchase if the service sends them as texts', () => {
  const { trade } = generate({ amount: '1000.00', price: '1.23450000', quantity: '808.829477', fee: '1.50' })
  expect(trade).toMatchObject({ size: '1000', price: '1.2345', kept: { quantity: '808.8295' }, fee: '1.5' })
  const amountOnly = generate({ price: '0.0000', quantity: '0.0000' })
  expect(itemOf(amountOnly, {}, today)).toMatchObject({ amount: 1000, fee: 1.5 })
})

test('estimates the dates of a recurring purchase', () => {
  expect(proposedStart('2026-05-31')).toBe('2026-03-04')
  const rule = { ...initialRule(today, undefined), start: '2026-02-02', end: '2026-02-15', amount: '1000' }
  expect(estimatedCount(rule)).toBe(10)
  expect(estimatedCount({ ...rule, frequency: 'weekly', dayOfWeek: 3 })).toBe(2)
  expect(estimatedCount({ ...rule, frequency: 'biweekly', dayOfWeek: 3 })).toBe(1)
  expect(estimatedCount({ ...rule, frequency: 'monthly', dayOfMonth: 20 })).toBe(0)
  expect(estimatedCount({ ...rule, amount: '' })).toBe(0)
  // Also for a range that is too long to be generated.
  expect(estimatedCount({ ...rule, start: '2024-02-16' })).toBe(521)
})

test.each([
  [{ amount: '' }, '请输入每期金额'],
  [{ fee: '1000' }, '手续费必须小于每期金额'],
  [{ start: '2025-12-21' }, ''],
  [{ start: '2025-12-20' }, '日期范围不能超过 1 年'],
  [{ end: '2026-01-01' }, '结束日期不能早于开始日期'],
])('a rule with %o: %s', (change, problem) => {
  const rule = { ...initialRule(today, undefined), amount: '1000', ...change }
  expect(ruleProblem(rule, null)).toBe(problem)
})

test("with the fund's fee rate, explains what the amount includes; not with a typed fee", () => {
  const rule = { ...initialRule(today, { mode: 'simple' }), amount: '1000' }
  expect(toRule(rule, 'a', 0.15)).toMatchObject({ fee: 1.5, mode: 'simple' })
  expect(ruleTip(rule, 0.15)).toContain('已按默认申购费率 0.15% 自动算出，可修改；')
  const typed = { ...rule, fee: '2' }
  expect(toRule(typed, 'a', 0.15)).toMatchObject({ fee: 2, mode: 'full' })
  expect([asksForMode(rule, 0.15), asksForMode(typed, 0.15)]).toEqual([true, false])
})

test('buys a catalogue fund with a fee by its rate', () => {
  const item = itemOf(buy({ ...byAmount, fee: undefined }), { ...fund, subscription_fee_rate: 0.15 }, today)
  expect(item).toMatchObject({ fee: 1.5, quantity: 499.25 })
})
