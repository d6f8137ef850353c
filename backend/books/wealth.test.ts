import { afterEach, beforeEach, expect, test } from 'vitest'
import { sum } from '../../src/api/numbers'
import type { Account } from '../accounts/account'
import { openAccounts } from '../accounts/openAccounts'
import { exchangeRate } from '../market/currencies'
import type { Holding } from '../schema/assets'
import type { StoredPortfolio } from '../schema/portfolios'
import { openStore, type Store } from '../storage/store'
import { alignHolding } from './assets/alignment'
import { assetRecord, recordSources } from './assets/assetRecord'
import { createHolding } from './assets/creation'
import { bookCash, cashAccounts, ensureCashAccount } from './cash/cash'
import { chartData } from './charts/chartData'
import type { ChartContent } from './charts/charts'
import { defaultDisplay } from './display'
import { homeStats } from './home/homeStats'
import { homeTrend } from './home/homeTrend'
import { isIncomplete, portfolioRecord, portfolioReturn } from './portfolios/portfolioRecord'
import { profitOverview } from './profit/overview'
import { systemTypes } from './tags/tagTypes'
import { removeEntry } from './trades/editing'
import { readEntry } from './trades/readEntry'
import { recordEntry } from './trades/recording'

let store: Store
let account: Account
let today: string

beforeEach(() => {
  store = openStore(':memory:')
  today = '2026-03-02'
  const clock = { now: () => new Date(`${today}T04:00:00Z`), today: () => today }
  account = openAccounts(store, clock)('someone')
})
afterEach(() => store.close())

function openPortfolio(name: string, settings = {}): StoredPortfolio {
  const look = { description: '', color: '#0052D9', avatar_icon: null, avatar_text: null, tags: [] }
  const goal = { goal_amount: null, goal_currency: 'CNY', xirr_enabled: false }
  const create_time = account.clock.now().toISOString()
  const kept = { ...look, ...goal, settings: { ...defaultDisplay, ...settings }, id: account.newId() }
  const portfolio = { ...kept, name, create_time }
  account.put('portfolios', portfolio.id, portfolio)
  return portfolio
}

const bought = (date: string, price: number, quantity: number) => ({
  add_mode: 'transaction',
  first_tx_date: date,
  first_tx_price: price,
  first_tx_quantity: quantity,
})
const add = ({ id }: StoredPortfolio, system_asset_id: string, more: object) =>
  createHolding(account, { portfolio_id: id, system_asset_id, ...more })

/** Records a transaction of today at today's price. */
function trade(holding: Holding, type: string, quantity: number, more: object = {}) {
  const { quote } = account.book.valuation(holding)
  const money = { original_amount: sum([quantity * quote!.price]), original_price: quote!.price }
  const body = { asset_id: holding.id, date: today, type, quantity, ...money, ...more }
  return recordEntry(account, readEntry(account, body), more)
}

function bookMoney(currency: string, amount: number) {
  const direction = amount > 0 ? 'in' : 'out'
  const cash = ensureCashAccount(account, currency)
  bookCash(account, cash, { direction, amount: Math.abs(amount), entry_date: today, entry_type: 'deposit' })
}

const classes = systemTypes.find(({ id }) => id === 'asset_category')!
const trendChart: ChartContent = {
  chart_type: 'area',
  scenario: 'trend',
  target_type: 'asset',
  tag_type_id: classes.id,
  selected_tag_value_ids: classes.values.map(({ id }) => id),
  scope: { mode: 'all' },
  advanced_config: null,
}

/** Expects the same total from home, portfolios, cash, rankings and charts, and returns it. */
function expectOneTotal(): number {
  const home = homeStats(account)
  const total = home.totalAssets!
  const portfolios = account.list('portfolios').map((one) => portfolioRecord(account, one, new Map()))
  const cash = cashAccounts(account).map(({ balance, currency }) =>
    sum([balance * exchangeRate(currency, today)]),
  )
  const shares = home.distribution!.map(({ percent }) => percent)
  const lines = chartData(account, trendChart, { range: '7d', year: 2026 }).series!
  expect({
    today,
    holdingsAndCash: sum([...portfolios.map((one) => one.total_amount!), ...cash]),
    rows: sum(home.currencySummaries!.map(({ amount }) => amount)),
    ring: sum(home.distribution!.map(({ value }) => value)),
    trend: homeTrend(account, '7d').series![0]!.data.at(-1),
    chart: sum(lines.map(({ data }) => data.at(-1)!)),
    shares: sum(shares),
  }).toEqual({
    today,
    holdingsAndCash: total,
    rows: total,
    ring: total,
    trend: total,
    chart: total,
    shares: 1,
  })
  expect(Math.max(...shares)).toBeLessThanOrEqual(1)
  const ranked = home.allRankAssets!.map(({ percentage }) => Number(percentage))
  expect(sum(ranked)).toBeLessThanOrEqual(100.02)
  return total
}

test('all totals agree over several days, with foreign currencies, an overdrawn account and a closed position', () => {
  const portfolio = openPortfolio('全部')
  const fund = add(portfolio, 'a-980101-otc', bought('2026-01-26', 1.5, 10_000))
  const share = add(portfolio, 'us-lksp', bought('2026-01-26', 200, 10))
  const cash = { CNY: ensureCashAccount(account, 'CNY').id, USD: ensureCashAccount(account, 'USD').id }
  const before = expectOneTotal()
  trade(fund, 'sell', 4000, { cash_account_id: cash.CNY })
  // The proceeds of the sale are in the account, so the total is unchanged.
  expect(expectOneTotal()).toBeCloseTo(before, 1)

  today = '2026-03-03'
  const yesterday = expectOneTotal()
  trade(share, 'buy', 5, { cash_account_id: cash.USD })
  expect(expectOneTotal()).toBeCloseTo(yesterday, 0)
  expect(cashAccounts(account)[1]!.balance).toBeLessThan(0)
  bookMoney('CNY', -5000)
  expectOneTotal()

  today = '2026-03-05'
  trade(fund, 'sell', 6000)
  trade(share, 'sell', 15)
  bookMoney('CNY', 20_000)
  expect(expectOneTotal()).toBeGreaterThan(0)

  today = '2026-03-06'
  for (const { currency, balance } of cashAccounts(account)) bookMoney(currency, -balance)
  expect(homeStats(account)).toMatchObject({ totalAssets: 0, distribution: [{ value: 0 }, { value: 0 }] })
})

test.each([
  ['a cash account', () => ({ cash_account_id: ensureCashAccount(account, 'CNY').id })],
  [
    'a new fund',
    (portfolio: StoredPortfolio) => {
      add(portfolio, 'a-980112-otc', bought('2026-03-04', 1.5, 10_500))
      return {}
    },
  ],
  [
    'a money-market fund that contains other money, too',
    (portfolio: StoredPortfolio) => ({
      linked_asset_id: add(portfolio, 'a-980501-otc', { quantity: 16_200 }).id,
    }),
  ],
])('a sale that is recorded later, with its proceeds in %s, leaves no gap in the trend', (_, invest) => {
  const portfolio = openPortfolio('全部')
  const fund = add(portfolio, 'a-980101-otc', bought('2026-01-26', 1.5, 10_000))
  today = '2026-03-10'
  trade(fund, 'sell', 9000, { date: '2026-03-04', ...invest(portfolio) })
  const { data } = homeTrend(account, '7d').series![0]!
  const values = data.map(Number)
  expect(Math.min(...values) / Math.max(...values)).toBeGreaterThan(0.9)
})

test('trades before the opening quantity of a holding only change the trend if no sale is missing', () => {
  const portfolio = openPortfolio('全部')
  add(portfolio, 'a-980101-otc', { quantity: 10_000 })
  today = '2026-03-10'
  const later = add(portfolio, 'a-980112-otc', { quantity: 1000 })
  const values = () => homeTrend(account, '7d').series![0]!.data.map(Number)
  const before = values()
  const { id } = trade(later, 'buy', 30_000, { date: '2026-03-04' })
  expect(values()).toEqual(before)
  removeEntry(account, id)
  trade(later, 'buy', 1000, { date: '2026-03-04' })
  const explained = values()
  expect(explained.at(-2)).toBeGreaterThan(before.at(-2)!)
  // A quantity that is corrected later doesn't change the earlier days.
  alignHolding(account, later, { quantity: 1200 })
  expect(values().slice(0, -1)).toEqual(explained.slice(0, -1))
})

test("a hidden account stays in the total; cash with a later date or excluded cash doesn't", () => {
  openPortfolio('全部')
  bookMoney('CNY', 100)
  bookMoney('HKD', 50)
  const hongKong = ensureCashAccount(account, 'HKD')
  bookCash(account, hongKong, { direction: 'in', amount: 7, entry_date: '2026-03-09', entry_type: 'deposit' })
  expect(cashAccounts(account)[1]).toMatchObject({ balance: 50, month_in: 50 })
  expect(homeStats(account).totalAssets).toBe(sum([100 + 50 * exchangeRate('HKD', today)]))
  const shown = expectOneTotal()
  account.book.cash.saveAccount({ ...hongKong, enabled: false })
  expect(expectOneTotal()).toBe(shown)
  expect(homeStats(account).currencySummaries).toMatchObject([{ currency: 'CNY' }, { currency: 'HKD' }])
  account.put('cash_settings', 'settings', { include_in_total: false })
  expect(homeStats(account)).toMatchObject({ totalAssets: 0, currencySummaries: [] })
  expect(homeStats(account).distribution).toHaveLength(2)
})

test('an overdrawn balance is negative on each day of the trend', () => {
  const { id: portfolio_id } = openPortfolio('存款')
  const deposit = createHolding(account, {
    portfolio_id,
    is_custom: true,
    name: '活期',
    original_amount: 100,
  })
  const record = (type: string, original_amount: number) =>
    recordEntry(account, readEntry(account, { asset_id: deposit.id, date: today, type, original_amount }), {})
  const paidIn = record('buy', 500)
  record('sell', 550)
  removeEntry(account, paidIn.id)
  bookMoney('CNY', -30)
  today = '2026-03-04'
  expect(homeTrend(account, '7d').series![0]!.data).toEqual([-480, -480, -480])
  expect(homeStats(account).totalAssets).toBe(-480)
  const [portfolio] = account.list('portfolios')
  add(portfolio!, 'a-980101-otc', { quantity: 1000 })
  const { asset_type_summaries: kinds } = portfolioRecord(account, portfolio!, new Map())
  expect(kinds).toMatchObject([
    { type: 'system', percent: 100 },
    { type: 'custom', amount: -450, percent: 0 },
  ])
})

test.each(['CNY', 'USD'])("a portfolio's asset types add up to its total in %s", (display_currency) => {
  const portfolio = openPortfolio('养老', { display_currency })
  add(portfolio, 'a-980101-otc', { quantity: 1000 })
  createHolding(account, { portfolio_id: portfolio.id, is_custom: true, name: '活期', original_amount: 5000 })
  const { asset_type_summaries: kinds, ...shown } = portfolioRecord(account, portfolio, new Map())
  expect(kinds!.map(({ original_currency }) => original_currency)).toEqual([
    display_currency,
    display_currency,
  ])
  expect(sum(kinds!.map(({ original_amount }) => original_amount!))).toBe(shown.display_total_amount)
})

test("a portfolio's total in the user's currency is the sum of its holdings in that currency", () => {
  account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: 'JPY' })
  const portfolio = openPortfolio('日元', { display_currency: 'CNY' })
  const yen = { is_custom: true, name: '日元', original_currency: 'JPY', original_amount: 99_999 }
  createHolding(account, { portfolio_id: portfolio.id, ...yen })
  expect(portfolioRecord(account, portfolio, new Map())).toMatchObject({
    secondary_currency: 'JPY',
    secondary_total_amount: 99_999,
  })
})

test('a refused change leaves no cash entry', () => {
  bookMoney('CNY', 100)
  const failingTransaction = () =>
    account.transaction(() => {
      bookMoney('CNY', 900)
      throw new Error('refused')
    })
  expect(failingTransaction).toThrow('refused')
  expect(cashAccounts(account)[0]!.balance).toBe(100)
})

test('an amount and its rate have the same sign in every currency, on each day', () => {
  const mixed = openPortfolio('海外')
  const dollars = openPortfolio('美元', { display_currency: 'USD' })
  const connected = add(mixed, 'hk-09801', { ...bought('2026-01-26', 300, 100), is_hk_connect: true })
  add(dollars, 'us-lksp', bought('2026-01-26', 200, 10))
  expect(connected.is_hk_connect).toBe(true)
  const signs = new Set<string>()
  for (let day = 2; day < 31; day++) {
    today = `2026-03-${String(day).padStart(2, '0')}`
    const card = assetRecord(connected, account.book.valuation(connected), recordSources(account))
    const portfolio = portfolioRecord(account, dollars, new Map())
    const home = homeStats(account)
    const pairs: [string, number | null | undefined, number | null | undefined][] = [
      ['card, day', card.holding_pnl, card.holding_pnl_rate],
      ['card, position', card.position_pnl, card.position_pnl_rate],
      ['portfolio, position', portfolio.display_position_pnl, portfolio.position_pnl_rate],
      ['home, day', home.displayHoldingPnl, home.dailyPnlRate],
      ['home, position', home.displayPositionPnl, home.positionPnlRate],
    ]
    for (const [what, profit, rate] of pairs) {
      if (rate) expect([what, today, Math.sign(rate)]).toEqual([what, today, Math.sign(profit!)])
    }
    // Days on which the exchange rate turned a gain into a loss, or a loss into a gain.
    if (card.holding_pnl! * card.holding_pnl_original! < 0) signs.add('turned')
  }
  expect(signs).toContain('turned')
})

test('home and the analysis tab say the same about how many holdings have a profit', () => {
  const portfolio = openPortfolio('养老')
  // 21 of 22 are 95.45 %: 95, but 96 if rounded twice.
  for (let count = 0; count < 22; count++) {
    const profits = count > 0 && { original_cost_price: 1, cumulative_pnl_original: 0 }
    add(portfolio, 'a-980101-otc', { quantity: 100, ...profits })
  }
  const { positionCoveragePercent, cumulativeCoveragePercent } = homeStats(account)
  const shown = [
    positionCoveragePercent,
    cumulativeCoveragePercent,
    profitOverview(account).cost_coverage! * 100,
  ]
  expect(shown.map((percent) => Math.round(Number(percent)))).toEqual([95, 95, 95])
})

test('shows the profit from exchange rates only for foreign holdings, and unless switched off', () => {
  const portfolio = openPortfolio('全部')
  const fxProfits = () => {
    const { fxPnl, positionFxPnl } = homeStats(account)
    const cards = account.book
      .holdings()
      .map((holding) => assetRecord(holding, account.book.valuation(holding), recordSources(account)))
    const { total_fx_pnl, fx_pnl_by_currency } = profitOverview(account)
    const known = [fxPnl, positionFxPnl, total_fx_pnl, ...cards.map((card) => card.position_fx_pnl)]
    return known.filter((part) => typeof part === 'number').length + (fx_pnl_by_currency?.length ?? 0)
  }
  add(portfolio, 'a-980101-otc', bought('2026-01-26', 1.5, 10_000))
  expect(fxProfits()).toBe(0)
  add(portfolio, 'us-lksp', bought('2026-01-26', 200, 10))
  expect(fxProfits()).toBe(5)
  account.put('settings', 'display_fx_pnl', { key: 'display_fx_pnl', value: false })
  expect(fxProfits()).toBe(0)
})

test.each(['CNY', 'EUR'])(
  "in %s, a holding's daily profit is the same on its card and at home, also at a weekend",
  (currency) => {
    account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: currency })
    const share = add(openPortfolio('海外'), 'us-lksp', bought('2026-01-26', 200, 1000))
    for (today of ['2026-03-06', '2026-03-07', '2026-03-08']) {
      const card = assetRecord(share, account.book.valuation(share), recordSources(account))
      const home = homeStats(account)
      expect(card.holding_pnl).toBe(home.holdingPnl)
      expect([today, card.display_holding_pnl, card.fx_pnl ?? null]).toEqual([
        today,
        home.displayHoldingPnl,
        home.fxPnl,
      ])
    }
  },
)

test.each([
  ['a share in HKD', 'USD', 'hk-09812', 45, {}],
  // Its trades are paid in CNY, so its profit includes the change of HKD to CNY.
  ['a Hong Kong Connect share', 'HKD', 'hk-09812', 45, { is_hk_connect: true }],
  ['a fund in CNY', 'JPY', 'a-980101-otc', 1.2, {}],
])('the profit of %s is the same on its card and in totals in %s', (_name, currency, id, price, more) => {
  account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: currency })
  const portfolio = openPortfolio('全部', { display_currency: 'GLOBAL' })
  const purchase = bought('2024-03-04', price, 10_000)
  const holding = add(portfolio, id, { ...purchase, xirr_enabled: true, ...more })
  const card = assetRecord(holding, account.book.valuation(holding), recordSources(account))
  const home = homeStats(account)
  const own = card.position_currency!
  const daily = own === 'CNY' ? card.holding_pnl : card.holding_pnl_original
  const rateOn = (date: string) => exchangeRate(own, date) / exchangeRate(currency, date)
  expect(home.displayPositionPnl! / rateOn(today)).toBeCloseTo(card.position_pnl!, 1)
  expect(home.displayHoldingPnl! / rateOn(home.effectiveDate!)).toBeCloseTo(daily!, 1)
  expect([home.positionPnlRate, home.dailyPnlRate]).toEqual([card.position_pnl_rate, card.holding_pnl_rate])
  expect(portfolioReturn(account, portfolio)).toBe(card.xirr)
})

test('a portfolio has an annual return only if the history of all included holdings is complete', () => {
  const portfolio = openPortfolio('养老')
  const xirr_enabled = true
  add(portfolio, 'a-980101-otc', { ...bought('2024-01-02', 1.2, 100), xirr_enabled })
  const known = portfolioReturn(account, portfolio)
  expect(known).toEqual(expect.any(Number))
  // A money-market fund has no annual return that the user could switch off.
  add(portfolio, 'a-980501-otc', { quantity: 5000, xirr_enabled })
  expect(portfolioReturn(account, portfolio)).toBe(known)
  const reserve = openPortfolio('备用金')
  const saved = add(reserve, 'a-980501-otc', { ...bought('2024-01-02', 1, 100), xirr_enabled })
  expect(portfolioReturn(account, reserve)).toBe(account.book.valuation(saved).annualReturn!())
  const added = add(portfolio, 'a-980413-otc', { quantity: 100_000, xirr_enabled })
  expect(portfolioReturn(account, portfolio)).toBeNull()
  expect(account.book.holdings().filter((one) => isIncomplete(account.book, one))).toEqual([added])
  account.book.saveHolding({ ...added, xirr_enabled: false })
  expect(portfolioReturn(account, portfolio)).toBeNull()
  // The user has switched the figure on for a part of the portfolio.
  expect(portfolioReturn(account, { ...portfolio, xirr_enabled })).toBe(known)
})

test('a portfolio that was sold within a year never gets an annual return', () => {
  const portfolio = openPortfolio('海外')
  const share = add(portfolio, 'us-lksp', { ...bought('2026-01-26', 200, 10), xirr_enabled: true })
  trade(share, 'sell', 10)
  today = '2027-03-02'
  expect(portfolioReturn(account, portfolio)).toBeNull()
})

test('exchange rates after the last sale of a position change nothing about its profit', () => {
  const share = add(openPortfolio('海外'), 'us-lksp', bought('2026-01-26', 200, 1000))
  trade(share, 'sell', 1000)
  const card = () => assetRecord(share, account.book.valuation(share), recordSources(account))
  const fxProfits = () => [card().cumulative_fx_pnl, homeStats(account).cumulativeFxPnl]
  const known = fxProfits()
  expect(known).toEqual([expect.any(Number), known[0]])
  today = '2026-12-01'
  expect(fxProfits()).toEqual(known)
  // A reinvested dividend opens a new position, whose profit is in today's dollars.
  trade(share, 'dividend', 5, { sub_type: 'reinvest', date: '2026-03-03' })
  expect(card()).toMatchObject({ quantity: 5, position_fx_pnl: 0 })
})
