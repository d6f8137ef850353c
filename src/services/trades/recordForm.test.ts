import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import type { Transaction } from '@/api/trades'
import {
  canPreview,
  contractNoteGap,
  dividendTaxProblem,
  findMalformedField,
  heldSince,
  movedMoney,
  oversold,
  sameDayParams,
  shownRows,
  toPayload,
  type RecordForm,
} from './recordForm'

const fund: Asset = {
  id: 'a1',
  portfolio_id: 'p1',
  name: '稳健成长混合',
  type: 'fund',
  system_asset_id: 's1',
  quantity: 1000,
  original_currency: 'CNY',
  subscription_fee_rate: 0.15,
}
const hkShare: Asset = {
  ...fund,
  type: 'stock',
  original_currency: 'HKD',
  is_hk_connect: true,
  is_exchange_traded: true,
}
const usShare: Asset = { ...fund, type: 'stock', original_currency: 'USD', is_exchange_traded: true }

const form = (change: Partial<RecordForm> = {}): RecordForm => ({
  asset: fund,
  type: 'buy',
  date: '2026-03-02',
  originalAmount: '',
  quantity: '',
  fee: '0',
  remark: '',
  price: '',
  exchangeRate: 1,
  buyEntryMode: 'shares',
  dividendType: 'cash',
  dividendCashMode: 'total',
  dividendUnitPrice: '',
  dividendBaseQuantity: '',
  taxInput: '',
  actualInput: '',
  dividendActualAmount: '',
  hkTradeAmount: '',
  hkFee: '',
  hkSettleAmount: '',
  hkFeeDetail: null,
  source: { kind: 'unset' },
  ...change,
})

const trade = 'price fee'
test.each<[string, Partial<RecordForm>, string]>([
  ['a buy by shares', { originalAmount: '1' }, `dateChips ${trade} quantity amount netAmount fundSource`],
  [
    'a buy by amount',
    { buyEntryMode: 'amount' },
    `dateChips ${trade} amountEntry derivedQuantity fundSource`,
  ],
  ['a sell', { type: 'sell' }, `dateChips ${trade} quantity amount fundSource holdingRatios`],
  [
    'a sell of nothing',
    { type: 'sell', asset: { ...fund, quantity: 0 } },
    `dateChips ${trade} quantity amount fundSource`,
  ],
  [
    'a Hong Kong Connect buy, whatever the remembered way of entry',
    { asset: hkShare, buyEntryMode: 'amount' },
    'dateChips price quantity hkAmounts fundSource',
  ],
  [
    'a cash dividend',
    { type: 'dividend' },
    'dividendType dividendPreference dividendTotal dividendTax fundSource',
  ],
  [
    'a foreign cash dividend by unit',
    { type: 'dividend', asset: usShare, dividendCashMode: 'unit' },
    'dividendType dividendPreference dividendByUnit dividendTax exchangeHint fundSource',
  ],
  [
    'a reinvested dividend',
    { type: 'dividend', dividendType: 'reinvest' },
    'dividendType dividendPreference price quantity reinvestedTotal',
  ],
])('%s shows its rows', (_, change, rows) => {
  const shown = Object.entries(shownRows(form(change))).filter(([, isShown]) => isShown)
  expect(shown.map(([name]) => name).sort()).toEqual(rows.split(' ').sort())
})

const reinvest = { type: 'dividend', dividendType: 'reinvest' } as const
test('a preview needs the required fields of its type', () => {
  expect(canPreview(form({ originalAmount: '1' }))).toBe(false)
  expect(canPreview(form({ originalAmount: '1', quantity: '1' }))).toBe(true)
  expect(canPreview(form({ asset: hkShare, price: '5', quantity: '1', hkTradeAmount: '5' }))).toBe(true)
  expect(canPreview(form({ type: 'dividend', originalAmount: '1' }))).toBe(true)
  expect(canPreview(form({ ...reinvest, originalAmount: '1', quantity: '1' }))).toBe(false)
})

test.each<[string, Partial<RecordForm>, string | undefined]>([
  ['a comma', { price: '1,234' }, '价格/净值'],
  ['a full-width point', { price: '1．5' }, '价格/净值'],
  ['two points', { quantity: '1.2.3' }, '份额'],
  ['a leading and a trailing point', { price: '.5', quantity: '5.' }, undefined],
  ['a contract note', { asset: hkShare, hkTradeAmount: '4,800' }, '成交金额'],
  ['a tax', { type: 'dividend', taxInput: '1元' }, '红利税'],
  ['a field out of sight', { type: 'dividend', price: '1,2' }, undefined],
])('%s is refused or taken whole', (_, change, label) => expect(findMalformedField(form(change))).toBe(label))

test.each<[string, Partial<RecordForm>, number]>([
  ['more than held', { quantity: '1200' }, 200],
  [
    'all of a holding with more decimals than can be typed',
    { quantity: '100.1235', asset: { ...fund, quantity: 100.12345 } },
    0,
  ],
  [
    'before the holding was calibrated',
    { quantity: '1200', asset: { ...fund, position_anchor_price_date: '2026-03-03' } },
    0,
  ],
])('selling %s', (_, change, excess) =>
  expect(oversold(form({ type: 'sell', ...change }))).toBeCloseTo(excess, 6),
)

test('a Hong Kong Connect transaction is always in CNY', () => {
  const buy = form({
    asset: hkShare,
    price: '5.2',
    quantity: '100',
    hkTradeAmount: '480',
    hkFee: '12',
    originalAmount: '520.00',
  })
  expect(movedMoney(buy)).toBe(492)
  expect(movedMoney({ ...buy, type: 'sell' })).toBe(468)
  expect(sameDayParams(buy)).toMatchObject({ amount: 492, fee: 12, quantity: 100, price: 5.2 })
  expect(contractNoteGap({ ...buy, hkSettleAmount: '492.00' })).toBe(0)
  expect(contractNoteGap({ ...buy, hkSettleAmount: '500' })).toBeCloseTo(8)
  expect(toPayload(buy)).toMatchObject({ amount: 492, settlement_currency: 'CNY' })
  const fees = {
    v: 1,
    market: 'hk_connect',
    direction: 'buy',
    currency: 'CNY',
    items: [],
    total: 12,
  } as const
  expect(toPayload({ ...buy, type: 'sell', hkFeeDetail: { ...fees, items: [] } })).toMatchObject({
    fee_detail: { ...fees, direction: 'sell' },
  })
})

test('a sale brings its amount minus the fee, a dividend the received amount', () => {
  expect(movedMoney(form({ type: 'sell', originalAmount: '100', fee: '1.5' }))).toBe(98.5)
  expect(movedMoney(form({ type: 'dividend', originalAmount: '100', dividendActualAmount: '90.00' }))).toBe(
    90,
  )
  expect(movedMoney(form({ type: 'dividend', originalAmount: '100' }))).toBe(100)
})

test.each<[Partial<RecordForm>, string | undefined]>([
  [{ taxInput: '10', dividendActualAmount: '90.00' }, undefined],
  [{ taxInput: '0', dividendActualAmount: '100.00' }, undefined],
  [{ taxInput: '100', dividendActualAmount: '0.00' }, '红利税须小于分红总额'],
  [{ taxInput: '120', dividendActualAmount: '0.00' }, '红利税须小于分红总额'],
  [{ actualInput: '0', dividendActualAmount: '0' }, '实际到账须大于 0'],
  [{ actualInput: '101', dividendActualAmount: '101' }, '实际到账不能大于分红总额'],
])('a dividend of 100 with %j: %s', (change, problem) =>
  expect(dividendTaxProblem(form({ type: 'dividend', originalAmount: '100', ...change }))).toBe(problem),
)

test('for an earlier date offers what was held then and still is', () => {
  const entry = (date: string, type: string, quantity: number, sub_type?: string): Transaction => ({
    id: date,
    asset_id: 'a1',
    portfolio_id: 'p1',
    date,
    type,
    quantity,
    sub_type,
  })
  const entries = [
    entry('2026-03-10', 'buy', 500),
    entry('2026-03-05', 'dividend', 20, 'reinvest'),
    entry('2026-03-02', 'sell', 300),
    entry('2026-02-02', 'buy', 1000),
  ]
  const held = (day: string) => heldSince(day, 1220, entries)
  expect([held('2026-03-10'), held('2026-03-06'), held('2026-03-02')]).toEqual([1220, 720, 700])
  // 1,000 units were held, but 300 of them are sold later.
  expect([held('2026-02-10'), held('2026-02-01')]).toEqual([700, 0])
  const calibrated = [entry('2026-03-11', 'calibration', 1220), ...entries]
  expect([heldSince('2026-03-06', 1220, calibrated), heldSince('2026-03-11', 1220, calibrated)]).toEqual([
    undefined,
    1220,
  ])
})
