import { expect, test } from 'vitest'
import { dayInChina } from '../../src/api/days'
import { round, sum } from '../../src/api/numbers'
import { openAccounts } from '../accounts/openAccounts'
import { openTestAccount } from '../accounts/testAccount'
import { findInstrument } from '../market/instruments'
import { priceOn } from '../market/prices'
import { fillSampleHousehold } from '../sample/sample'
import { openStore } from '../storage/store'
import { assetRecord, recordSources } from './assets/assetRecord'
import { createHolding } from './assets/creation'
import { goalDetail } from './goals/goalRecord'
import { addGoal, changeGoal, linkMembers, requireGoal } from './goals/goals'
import { homeStats } from './home/homeStats'
import { listPortfolios, portfolioRecord } from './portfolios/portfolioRecord'
import { dayDetail } from './profit/dayDetail'
import { profitMonth } from './profit/periods'
import { rankToday, updateStatus } from './profit/ranksToday'
import { readEntry } from './trades/readEntry'
import { recordEntry } from './trades/recording'

test.each([
  ['2026-12-22T09:00', 'of the day before, as funds have none of today', '2026-12-21', 'settled'],
  ['2026-12-22T15:29', 'still so', '2026-12-21', 'settled'],
  ['2026-12-22T15:30', 'of the shares that closed', '2026-12-22', 'live'],
  ['2026-12-26T20:00', 'of Friday, on a Saturday', '2026-12-25', 'settled'],
])("at %s all daily totals equal the calendar's, %s", (moment, _, day, mode) => {
  const now = new Date(`${moment}:00+08:00`)
  const store = openStore(':memory:')
  const account = openAccounts(store, { now: () => now, today: () => dayInChina(now) })('someone')
  fillSampleHousehold(account)
  const { book } = account
  const portfolios = listPortfolios(account)
  const sold = book.holdings().find((one) => one.type === 'stock' && book.valuation(one).quantity > 100)!
  const sale = { asset_id: sold.id, type: 'sell', date: dayInChina(now), quantity: 100, original_amount: 900 }
  recordEntry(account, readEntry(account, sale), {})

  for (const currency of ['CNY', 'USD', 'HKD']) {
    account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: currency })
    const links = portfolios.map(({ id }) => ({ target_type: 'portfolio', target_id: id }))
    const saved = { name: currency, target_amount: 1e9, target_currency: currency }
    const goal = addGoal(account, saved)
    changeGoal(account, goal.id, { ...saved, show_returns: true })
    linkMembers(account, goal.id, { links })
    const calendar = (portfolioId?: string) => {
      const { days } = profitMonth(account, { year: 2026, month: 12 }, portfolioId)
      const found = days.find(({ date }) => date === day)
      return [found?.display_pnl ?? null, found?.return_rate ?? null]
    }
    const told = (pnl: unknown, percent: unknown) => [
      pnl,
      percent === null ? null : round(Number(percent) / 100, 4),
    ]

    const home = homeStats(account)
    const ranking = rankToday(account)
    const page = dayDetail(account, day)
    const { returns, groups } = goalDetail(account, requireGoal(account, goal.id))
    expect([home.systemEffectiveDate, home.pnlMode, ranking.date]).toEqual([day, mode, day])
    expect({
      home: told(home.displayHoldingPnl, home.dailyPnlRate),
      ranking: [ranking.display_total_pnl, ranking.total_return_rate],
      page: [page.display_total_pnl, page.total_return_rate],
      goal: told(returns!.daily_pnl, returns!.daily_rate),
    }).toEqual({ home: calendar(), ranking: calendar(), page: calendar(), goal: calendar() })
    const members = groups.flatMap(({ assets }) => assets).filter((one) => !one.is_custom)
    expect(sum(members.map((one) => one.returns.daily_pnl ?? 0))).toBe(home.displayHoldingPnl)

    for (const portfolio of portfolios) {
      const inMain = { ...portfolio, settings: { ...portfolio.settings, display_currency: currency } }
      const card = portfolioRecord(account, inMain, new Map())
      expect(told(card.display_holding_pnl, card.holding_pnl_rate)).toEqual(calendar(portfolio.id))
    }
    const waiting = ranking.asset_breakdown.pending!.map(({ id }) => id)
    expect(waiting.toSorted()).toEqual(
      updateStatus(account)
        .pending_assets.map((one) => one.asset_id)
        .toSorted(),
    )
  }
  store.close()
})

test("a day's rate refers to the previous evening's value plus later purchases", () => {
  const today = '2026-12-22'
  const account = openTestAccount(today)
  const id = 'a-609101'
  const [before, price] = ['2026-12-21', today].map((date) => priceOn(findInstrument(id)!, date))
  const first = { first_tx_date: '2026-12-01', first_tx_price: 9, first_tx_quantity: 1000 }
  const held = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: id,
    add_mode: 'transaction',
    ...first,
  })
  const trade = (type: string, quantity: number) => {
    const money = { original_price: price, original_amount: round(quantity * price!, 2) }
    recordEntry(account, readEntry(account, { asset_id: held.id, type, date: today, quantity, ...money }), {})
  }
  trade('buy', 500)
  trade('sell', 1490)
  const rate = round((1000 * (price! - before!) * 100) / (1000 * before! + 500 * price!), 2)
  expect(Math.abs(rate)).toBeGreaterThan(0.1)
  const [portfolio] = listPortfolios(account)
  expect([
    homeStats(account).dailyPnlRate,
    portfolioRecord(account, portfolio!, new Map()).holding_pnl_rate,
    assetRecord(held, account.book.valuation(held), recordSources(account)).holding_pnl_rate,
  ]).toEqual([rate, rate, rate])
})
