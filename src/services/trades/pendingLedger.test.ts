import { expect, test } from 'vitest'
import type { PendingTransaction, PendingTransactionRecord } from '@/api/trades'
import { completedRow, daysSince, portfolioChoices, waitingRow } from './pendingLedger'

const order: PendingTransaction = {
  id: 'o',
  asset_id: 'a',
  portfolio_id: 'p',
  direction: 'buy',
  nav_date: '2026-03-02',
  nav_ready: true,
  amount: 1000,
  asset_type: 'fund',
}
const done: PendingTransactionRecord = {
  id: 'o',
  direction: 'buy',
  status: 'completed',
  complete_mode: 'auto',
  nav_date: '2026-03-02',
  final_amount: 1000,
  final_price: 1.25,
  final_quantity: 798.8,
  final_fee: 0,
}

test.each<[Partial<PendingTransaction>, string]>([
  [{}, '03-02 可补全 ¥1000.00'],
  [{ amount: 0, nav_ready: false }, '03-02 等净值 --'],
  [{ direction: 'sell', quantity: 100 }, '03-02 可补全 100.00 份'],
  [{ direction: 'sell' }, '03-02 可补全 -- 份'],
  [{ failure_reason: '「活期」的余额不足' }, '03-02 未能完成 ¥1000.00 「活期」的余额不足'],
])('an order with %o reads %s', (change, text) => {
  const { day, state, amount, problem = '' } = waitingRow({ ...order, ...change })
  expect([day, state, amount, problem].join(' ').trim()).toBe(text)
})

// The details are hidden together with amounts, but not the price.
test.each<[Partial<PendingTransactionRecord>, (string | undefined)[]]>([
  [{}, ['系统完成', '¥1,000.00', '净值 1.2500', '798.8000 份 费用 ¥0.00']],
  [{ complete_mode: 'manual', final_fee: null }, ['', '¥1,000.00', '净值 1.2500', '798.8000 份']],
  [
    { final_price: 0, final_quantity: 0, final_fee: null, final_amount: 0 },
    ['系统完成', '--', undefined, '交易数据缺失'],
  ],
  [{ status: 'revoked' }, ['已撤销', '', undefined, '关联交易已删除']],
  [{ status: 'revoked', failure_reason: '余额不足' }, ['已撤销', '', undefined, '余额不足']],
])('one that was completed with %o reads %j', (change, texts) => {
  const { state, amount, price, details } = completedRow({ ...done, ...change })
  expect([state, amount, price, details.join(' ')]).toEqual(texts)
})

test('offers each portfolio once', () => {
  const entries = [
    { portfolio_id: 'p', portfolio_name: '养老' },
    { portfolio_id: 'q' },
    { portfolio_id: 'p' },
    {},
  ]
  expect(portfolioChoices(entries).map(({ label }) => label)).toEqual(['全部', '养老', '未命名组合'])
})

test('counts days since a time from the backend', () => {
  const now = Date.parse('2026-03-05T10:00:00+08:00')
  expect(
    ['2026-03-02T12:00:00', '2026-03-06T12:00:00', undefined].map((time) => daysSince(time, now)),
  ).toEqual([...[2, 0, '']])
})
