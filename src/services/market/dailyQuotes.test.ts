import { expect, test, vi } from 'vitest'
import type { DailyQuoteHolding, MarketStatus } from '@/api/market'
import {
  areQuotesFresh,
  arrangeQuotes,
  formatPortfolioLabel,
  getLiveGroupKey,
  quotedPrice,
  shareText,
} from './dailyQuotes'

const row = (name: string, amount: number, more: Partial<DailyQuoteHolding>): DailyQuoteHolding => ({
  system_asset_id: name,
  name,
  code: name,
  type: 'fund',
  market: 'a',
  kind: '',
  amount,
  is_exchange_traded: true,
  ...more,
})
const trackingIndex = (index_change_pct: number | null, data_date: string, index_price = 1) => ({
  is_exchange_traded: false,
  index_code: '990300.SH',
  index_name: '大盘300',
  index_change_pct,
  data_date,
  index_price,
})
const holdings = [
  row('older', 100, trackingIndex(0.5, '2026-12-21', 3900)),
  row('newer', 300, trackingIndex(-0.5, '2026-12-22', 3950)),
  row('waiting', 50, trackingIndex(null, '2026-12-22')),
  row('share', 200, { type: 'stock', change_pct: 2 }),
  row('still', 250, { type: 'stock', change_pct: 0 }),
  row('bond', 60, { type: 'bond_cb', change_pct: -1 }),
  row('halted', 40, { change_pct: null }),
]

test("lists each holding once, and uses the newest row for an index's level, change and date", () => {
  const { indexes, live, unseen, distribution } = arrangeQuotes(holdings, 1000, 'amount')
  expect(indexes).toMatchObject([
    { name: '大盘300', level: 3950, change: -0.5, date: '2026-12-22', amount: 400, share: 40 },
  ])
  expect(indexes[0]!.items.map(({ holding, share }) => [holding.name, share])).toEqual([
    ['newer', 75],
    ['older', 25],
  ])
  const named = (group: (typeof live)[number]) => [
    group.title,
    ...group.rows.map(({ holding }) => holding.name),
  ]
  expect(live.map(named)).toEqual([
    ['股票 · A股', 'still', 'share'],
    ['可转债', 'bond'],
  ])
  expect(unseen.map(({ name }) => name)).toEqual(['waiting', 'halted'])
  // A holding without a change counts in its group, but has no direction.
  expect(distribution.map(({ count, share }) => [count, share])).toEqual([
    [2, 30],
    [2, 36],
    [3, 34],
  ])
  const [stocks] = arrangeQuotes(holdings, 0, 'pct_desc').live
  expect(stocks!.rows.map(({ holding, share }) => [holding.name, share])).toEqual([
    ['share', null],
    ['still', null],
  ])
})

test('shows texts and positions of a row', () => {
  expect([0.05, 0.1, 0, null].map(shareText)).toEqual(['<0.1%', '0.1%', '0.0%', '—'])
  expect([quotedPrice(3.4, 3), quotedPrice(0.085, 2), quotedPrice(347.5, 2)]).toEqual([
    '3.400',
    '0.085',
    '347.50',
  ])
  const label = (portfolio_names: string[], portfolio_count?: number) =>
    formatPortfolioLabel({ portfolio_names, portfolio_count }, (name) => name)
  expect([label(['家', '']), label([], 3), label([], 0), label(['家', '股'])]).toEqual([
    ...['家', '3 个组合', '1 个组合', '2 个组合'],
  ])
  const places = [
    ['bond', 'a'],
    ['bond_cb', 'a'],
    ['stock', 'hk'],
    ['gold', ''],
    ['fund', 'us'],
  ].map(([type = '', market]) => getLiveGroupKey({ type, market }))
  expect(places).toEqual(['bond', 'bond_other', 'stock_hk', 'gold', 'fund_ex'])
})

const minute = 60_000
const hour = 3_600_000
test.each<[MarketStatus | '', string, age: number, isGood: boolean]>([
  ['closed', '2026-12-20', 23 * hour, true],
  ['closed', '2026-12-20', 25 * hour, false],
  ['post_market', '2026-12-22', hour, true],
  ['post_market', '2026-12-21', hour, false],
  ['intraday', '2026-12-22', 10 * minute, true],
  ['intraday', '2026-12-22', 11 * minute, false],
  ['', '', 11 * minute, false],
  ['closed', '2026-12-22', -hour, false],
])('quotes "%s" of %s, kept %i ms ago', (market_status, ref_date, age, isGood) => {
  vi.useFakeTimers({ now: new Date('2026-12-22T20:00:00+08:00') })
  expect(areQuotesFresh({ market_status, ref_date }, Date.now() - age)).toBe(isGood)
  vi.useRealTimers()
})
