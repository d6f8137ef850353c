import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HistoryDay, QuoteHistory } from '@/api/assetHistory'
import type { Asset } from '@/api/assets'
import type { Trade } from './assetTrades'
import { marketValueChart, profitTrend, type DrawnChart } from './historyChart'
import { quoteChart } from './quoteChart'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T10:00:00') }))
afterEach(() => void vi.useRealTimers())

const look = { isDark: false, mask: (text: string) => text }
const marks = { mvTrade: true, mvDividend: true, quoteTrade: true }
const asset = {
  id: 'a',
  portfolio_id: 'p',
  name: '基金',
  original_currency: 'CNY',
  enable_cost_pnl: true,
  enable_cumulative_pnl: true,
} as Asset
const day = (date: string, quantity: number, more: Partial<HistoryDay> = {}): HistoryDay => ({
  date,
  price_date: date,
  quantity,
  price: 2,
  price_cny: 1.8,
  cost_amount_original: quantity ? quantity * 1.5 : null,
  ...more,
})
const trade = (type: string, date: string, amount: number, sub_type?: string): Trade =>
  ({
    id: type + date,
    type,
    sub_type,
    date,
    amount,
    original_amount: amount,
    original_currency: 'CNY',
  }) as Trade

interface Mark {
  /** Undefined for the minimum and maximum, which the chart library finds itself. */
  coord?: [number, number]
  symbol: string
  itemStyle: { color: string }
}
const seriesOf = (chart: DrawnChart | undefined) =>
  Object.fromEntries((chart?.data.series ?? []).map((one) => [one.name, one.data]))
const marksOf = (chart: DrawnChart | undefined) =>
  ((chart?.data.series[0]?.markPoint as { data: Mark[] } | undefined)?.data ?? []).flatMap(
    ({ coord, symbol, itemStyle }) => (coord ? [[coord[0], symbol, itemStyle.color]] : []),
  )
const tooltip = (chart: DrawnChart | undefined, dataIndex: number) =>
  chart!.options.tooltip!.formatter!(
    chart!.data.series.map((one, seriesIndex) => ({
      seriesIndex,
      dataIndex,
      seriesName: one.name,
      marker: '',
      name: '',
      value: one.data[dataIndex] ?? null,
    })),
  ).split('<br/>')

test('interrupts the value while nothing was held, and adds cost and net investment', () => {
  const series = [
    day('2026-03-02', 100),
    day('2026-03-03', 100, { price_date: '2026-03-02' }),
    day('2026-03-04', 0),
    day('2026-03-05', 50),
    day('2026-03-06', 50),
  ]
  const trades = [
    trade('buy', '2026-01-05', 150),
    trade('sell', '2026-03-04', 190),
    trade('buy', '2026-03-05', 300),
    trade('sell', '2026-03-05', 200),
    trade('calibration', '2026-03-06', 0),
    trade('buy', '2026-03-06', 10),
  ]
  const lines = { cost: true, invest: true }
  const chart = marketValueChart({ asset, series, trades, range: '1m', lines, marks }, look)
  expect(seriesOf(chart)).toEqual({
    持仓市值: [200, null, 100, 100],
    持仓成本: [150, null, 75, 75],
    累计投入: [150, -40, 60, 70],
  })
  const costless = { ...asset, enable_cost_pnl: false }
  const withoutCost = marketValueChart({ asset: costless, series, trades, range: '1m', lines, marks }, look)
  expect(Object.keys(seriesOf(withoutCost))).toEqual(['持仓市值', '累计投入'])
  // One mark per day, and none on days without a position.
  expect(marksOf(chart)).toEqual([
    [2, 'circle', '#C62828'],
    [3, 'diamond', '#7B61FF'],
  ])
  expect(tooltip(chart, 2)).toEqual([
    ...['2026-03-05', '持仓市值 ¥100.00', '持仓成本 ¥75.00', '累计投入 ¥60.00'],
    ...['买入 ¥300.00', '卖出 -¥200.00'],
  ])
  expect(
    marksOf(
      marketValueChart(
        { asset, series, trades, range: '1m', lines, marks: { ...marks, mvTrade: false } },
        look,
      ),
    ),
  ).toEqual([])
})

test('an opening position begins with its cost, unless its purchases are known', () => {
  const series = [day('2026-03-02', 100), day('2026-03-03', 100)]
  const beginning = trade('calibration', '2026-03-02', 200, 'initial')
  const invested = (trades: Trade[]) => {
    const given = {
      asset,
      series,
      trades,
      range: 'all' as const,
      lines: { cost: false, invest: true },
      marks,
    }
    return seriesOf(marketValueChart(given, look))['累计投入']
  }
  expect(invested([beginning, trade('buy', '2026-03-03', 50)])).toEqual([150, 200])
  expect(invested([beginning, trade('buy', '2026-01-03', 140)])).toEqual([140, 140])
})

test('the profit of a closed position ends on the day of its sale', () => {
  const series = [
    day('2025-05-05', 100, { cumulative_pnl_original: 10, holding_pnl_original: 10 }),
    day('2025-06-04', 100, { cumulative_pnl_original: 20, holding_pnl_original: 20 }),
    day('2025-06-05', 0, { cumulative_pnl_original: -30 }),
    day('2025-06-06', 0, { cumulative_pnl_original: -30 }),
  ]
  const closed = { ...asset, is_cleared: true }
  const trend = (more: object) =>
    profitTrend({ asset: closed, series, isPending: false, metric: 'cumulative', range: '1m', ...more }, look)
  expect(trend({}).chart?.data.categories).toEqual(['2025-06-04', '2025-06-05'])
  expect(trend({}).extremes.map(({ date, text }) => [date, text])).toEqual([
    ['2025-06-04', '+¥20.00'],
    ['2025-06-05', '-¥30.00'],
  ])
  expect([
    trend({ isPending: true }).state,
    trend({ asset: { ...closed, enable_cumulative_pnl: false } }).state,
    trend({ series: [day('2025-06-04', 1)] }).state,
    trend({ asset, range: '1m' }).state,
  ]).toEqual(['pending', 'disabled', 'uncomputable', 'empty-range'])
})

const quote = (date: string, price: number, adj_price: number | null, perf_price: number | null = price) => ({
  date,
  price,
  adj_price,
  perf_price,
})
const history: QuoteHistory = {
  quotes: [quote('2026-01-05', 1, null), quote('2026-02-10', 1.2, 1.3), quote('2026-03-09', 1.1, 1.2)],
  caliber: { default: 'nav', switchable: true, asset_class: 'fund' },
  cost_line: { value: 1.05, currency: 'CNY', calibers: ['nav'] },
}

test('compares price and cost only if both have the same unit', () => {
  const trades = [
    trade('buy', '2026-02-10', 100),
    trade('sell', '2026-02-10', 300),
    trade('dividend', '2026-03-09', 5, 'reinvest'),
    trade('dividend', '2026-01-05', 5, 'cash'),
  ]
  const given = { asset, history, trades, range: 'all' as const, showsCost: true, showsTrades: true }
  const raw = quoteChart({ ...given, caliber: 'nav' }, look)
  expect(raw).toMatchObject({
    takesCost: true,
    cost: '¥1.05',
    change: { range: '全部区间', text: '+10.00%' },
  })
  expect(marksOf(raw.chart)).toEqual([
    [1, 'circle', '#2E7D32'],
    [2, 'circle', '#FFFFFF'],
  ])
  expect(raw.chart!.options.yAxis).toMatchObject({ min: 0.984, max: 1.216 })

  const adjusted = quoteChart({ ...given, caliber: 'acc_nav' }, look)
  expect(adjusted.chart!.data.categories).toEqual(['2026-02-10', '2026-03-09'])
  expect([adjusted.takesCost, adjusted.chart!.data.series[0]!.markLine]).toEqual([false, undefined])
})

test('names a range only if the prices go back that far', () => {
  const change = (range: '1m' | '3y', quotes = history.quotes) =>
    quoteChart(
      {
        asset,
        history: { ...history, quotes },
        trades: [],
        range,
        caliber: 'nav' as const,
        showsCost: false,
        showsTrades: false,
      },
      look,
    ).change
  expect(change('1m')).toMatchObject({ range: '近1月', text: '+10.00%' })
  expect(change('3y')?.range).toBe('全部区间')
  for (const perf_price of [null, undefined]) {
    const unrated = history.quotes.map((one) => ({ ...one, perf_price }))
    expect(change('3y', unrated)?.text).toBe('--')
  }
})
