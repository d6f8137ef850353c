import { expect, test } from 'vitest'
import type { Asset } from '@/records/assets'
import {
  canPreview,
  contractNoteGap,
  defaultFee,
  derive,
  findMalformedField,
  movedMoney,
  oversold,
  reinvestedQuantity,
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
  assetLoaded: true,
  type: 'buy',
  date: '2026-03-02',
  originalAmount: '',
  quantity: '',
  fee: '0',
  remark: '',
  price: '',
  exchangeRate: 1,
  buyEntryMode: 'shares',
  derivedField: 'amount',
  feeUserEdited: false,
  dividendType: 'cash',
  dividendCashMode: 'total',
  dividendUnitPrice: '',
  dividendBaseQuantity: '',
  reinvestBaseAmount: '',
  taxInput: '',
  actualInput: '',
  dividendActualAmount: '',
  hkTradeAmount: '',
  hkFee: '',
  hkSettleAmount: '',
  hkFeeDetail: null,
  linkedAssetId: null,
  cashAccountId: null,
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

const byAmount = { derivedField: 'quantity', buyEntryMode: 'amount' } as const
const reinvest = { type: 'dividend', dividendType: 'reinvest' } as const
test.each<[string, Partial<RecordForm>, object]>([
  ['a buy by shares', { quantity: '100', price: '1.2345' }, { originalAmount: '123.45' }],
  [
    'a buy by amount',
    { ...byAmount, originalAmount: '1000', price: '2', fee: '1.5' },
    { quantity: '499.2500' },
  ],
  ['a buy by amount without a price', { ...byAmount, originalAmount: '1000' }, { quantity: '' }],
  [
    'a sell by amount',
    { type: 'sell', derivedField: 'quantity', originalAmount: '1000', price: '3' },
    { quantity: '333.3333' },
  ],
  [
    'a dividend by unit',
    { type: 'dividend', dividendCashMode: 'unit', dividendBaseQuantity: '1000', dividendUnitPrice: '0.035' },
    { originalAmount: '35.00' },
  ],
  ['a dividend in total', { type: 'dividend', originalAmount: '35' }, {}],
  [
    'a Hong Kong Connect reinvestment',
    { ...reinvest, asset: hkShare, quantity: '200', price: '1.5', exchangeRate: 0.92 },
    { originalAmount: '276.00' },
  ],
  [
    'the same without a rate',
    { ...reinvest, asset: hkShare, quantity: '200', price: '1.5', exchangeRate: null },
    { originalAmount: '' },
  ],
  ['a handed-over total', { ...reinvest, originalAmount: '120.5', reinvestBaseAmount: '120.5' }, {}],
])('%s fills in what follows', (_, change, expected) => expect(derive(form(change))).toEqual(expected))

test('the default fee follows the side that was typed, until a fee is typed', () => {
  expect(defaultFee(form({ ...byAmount, originalAmount: '10000' }))).toBe('14.98')
  expect(defaultFee(form({ quantity: '1000', price: '1.5' }))).toBe('2.25')
  expect(defaultFee(form())).toBe('0')
  expect(defaultFee(form({ quantity: '1000', price: '1.5', feeUserEdited: true }))).toBeNull()
  expect(defaultFee(form({ asset: usShare, quantity: '1000', price: '1.5' }))).toBeNull()
})

test('a handed-over dividend buys shares at the price of its day', () => {
  expect(reinvestedQuantity(form({ ...reinvest, reinvestBaseAmount: '120.5', price: '2' }))).toBe('60.2500')
  expect(
    reinvestedQuantity(
      form({ ...reinvest, asset: hkShare, reinvestBaseAmount: '92', price: '2', exchangeRate: 0.92 }),
    ),
  ).toBe('50.0000')
  expect(reinvestedQuantity(form({ ...reinvest, reinvestBaseAmount: '120.5' }))).toBe('')
})

test('a preview needs what its kind of record needs', () => {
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

test('a Hong Kong Connect trade counts in CNY everywhere', () => {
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
  expect(sameDayParams(buy, '2026-03-02')).toMatchObject({ amount: 492, fee: 12, quantity: 100, price: 5.2 })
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

test('a sell brings its amount less the fee, a dividend what arrived', () => {
  expect(movedMoney(form({ type: 'sell', originalAmount: '100', fee: '1.5' }))).toBe(98.5)
  expect(movedMoney(form({ type: 'dividend', originalAmount: '100', dividendActualAmount: '90.00' }))).toBe(
    90,
  )
  expect(movedMoney(form({ type: 'dividend', originalAmount: '100' }))).toBe(100)
})
