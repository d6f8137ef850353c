import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import type { TransactionPayload } from '@/api/trades'
import { buildTransactionPayload, type TransactionForm } from './transactionPayload'

const fund: Asset = { id: 'a1', portfolio_id: 'p1', name: '基金', quantity: 100, original_currency: 'CNY' }
const hkShare: Asset = { ...fund, original_currency: 'HKD', is_exchange_traded: true, exchange_rate: 0.9 }
const usShare: Asset = { ...fund, original_currency: 'USD', is_exchange_traded: true }
const deposit: Asset = { ...fund, is_custom: true, original_amount: 1000, quantity: 0 }

const hkTrade = {
  asset: hkShare,
  hkConnect: true,
  price: '5.2',
  quantity: '100',
  hkTradeAmount: '480',
  hkFee: 12,
}

const cases: [what: string, form: Partial<TransactionForm>, expected: Partial<TransactionPayload>][] = [
  [
    'a Hong Kong Connect buy pays its fee on top, and the rate follows from the trade',
    { ...hkTrade, type: 'buy', exchangeRate: 0.5 },
    {
      amount: 492,
      fee: 12,
      original_amount: 533,
      original_fee: 13,
      exchange_rate: 480 / 520,
      original_price: 5.2,
      price: 4.8,
      settlement_currency: 'CNY',
      date_kind: 'trade',
    },
  ],
  [
    'its sell is counted before fees',
    { ...hkTrade, type: 'sell' },
    { amount: 480, original_amount: 520, fee: 12 },
  ],
  [
    'without a price its rate is 1',
    { ...hkTrade, type: 'buy', price: '' },
    { exchange_rate: 1, price: null, original_price: null },
  ],
  [
    'its dividend is in CNY already, and the rate is that of its day',
    {
      asset: hkShare,
      hkConnect: true,
      type: 'dividend',
      dividendType: 'cash',
      originalAmount: 90,
      exchangeRate: 2,
    },
    { amount: 90, original_amount: 45, gross_amount: 90, exchange_rate: 2, quantity: 0 },
  ],
  [
    'a foreign cash dividend counts what arrived',
    {
      asset: usShare,
      type: 'dividend',
      dividendType: 'cash',
      originalAmount: 100,
      dividendActualAmount: 95,
      exchangeRate: 7.2,
      quantity: 9,
    },
    {
      amount: 684,
      original_amount: 95,
      gross_amount: 100,
      quantity: 0,
      sub_type: 'cash',
      date_kind: 'trade',
    },
  ],
  [
    'a reinvested one keeps its shares',
    {
      type: 'dividend',
      dividendType: 'reinvest',
      originalAmount: 100,
      dividendActualAmount: 95,
      quantity: '80.5',
    },
    { amount: 100, quantity: 80.5, gross_amount: null, sub_type: 'reinvest', date_kind: 'nav' },
  ],
  [
    'a custom asset is corrected by the change of its value',
    { asset: deposit, type: 'adjustment', originalAmount: '1200', remark: '年终', exchangeRate: 1 },
    { amount: 200, original_amount: 200, quantity: 0, date_kind: 'entry', remark: '[修正后资产:1200] 年终' },
  ],
  [
    'a listed one by the change of its shares',
    { type: 'adjustment', quantity: '80' },
    { quantity: -20, amount: 0 },
  ],
  [
    'a custom asset has no shares',
    { asset: deposit, type: 'buy', quantity: 5, originalAmount: 10 },
    { quantity: 0, amount: 10 },
  ],
  [
    'a holding pays alone',
    { type: 'buy', source: { kind: 'asset', id: 'a2' } },
    { linked_asset_id: 'a2', client_supports_cash: false, cash_account_id: undefined },
  ],
  [
    'a cash account is moved only when it is chosen',
    { type: 'buy', source: { kind: 'cash', id: 'c1' } },
    { client_supports_cash: true, cash_account_id: 'c1', linked_asset_id: undefined },
  ],
  [
    "a cash account that doesn't exist yet has no id",
    { type: 'buy', source: { kind: 'cash', id: '' } },
    { client_supports_cash: true, cash_account_id: undefined },
  ],
  [
    'without a source no cash moves',
    { type: 'buy' },
    { client_supports_cash: false, cash_account_id: undefined },
  ],
]

test.each(cases)('%s', (_, form, expected) => {
  const payload = buildTransactionPayload({ asset: fund, type: 'buy', date: '2026-03-02', ...form })
  for (const [name, value] of Object.entries(expected)) {
    const actual = payload[name as keyof TransactionPayload]
    if (typeof value === 'number') expect(actual, name).toBeCloseTo(value, 9)
    else expect(actual, name).toEqual(value)
  }
})
