import { afterEach, beforeEach, expect, test } from 'vitest'
import { sum } from '../../../src/api/numbers'
import type { ProfitOfPeriod } from '../../../src/api/profit'
import type { Account } from '../../accounts/account'
import { openAccounts } from '../../accounts/openAccounts'
import { openTestAccount } from '../../accounts/testAccount'
import { findInstrument } from '../../market/instruments'
import { priceOn } from '../../market/prices'
import { fillSampleHousehold } from '../../sample/sample'
import { openStore, type Store } from '../../storage/store'
import { alignHolding } from '../assets/alignment'
import { createHolding } from '../assets/creation'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { dayDetail } from './dayDetail'
import { profitOverview, profitTrend } from './overview'
import { profitMonth, profitMonths, profitQuarters, profitYears } from './periods'
import { rankToday } from './ranksToday'

let store: Store
let account: Account
let today: string

beforeEach(() => {
  store = openStore(':memory:')
  today = '2026-12-22'
  const clock = { now: () => new Date(`${today}T10:00:00Z`), today: () => today }
  account = openAccounts(store, clock)('someone')
  fillSampleHousehold(account)
})
afterEach(() => store.close())

const setCurrency = (value: string) =>
  account.put('settings', 'display_main_currency', { key: 'display_main_currency', value })

type Amounts = Pick<ProfitOfPeriod, 'pnl' | 'display_pnl'>
const total = (parts: Amounts[]) => ({
  pnl: sum(parts.map(({ pnl }) => pnl ?? 0)),
  display_pnl: sum(parts.map(({ display_pnl }) => display_pnl ?? 0)),
})
const amounts = ({ pnl, display_pnl }: Amounts) => ({ pnl: pnl ?? 0, display_pnl: display_pnl ?? 0 })

test.each(['CNY', 'USD', 'HKD'])(
  'in %s, days add up to months, quarters and years, and equal the figures on their pages',
  (currency) => {
    setCurrency(currency)
    const { years, total: all, display_total } = profitYears(account)
    expect(years.length).toBeGreaterThan(1)
    expect(total(years)).toEqual({ pnl: all, display_pnl: display_total })
    for (const year of years) {
      const { months, year_total, display_year_total } = profitMonths(account, year.year)
      const { quarters } = profitQuarters(account, year.year)
      expect({ pnl: year_total, display_pnl: display_year_total }).toEqual(amounts(year))
      expect([total(months), total(quarters)]).toEqual([amounts(year), amounts(year)])
      for (const month of months) {
        const { days, month_total, month_return_rate } = profitMonth(account, {
          year: year.year,
          month: month.month,
        })
        expect([month_total, month_return_rate]).toEqual([month.pnl, month.return_rate])
        expect(total(days)).toEqual(amounts(month))
      }
    }
    const portfolios = listPortfolios(account)
    const ofPortfolios = portfolios.map(({ id }) => profitMonth(account, { year: 2026, month: 12 }, id))
    const { days } = profitMonth(account, { year: 2026, month: 12 })
    for (const day of days) {
      const parts = ofPortfolios.flatMap((one) => one.days.filter(({ date }) => date === day.date))
      const page = dayDetail(account, day.date)
      const rowsOf = ({ profit_top, loss_top }: { profit_top: Amounts[]; loss_top: Amounts[] }) => [
        ...profit_top,
        ...loss_top,
      ]
      const sums = [parts, rowsOf(page.portfolio_breakdown), rowsOf(page.asset_breakdown)].map(total)
      expect([day.date, ...sums]).toEqual([day.date, ...sums.map(() => amounts(day))])
      expect(page).toMatchObject({
        total_pnl: day.pnl,
        display_total_pnl: day.display_pnl,
        total_return_rate: day.return_rate,
      })
      const rates = portfolios.flatMap(({ id }, index) => {
        const own = ofPortfolios[index]!.days.find(({ date }) => date === day.date)
        return own ? [[id, own.return_rate]] : []
      })
      const { profit_top, loss_top } = page.portfolio_breakdown
      expect(new Map([...profit_top, ...loss_top].map((row) => [row.id, row.return_rate]))).toEqual(
        new Map(rates as [string, number][]),
      )
    }
    const newest = rankToday(account)
    const rows = [...newest.asset_breakdown.profit_top, ...newest.asset_breakdown.loss_top]
    expect(total(rows)).toEqual(amounts(days.at(-1)!))
  },
)

test.each(['CNY', 'USD'])('in %s, the trend ends with the total above it', (currency) => {
  setCurrency(currency)
  for (const portfolioId of [undefined, ...listPortfolios(account).map(({ id }) => id)]) {
    const overview = profitOverview(account, portfolioId)
    const latestProfit = (metric: 'holding' | 'cumulative') => {
      const { series, display_series } = profitTrend(account, { range: '1m', metric, portfolioId })
      return [series[0]?.data.at(-1), display_series[0]?.data.at(-1)]
    }
    const { display_total_pnl, display_cumulative_pnl, total_pnl, cumulative_pnl } = overview
    if (!overview.latest_date) continue
    expect(latestProfit('holding')).toEqual([total_pnl ?? 0, display_total_pnl ?? 0])
    expect(latestProfit('cumulative')).toEqual([cumulative_pnl ?? 0, display_cumulative_pnl ?? 0])
  }
})

test.each([
  ['until a large sale', 30_000, { type: 'sell', date: '2026-01-26', quantity: 28_500 }],
  ['since a large purchase', 300, { type: 'buy', date: '2026-12-10', quantity: 30_000 }],
])("a year's return refers to the most money, if that was only invested %s", (_, first, trade) => {
  const own = openTestAccount(() => today)
  const instrument = findInstrument('a-980101-otc')!
  const worth = (quantity: number, date: string) => quantity * priceOn(instrument, date)
  const { id: asset_id } = createHolding(own, {
    portfolio_id: 'p',
    system_asset_id: instrument.id,
    add_mode: 'transaction',
    first_tx_date: '2025-12-31',
    first_tx_price: worth(1, '2025-12-31'),
    first_tx_quantity: first,
  })
  const original_amount = worth(trade.quantity, trade.date)
  recordEntry(own, readEntry(own, { asset_id, ...trade, original_amount }), {})
  const { pnl, return_rate } = profitYears(own).years.at(-1)!
  const most = trade.type === 'buy' ? original_amount : worth(first, '2025-12-31')
  expect(return_rate).toBeCloseTo(Number(pnl) / most, 3)
})

test('a profit that a correction replaces remains in the trend on earlier days', () => {
  const held = account.book.holdings().find(({ system_asset_id }) => system_asset_id === 'a-980101-otc')!
  const course = () => {
    const { categories, series } = profitTrend(account, { range: '1m', metric: 'holding' })
    return series[0]!.data.slice(0, categories.indexOf('2026-12-21'))
  }
  const before = course()
  const correction = { asset_id: held.id, type: 'adjustment', date: today, quantity: 10 }
  recordEntry(account, readEntry(account, correction), {})
  today = '2026-12-24'
  expect(account.book.valuation(held).position).toBeUndefined()
  expect(course()).toEqual(before.slice(-course().length))
})

test('a dividend that is recorded on a Saturday counts as income of the next Monday', () => {
  const { book } = account
  const holding = book
    .holdings()
    .find(
      (one) => one.original_currency === 'CNY' && one.type === 'stock' && book.valuation(one).quantity > 0,
    )!
  const monday = () =>
    profitMonth(account, { year: 2026, month: 12 }).days.find(({ date }) => date === '2026-12-21')!.pnl!
  const before = monday()
  const [bought] = book.entries(holding.id)
  const dividend = { type: 'dividend' as const, sub_type: 'cash', date: '2026-12-19', quantity: null }
  book.saveEntry({
    ...bought!,
    ...dividend,
    id: 'paid',
    amount: 100,
    original_amount: 100,
    fee: 0,
    original_fee: 0,
  })
  expect(sum([monday(), -before])).toBe(100)
})

/** Opens an account whose user added a holding on 2 March, and stated its cost and profit on 10 March. */
function openWithStatedProfit(system_asset_id: string) {
  let day = '2026-03-02'
  const own = openTestAccount(() => day)
  const holding = createHolding(own, { portfolio_id: 'p', system_asset_id, quantity: 1000 })
  const goTo = (date: string) => void (day = date)
  goTo('2026-03-10')
  alignHolding(own, holding, { original_cost_price: 1, cumulative_pnl_original: 5000 })
  return { own, holding, goTo }
}

test.each(['holding', 'cumulative'] as const)(
  'a %s profit that becomes known later causes no jump in the trend',
  (metric) => {
    const { own, goTo } = openWithStatedProfit('a-609101')
    goTo('2026-03-13')
    const { data } = profitTrend(own, { range: '1m', metric }).series[0]!
    const values = data.map(Number)
    const brought = profitMonth(own, { year: 2026, month: 3 }).days.map(({ pnl }) => pnl!)
    expect(values.slice(1).map((value, index) => sum([value, -values[index]!]))).toEqual(brought)
    // The value also exists in another display currency.
    own.put('settings', 'display_main_currency', { key: 'display_main_currency', value: 'USD' })
    const [inDollars] = profitTrend(own, { range: '1m', metric }).display_series
    const rates = inDollars!.data.map((shown, index) => Math.round(values[index]! / Number(shown)))
    expect(new Set(rates)).toEqual(new Set([7]))
  },
)

test.each(['holding', 'cumulative'] as const)(
  'an earlier purchase that explains only a part of the opening quantity adds no days to the trend of the %s profit',
  (metric) => {
    const { own, holding } = openWithStatedProfit('a-609101')
    const trend = () => profitTrend(own, { range: 'all', metric })
    const before = trend()
    const buy = (quantity: number) => {
      const bought = { asset_id: holding.id, type: 'buy', date: '2026-02-03', quantity }
      recordEntry(own, readEntry(own, { ...bought, original_amount: 10 * quantity }), {})
    }
    buy(600)
    expect(trend()).toEqual(before)
    buy(400)
    expect(trend().categories[0]).toBe('2026-02-03')
  },
)

test.each(['holding', 'cumulative'] as const)(
  "a fund's %s profit counts in the trend as soon as the user states it",
  (metric) => {
    const { own, goTo } = openWithStatedProfit('a-980101-otc')
    const course = () => profitTrend(own, { range: 'all', metric }).series[0]!.data
    const stated = course()
    expect(stated.at(-1)).toBeGreaterThan(0)
    goTo('2026-03-11')
    expect(course().slice(0, stated.length)).toEqual(stated)
  },
)

test('a cumulative profit that the user states after selling everything causes no jump in the trend', () => {
  let day = '2026-03-02'
  const own = openTestAccount(() => day)
  const share = createHolding(own, { portfolio_id: 'p', system_asset_id: 'a-609101', quantity: 1000 })
  day = '2026-03-10'
  const sale = { asset_id: share.id, type: 'sell', date: '2026-03-06', quantity: 1000 }
  recordEntry(own, readEntry(own, { ...sale, original_price: 15, original_amount: 15_000 }), {})
  alignHolding(own, share, { cumulative_pnl_original: 5000 })
  const { categories, series } = profitTrend(own, { range: 'all', metric: 'cumulative' })
  expect(series[0]!.data.slice(categories.indexOf('2026-03-06'))).toEqual([5000, 5000, 5000])
})
