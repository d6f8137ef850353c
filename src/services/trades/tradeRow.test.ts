import { expect, test } from 'vitest'
import type { Transaction } from '@/api/trades'
import { tradeAmount, tradeFee } from './tradeMoney'
import { holdingRow, recordRow } from './tradeRow'

const fund: Transaction = {
  id: 't',
  asset_id: 'a',
  portfolio_id: 'p',
  date: '2026-03-02T00:00:00',
  asset_type: 'fund',
  type: 'buy',
  quantity: 1000,
  price: 1.5,
  original_price: 1.5,
  original_currency: 'CNY',
  amount: 1502,
  original_amount: 1502,
  fee: 2,
  original_fee: 2,
  exchange_rate: 1,
}
const dollars = { original_currency: 'USD', exchange_rate: 7 }
const joined = (...notes: string[]) => notes.filter(Boolean).join(' · ')

test.each<[string, Partial<Transaction>, [number, string], [number, string]]>([
  ['in CNY', {}, [1502, 'CNY'], [2, 'CNY']],
  ['in its own currency', { ...dollars, amount: 700, original_amount: 100 }, [100, 'USD'], [2, 'USD']],
  ['in CNY where nothing else is known', { ...dollars, original_amount: 0 }, [1502, 'CNY'], [2, 'USD']],
  ['with an own fee of 0', { ...dollars, fee: 7, original_fee: 0 }, [1502, 'USD'], [0, 'USD']],
  ['with a fee in CNY alone', { ...dollars, fee: 7, original_fee: null }, [1502, 'USD'], [1, 'USD']],
  [
    'through Hong Kong Connect',
    { is_hk_connect: true, original_currency: 'HKD', amount: 800, original_amount: 880, fee: 9 },
    [800, 'CNY'],
    [9, 'CNY'],
  ],
])('an amount stands behind its own currency: %s', (_, change, amount, fee) => {
  const entry = { ...fund, ...change }
  expect(Object.values(tradeAmount(entry))).toEqual(amount)
  expect(Object.values(tradeFee(entry))).toEqual(fee)
})

test.each<[string, Partial<Transaction>, string]>([
  ['a buy', {}, '买入 | 1,000.00 份 · 单价 ¥1.5000 | ¥1,502.00 | 手续费 ¥2.00'],
  ['a simple entry', { is_simple: true, fee: 0, original_fee: 0 }, '买入 | -- | ¥1,502.00 | '],
  [
    'a cash dividend',
    { type: 'dividend', sub_type: 'cash', fee: 0, original_fee: 0 },
    '现金分红 |  | ¥1,502.00 | ',
  ],
  [
    'a baseline',
    { type: 'calibration', sub_type: 'align', fee: 0, original_fee: 0 },
    '基准点 对齐 | 1,000.00 份 · 单价 ¥1.5000 | ¥1,502.00 | ',
  ],
  [
    'a correction of units',
    { type: 'adjustment', quantity: -20, amount: 0, original_amount: 0, original_fee: 0, original_price: 0 },
    '调整 | 单价 ¥1.5000 | -20.00 份 | ',
  ],
  [
    'one that found more units',
    { type: 'adjustment', quantity: 20, amount: 0, original_amount: 0, original_fee: 0, original_price: 0 },
    '调整 | 单价 ¥1.5000 | +20.00 份 | ',
  ],
  [
    'an order that can be completed',
    { is_pending: true, nav_ready: true, type: 'sell', original_price: 0, price: 0, original_fee: 0 },
    '卖出 可补全 |  | 1,000.00 份 | ',
  ],
  [
    'one that its payer could not pay',
    {
      is_pending: true,
      nav_ready: true,
      failure_reason: '「活期」的余额不足',
      quantity: 0,
      original_price: 0,
    },
    '买入 未能完成 | 单价 ¥1.5000 | ¥1,502.00 | 手续费 ¥2.00',
  ],
])('among those of one holding, %s', (_, change, text) => {
  const { label, tags, quantity, price, amount, fee } = holdingRow({ ...fund, ...change })
  expect([[label, ...tags].join(' '), joined(quantity, price), amount, fee].join(' | ')).toBe(text)
})

test.each<[Partial<Transaction>, string]>([
  [{}, 'badge-buy 买入 | 1,000.0000 份 · 单价 ¥1.5000 | 手续费 ¥2.00'],
  [
    { type: 'deposit', quantity: 0, price: 0, original_price: 0, original_fee: 0, fee: 0 },
    'badge-buy 买入 |  | ',
  ],
  [
    { type: 'interest', quantity: 0, price: 0, original_price: 0, original_fee: 0, fee: 0 },
    'badge-other 利息 |  | ',
  ],
  [{ type: 'dividend', sub_type: 'cash' }, 'badge-dividend 分红 现金 |  | 手续费 ¥2.00'],
])('among those of all holdings, %o', (change, text) => {
  const { badge, label, tags, quantity, price, fee } = recordRow({ ...fund, ...change })
  expect([[badge, label, ...tags].join(' '), joined(quantity, price), fee].join(' | ')).toBe(text)
})
