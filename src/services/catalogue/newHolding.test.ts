import { expect, test } from 'vitest'
import {
  collectFilledFields,
  deriveSnapshot,
  firstBuyPayload,
  isSameHolding,
  marketPriceOf,
  resolveQuotePrice,
  snapshotPayload,
  spendingOf,
  switchHkConnect,
  usableRate,
  type NewHoldingForm,
} from './newHolding'
import { findProblem } from './newHoldingProblems'

const form = (change: Partial<NewHoldingForm> = {}): NewHoldingForm => ({
  portfolioId: 'p1',
  asset: {
    id: 's1',
    name: '稳健成长混合',
    code: '000001',
    type: 'fund',
    market: 'A股',
    currency: 'CNY',
    is_exchange_traded: false,
    is_dual_form: false,
    is_hk_connect_target: false,
    isAdded: false,
  },
  mode: 'snapshot',
  alias: '',
  hkConnect: false,
  quoteCurrency: 'CNY',
  exchangeRate: 1,
  market: {},
  price: '1.25',
  quantity: '100',
  amount: '125.00',
  derived: 'amount',
  costPrice: '',
  cumulativePnl: '',
  isLoss: false,
  buyDate: '2026-03-02',
  buyPrice: '2',
  buyQuantity: '',
  buyAmount: '100',
  buyFee: '1',
  entryMode: 'amount',
  hkTradeAmount: '',
  hkFee: '',
  hkSettleAmount: '',
  hkFeeDetail: null,
  defaultFeeRate: null,
  enableCost: false,
  enableCumulative: false,
  enableXirr: true,
  source: { kind: 'unset' },
  ...change,
})
const hkd = { quoteCurrency: 'HKD', exchangeRate: 0.92, hkConnect: true }

test('calculates quantity or amount from the one that was typed last', () => {
  expect(deriveSnapshot(form())).toEqual({ amount: '125.00' })
  expect(deriveSnapshot(form({ derived: 'quantity', amount: '200' }))).toEqual({ quantity: '160.0000' })
  expect(deriveSnapshot(form({ ...hkd, price: '10' }))).toEqual({ amount: '920.00' })
  expect(deriveSnapshot(form({ ...hkd, exchangeRate: null }))).toEqual({})
  expect(deriveSnapshot(form({ price: '1,2' }))).toEqual({})
})

test('switching Hong Kong Connect converts what was typed', () => {
  const before = form({ ...hkd, hkConnect: false, amount: '1000', cumulativePnl: '50' })
  const on = switchHkConnect(before, true)
  expect(on).toMatchObject({ hkConnect: true, amount: '920.00', cumulativePnl: '46.00' })
  expect(switchHkConnect({ ...before, ...on }, false)).toMatchObject({
    amount: '1000.00',
    cumulativePnl: '50.00',
  })
  expect(switchHkConnect({ ...before, exchangeRate: null }, true)).toMatchObject({ amount: '' })
})

test('reads the market price in the quote currency', () => {
  expect(resolveQuotePrice(form({ market: { original_price: 0, price: 7 } }))).toBe(0)
  expect(resolveQuotePrice(form({ exchangeRate: 0.9, market: { price: 7.2 } }))).toBeCloseTo(8)
  expect([usableRate('USD', 1), usableRate('USD', '7.2'), usableRate('CNY', 5)]).toEqual([null, 7.2, 1])
})

const buy = { mode: 'transaction', buyQuantity: '49.5' } as const
const note = { ...buy, ...hkd, buyPrice: '10', hkTradeAmount: '455.4' } as const
test.each<[string, Partial<NewHoldingForm>, keyof NewHoldingForm | undefined]>([
  ['a complete holding', {}, undefined],
  ['a complete buy', buy, undefined],
  ['a buy without a date', { ...buy, buyDate: '' }, 'buyDate'],
  ['a buy of tomorrow', { ...buy, buyDate: '2026-03-03' }, 'buyDate'],
  ['a fee that swallows the amount', { ...buy, buyQuantity: '' }, 'buyFee'],
  ['a price with a comma', { price: '1,2' }, 'price'],
  ['a full-width point', { ...buy, buyPrice: '1．5' }, 'buyPrice'],
  ['more than anybody owns', { quantity: '1'.repeat(14) }, 'quantity'],
  ['a missing cost', { enableCost: true }, 'costPrice'],
  ['a cost below zero', { enableCost: true, costPrice: '-1' }, 'costPrice'],
  ['a free holding', { enableCost: true, costPrice: '0' }, undefined],
  ['a typed minus', { enableCumulative: true, cumulativePnl: '-5' }, 'cumulativePnl'],
  ['a contract note without an amount', { ...note, hkTradeAmount: '' }, 'hkTradeAmount'],
  ['a contract note that adds up', { ...note, hkFee: '4.6', hkSettleAmount: '460' }, undefined],
  ['a contract note that does not', { ...note, hkFee: '4.6', hkSettleAmount: '470' }, 'hkSettleAmount'],
  ['an unreadable settlement', { ...note, hkSettleAmount: '460元' }, 'hkSettleAmount'],
])('%s is told at its field', (_, change, at) => expect(findProblem(form(change), '2026-03-02')?.at).toBe(at))

test('refuses a foreign holding without an exchange rate', () => {
  const foreign = form({ quoteCurrency: 'USD', exchangeRate: null })
  expect(findProblem(foreign, '2026-03-02')).toMatchObject({ kind: 'rate', message: 'USD' })
})

test('sends a holding in CNY and in its own currency', () => {
  const domestic = snapshotPayload(form({ alias: ' 养老 ' }), '2026-03-02')
  expect(domestic).toMatchObject({
    amount: 125,
    original_amount: 125,
    price: 1.25,
    exchange_rate: 1,
    alias: '养老',
  })
  const loss = { enableCumulative: true, cumulativePnl: '460', isLoss: true }
  const connect = snapshotPayload(form({ ...hkd, ...loss, amount: '1000', price: '10' }), '2026-03-02')
  expect(connect).toMatchObject({
    amount: 1000,
    original_amount: 1086.956522,
    original_price: 10,
    price: 9.2,
    cumulative_pnl_original: -500,
  })
  const cost = snapshotPayload(form({ ...hkd, enableCost: true, costPrice: '5' }), '2026-03-02')
  expect(cost).toMatchObject({ original_cost_price: 5, cost_price: 4.6, cost_price_date: '2026-03-02' })
})

test("sends the price of a first purchase, and the market's only if there is one", () => {
  const payload = firstBuyPayload(form({ ...buy, source: { kind: 'asset', id: 'a2' } }))
  expect(payload).toMatchObject({ first_tx_fee: 1, first_tx_rate: null, linked_asset_id: 'a2' })
  expect(payload).not.toHaveProperty('cash_account_id')
  expect(payload).not.toHaveProperty('price')
  const trade = { buyPrice: '5', buyQuantity: '100', hkTradeAmount: '460', hkFee: '9.2', buyFee: '7' }
  const connect = firstBuyPayload(
    form({ ...buy, ...hkd, ...trade, market: { price: 4.6, date: '2026-02-27' } }),
  )
  expect(connect).toMatchObject({ price: 4.6, price_date: '2026-02-27', exchange_rate: 0.92 })
  expect(connect.first_tx_rate).toBeCloseTo(0.92)
  expect(connect.first_tx_fee).toBeCloseTo(10)
})

test('recognises the stored holding after a lost response', () => {
  const sent = firstBuyPayload(form({ ...buy, buyQuantity: '49.50001' }))
  const stored = { id: 'a1', name: '', portfolio_id: 'p1', system_asset_id: 's1', quantity: 49.5 }
  const isSame = (change: object) =>
    isSameHolding({ ...stored, first_tx_date: '2026-03-02', ...change }, sent, '2026-03-05')
  expect([{}, { first_tx_date: null }].map(isSame)).toEqual([true, true])
  const others = [
    { portfolio_id: 'p2' },
    { system_asset_id: 's2' },
    { quantity: 49.6 },
    { first_tx_date: '2026-03-05' },
  ]
  expect(others.map(isSame)).toEqual([false, false, false, false])
  const snapshot = snapshotPayload(form({ quantity: '49.5' }), '2026-03-05')
  const today = { ...stored, first_tx_date: '2026-03-05' }
  expect(isSameHolding(today, snapshot, '2026-03-05')).toBe(true)
})

test("finds the market price by the asset's own name", () => {
  const price = {
    price: 7,
    original_price: 1,
    date: '2026-03-02',
    original_currency: 'USD',
    exchange_rate: 7,
  }
  const instrument = { code: 'LKSP', type: '', market: 'us' as const, is_exchange_traded: true }
  const data = { 'us:unknown:LKSP:1': price }
  expect(marketPriceOf(instrument, { success: true, data })).toBe(price)
  expect(marketPriceOf({ ...instrument, market: 'hk' }, { success: true, data })).toBeUndefined()
  expect(marketPriceOf(instrument, { success: false, data })).toBeUndefined()
})

test.each<[Partial<NewHoldingForm>, number]>([
  [{}, 125],
  [{ ...buy, buyFee: '1' }, 100],
  [{ ...note, hkFee: '4.6' }, 460],
])('the cash account pays what %j costs', (change, spending) =>
  expect(spendingOf(form(change))).toBeCloseTo(spending),
)

test('reports to the usage statistics which fields are filled, not their contents', () => {
  expect(collectFilledFields(form({ ...buy, buyPrice: ' ' }))).toEqual({
    filled_fields: ['tx_date', 'tx_quantity', 'tx_amount'],
    empty_fields: ['tx_price'],
  })
})
