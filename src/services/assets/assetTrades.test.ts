import { expect, test } from 'vitest'
import type { Transaction } from '@/api/trades'
import { tradeTotals } from '@/services/trades/tradeList'
import { tradeSums } from './assetTrades'

test('a holding whose settlement currency has changed has the same transaction totals on every page', () => {
  const bought: Transaction = {
    id: 'a',
    asset_id: 'h',
    portfolio_id: 'p',
    type: 'buy',
    date: '2026-03-02T00:00:00',
    amount: 900,
    original_amount: 1000,
    original_currency: 'HKD',
    exchange_rate: 0.9,
  }
  const throughConnect = { ...bought, id: 'b', settlement_currency: 'CNY' }
  for (const [is_hk_connect, currency, total] of [
    [false, 'HKD', 2000],
    [true, 'CNY', 1800],
  ] as const) {
    const trades = [bought, throughConnect].map((trade) => ({ ...trade, is_hk_connect }))
    expect(tradeSums(trades)[0]).toMatchObject({ value: total, count: 2 })
    expect(tradeTotals(trades, currency)[0]).toMatchObject({ amount: total })
  }
})
