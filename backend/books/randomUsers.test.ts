import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HistoryDay } from '../../src/api/assetHistory'
import type { Asset } from '../../src/api/assets'
import type { CashAccount, CashEntryPage } from '../../src/api/cash'
import { dayInChina, shiftDays, toDate, toDay } from '../../src/api/days'
import type { HomeStats, HomeTrendResponse } from '../../src/api/home'
import type { BalanceSheet, Liability, LiabilityTransaction } from '../../src/api/liabilities'
import { round } from '../../src/api/numbers'
import type { RecurringPlan, RecurringRecordPage } from '../../src/api/plans'
import type { Portfolio, PortfolioDay } from '../../src/api/portfolios'
import type { ProfitMonths, ProfitOverview, ProfitTrend, ProfitYears } from '../../src/api/profit'
import type { HoldingAssetRow, Ranking, TodayProfitRanking } from '../../src/api/profitRanks'
import type { SimpleBatchResult } from '../../src/api/simpleTransactions'
import type { Transaction, TransactionPage } from '../../src/api/trades'
import { tradingDayUpTo } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { priceOn } from '../market/prices'
import * as backend from '../testBackend'

/**
 * Random sequences of actions, the same in each run. After each, all responses must agree with each other, and
 * undoing an action must restore all figures.
 */
let now: number
let chance: () => number

const today = () => dayInChina(now)
function waitSeconds(seconds: number) {
  now += seconds * 1000
  vi.setSystemTime(now)
}

async function call(method: string, path: string, body?: object) {
  const { status, response } = await backend.send(method, path, body)
  // The backend may refuse a request, but mustn't crash.
  expect({ path, body, status: status < 500, response }).toMatchObject({ status: true })
  return { isDone: status === 200, response }
}
async function get<Data>(path: string): Promise<Data> {
  const { isDone, response } = await call('GET', path)
  expect({ path, isDone, response }).toMatchObject({ isDone: true })
  return response as Data
}
/** Undefined if the request was refused. */
async function send<Data = object>(method: string, path: string, body?: object) {
  waitSeconds(10)
  const { isDone, response } = await call(method, path, body)
  return isDone ? (response as Data) : undefined
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  backend.openBackend()
})
afterEach(backend.closeBackend)

function randomly(seed: number) {
  let state = seed
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}
const randomBetween = (from: number, to: number) => from + Math.floor(chance() * (to - from + 1))
const oneOf = <Item>(items: Item[]) => items[Math.floor(chance() * items.length)]

type Amount = number | null | undefined
const sum = (amounts: Amount[]) =>
  round(
    amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0),
    2,
  )

const getAssets = () => get<Asset[]>('/assets/')
const getCash = async () => (await get<{ accounts: CashAccount[] }>('/cash/summary')).accounts
const getTrades = async () => (await get<TransactionPage>('/transactions/account-records?limit=2000')).items

/** An action; returns how to undo it, if possible. */
type Deed = () => Promise<(() => Promise<unknown>) | void>

const listed = ['a-980101-otc', 'a-980501-otc', 'a-au9999', 'a-609101', 'hk-09812', 'us-lksp']
const earlierDay = (id: string, days: number) =>
  toDate(tradingDayUpTo(findInstrument(id)!.market, toDay(shiftDays(today(), -randomBetween(0, days)))))

async function sourceFor({ is_hk_connect, original_currency, id }: Asset) {
  const currency = is_hk_connect ? 'CNY' : original_currency!
  const payer = oneOf(
    (await getAssets()).filter((one) => one.is_custom && one.original_currency === currency),
  )
  const cash = (await getCash()).find((one) => one.currency === currency)
  return oneOf([{}, { cash_account_id: cash?.id }, payer?.id === id ? {} : { linked_asset_id: payer?.id }])
}

const life: Record<string, Deed> = {
  async addHolding() {
    const system_asset_id = oneOf(listed)!
    const date = earlierDay(system_asset_id, 200)
    const price = priceOn(findInstrument(system_asset_id)!, date)
    const firstBuy = { first_tx_date: date, first_tx_price: price, first_tx_quantity: 500, first_tx_fee: 1 }
    const added = await send<Asset>('POST', '/assets/', {
      portfolio_id: oneOf(await get<Portfolio[]>('/portfolios/'))!.id,
      system_asset_id,
      is_hk_connect: chance() < 0.5,
      xirr_enabled: true,
      ...oneOf<object>([
        { add_mode: 'transaction', ...firstBuy },
        { quantity: 800, original_cost_price: price },
      ]),
    })
    return added && (() => send('DELETE', `/assets/${added.id}`))
  },
  async addDeposit() {
    const [portfolio] = await get<Portfolio[]>('/portfolios/')
    const added = await send<Asset>('POST', '/assets/', {
      portfolio_id: portfolio!.id,
      is_custom: true,
      name: '存款',
      original_amount: randomBetween(100, 90_000),
      original_currency: oneOf(['CNY', 'CNY', 'HKD']),
      interest_enabled: true,
      annual_rate: 0.02,
      custom_start_date: shiftDays(today(), -50),
    })
    return added && (() => send('DELETE', `/assets/${added.id}`))
  },
  async trade() {
    const asset = oneOf(await getAssets())!
    const type = oneOf(['buy', 'buy', 'sell', 'dividend'])
    const id = asset.system_asset_id
    // A deposit may already have a transfer of tomorrow.
    const date = id ? earlierDay(id, 90) : shiftDays(today(), randomBetween(-40, 3))
    const price = id ? priceOn(findInstrument(id)!, date) : 1
    const quantity = randomBetween(1, 400)
    const original_amount = sum([type === 'dividend' ? 20.5 : quantity * price + 2])
    const made = await send<Transaction>('POST', '/transactions/', {
      asset_id: asset.id,
      type,
      sub_type: oneOf(['cash', 'reinvest']),
      date,
      quantity,
      original_amount,
      original_price: price,
      original_fee: type === 'dividend' ? 0 : 2,
      ...(asset.is_hk_connect && { amount: sum([original_amount * exchangeRate('HKD', date)]) }),
      ...(await sourceFor(asset)),
    })
    return made && (() => send('DELETE', `/transactions/${made.id}`))
  },
  async backfill() {
    const asset = oneOf((await getAssets()).filter(({ is_custom }) => !is_custom))
    if (!asset) return
    const tx_date = earlierDay(asset.system_asset_id!, 400)
    const items = [
      { direction: 'buy', tx_date, price: 2, quantity: 30, fee: 1 },
      { direction: oneOf(['buy', 'sell']), tx_date, amount: 75 },
    ]
    const batch = { asset_id: asset.id, mode: 'auto', conflict_policy: 'skip_conflicts', items }
    const made = await send<SimpleBatchResult>('POST', '/simple-transactions/batch', batch)
    const ids = made?.items.map(({ id }) => id)
    return ids?.length ? () => send('POST', '/transactions/batch-delete', { ids }) : undefined
  },
  async calibrate() {
    const asset = oneOf((await getAssets()).filter((one) => !one.is_custom && (one.quantity ?? 0) > 0))
    if (!asset) return
    const quantity = asset.quantity! + randomBetween(-1, 1) / 2
    const market_value = sum([quantity * asset.original_price! * oneOf([1, 1.01])!])
    const figures = oneOf<object>([{ quantity, market_value }, { original_cost_price: 1.2 }])
    if (!(await send('POST', `/assets/${asset.id}/align`, figures))) return
    const [made] = await get<Transaction[]>(`/transactions/?asset_id=${asset.id}&type=calibration`)
    return () => send('DELETE', `/transactions/${made!.id}`)
  },
  async moveCash() {
    const currency = oneOf(['CNY', 'HKD', 'USD'])
    const entry = { currency, entry_type: oneOf(['deposit', 'withdraw']), amount: randomBetween(1, 9000) }
    await send('POST', '/cash/entries', entry)
    const { items } = await get<CashEntryPage>(`/cash/accounts/${currency}/entries?categories=manual`)
    return () => send('DELETE', `/cash/entries/${items[0]!.id}`)
  },
  async borrow() {
    await send('POST', '/liabilities/', {
      name: '贷款',
      liability_type: 'other',
      principal: randomBetween(1000, 50_000),
      annual_rate: 0.04,
      start_date: shiftDays(today(), -randomBetween(0, 90)),
      original_currency: oneOf(['CNY', 'USD']),
    })
    const debt = (await get<Liability[]>('/liabilities/')).at(-1)!
    return () => send('DELETE', `/liabilities/${debt.id}`)
  },
  async repay() {
    const debt = oneOf(await get<Liability[]>('/liabilities/'))
    const payer = oneOf((await getAssets()).filter(({ is_custom }) => is_custom))
    if (!debt) return
    const path = `/liabilities/${debt.id}/transactions`
    const payment = { amount: 300, interest_amount: 20, txn_date: today(), linked_asset_id: payer?.id }
    if (!(await send('POST', path, payment))) return
    const [made] = await get<LiabilityTransaction[]>(path)
    return () => send('DELETE', `/liability-transactions/${made!.id}`)
  },
  async moveHolding() {
    const asset = oneOf(await getAssets())!
    const target_portfolio_id = oneOf(await get<Portfolio[]>('/portfolios/'))!.id
    await send('POST', `/assets/${asset.id}/move`, { target_portfolio_id })
    return () => send('POST', `/assets/${asset.id}/move`, { target_portfolio_id: asset.portfolio_id })
  },
  async plan() {
    const asset = oneOf(await getAssets())!
    await send('POST', `/recurring-plans/?asset_id=${asset.id}`, {
      type: asset.is_custom ? 'withdraw' : 'buy',
      amount: 200,
      frequency: 'weekly',
      day_of_week: 3,
      start_date: today(),
      linked_asset_id: (await sourceFor(asset))?.linked_asset_id,
    })
  },
  async correct() {
    const trade = oneOf((await getTrades()).filter(({ type }) => type === 'buy' || type === 'sell'))
    if (trade)
      await send('PUT', `/transactions/${trade.id}`, { date: shiftDays(trade.date, -2), quantity: 40 })
  },
  async deleteTrade() {
    const trade = oneOf(await getTrades())
    if (trade) await send('DELETE', `/transactions/${trade.id}`)
  },
  async deleteHolding() {
    const assets = await getAssets()
    if (assets.length > 5) await send('DELETE', `/assets/${oneOf(assets)!.id}`)
  },
  async changeSettings() {
    await send('PUT', '/cash/settings', {
      include_in_total: chance() < 0.7,
      link_mode: oneOf(['auto', 'manual']),
    })
    await send('POST', '/settings/', { key: 'display_main_currency', value: oneOf(['CNY', 'USD']) })
  },
  async letDaysPass() {
    waitSeconds(24 * 3600 * oneOf([1, 3, 20])!)
  },
}

/** Each pair is the same figure from two responses. */
async function figures(): Promise<Record<string, [Amount, Amount]>> {
  const home = await get<HomeStats>('/assets/home-stats')
  const portfolios = await get<Portfolio[]>('/portfolios/')
  const assets = await getAssets()
  const accounts = await getCash()
  const { include_in_total } = await get<{ include_in_total: boolean }>('/cash/settings')
  const trend = await get<HomeTrendResponse>('/assets/trend?time_range=all')
  const sheet = await get<BalanceSheet>('/analysis/balance-sheet-overview')
  const debts = (await get<Liability[]>('/liabilities/')).filter(({ status }) => status === 'active')
  const overview = await get<ProfitOverview>('/analysis/profit/overview')
  const ranks = await get<Ranking<HoldingAssetRow>>('/analysis/profit/assets')
  const ofToday = await get<TodayProfitRanking>('/analysis/profit/today-rank')
  const profits = await get<ProfitTrend>('/analysis/profit/trend?range=all&metric=cumulative')
  const years = await get<ProfitYears>('/analysis/profit/calendar/yearly')
  const trades = await get<TransactionPage>('/transactions/account-records?limit=1')

  const counted = include_in_total ? accounts : []
  const cash = counted.map((one) => sum([one.balance * exchangeRate(one.currency, today())]))
  const total = home.totalAssets
  const pairs: Record<string, [Amount, Amount]> = {
    'portfolios and cash': [sum([...portfolios.map((one) => one.total_amount), ...cash]), total],
    'shown assets and cash': [
      sum([...assets.map((one) => one.display_amount), ...counted.map((one) => one.display_balance)]),
      home.displayTotalAssets,
    ],
    ring: [sum(home.distribution!.map(({ value }) => value)), total],
    currencies: [sum(home.currencySummaries!.map(({ amount }) => amount)), total],
    trend: [trend.series?.[0]?.data.at(-1), total],
    'net worth': [sum([total, ...debts.map((debt) => -debt.cny_amount)]), sheet.net_worth],
    'net worth at home': [home.net_worth ?? total, sheet.net_worth],
    'net worth in the trend': [trend.net_worth_series?.data.at(-1) ?? total, sheet.net_worth],
    'holding profit': [sum(assets.map((one) => one.position_pnl_cny)), overview.total_pnl],
    'holding profit at home': [home.positionPnl, overview.total_pnl],
    'ranked profit': [
      sum([...ranks.profit_top, ...ranks.loss_top].map(({ pnl }) => pnl)),
      overview.total_pnl,
    ],
    'cumulative profit': [sum(assets.map((one) => one.cumulative_pnl)), overview.cumulative_pnl],
    'profit of the day': [home.holdingPnl, ofToday.total_pnl],
  }
  // Figures of an earlier day use that day's exchange rates.
  const isToday = (date: string | undefined) => date === today()
  if (isToday(profits.latest_date))
    pairs['profit trend'] = [profits.series[0]!.data.at(-1), overview.cumulative_pnl]

  let rows = 0
  const days: Amount[] = []
  for (const asset of assets) {
    const entries = await get<Transaction[]>(`/transactions/?asset_id=${asset.id}&limit=2000`)
    rows += entries.length
    const { series } = await get<{ series: HistoryDay[] }>(`/assets/${asset.id}/history-pnl`)
    days.push(...series.map((day) => Number(day.daily_pnl)))
    const last = series.at(-1)
    // Neither a later transaction nor a price typed by the user is part of the market data of a day.
    const isNow =
      last &&
      last.price === asset.original_price &&
      !entries.some(({ date }) => date.slice(0, 10) > last.date)
    if (isNow)
      pairs[`last day of ${asset.name}`] = [
        Number(last.cumulative_pnl_original),
        asset.cumulative_pnl_original,
      ]
    if (isNow && isToday(last.date))
      pairs[`today of ${asset.name}`] = [Number(last.cumulative_pnl), asset.cumulative_pnl]
  }
  pairs.transactions = [rows, trades.total]
  pairs['profit of all days'] = [sum(days), years.total]
  for (const { year, pnl } of years.years) {
    const { months } = await get<ProfitMonths>(`/analysis/profit/calendar/monthly?year=${year}`)
    pairs[`months of ${year}`] = [sum(months.map((month) => month.pnl)), pnl]
  }
  for (const { id, name, total_amount } of portfolios) {
    const [newest] = await get<PortfolioDay[]>(`/portfolios/${id}/history`)
    if (isToday(newest?.date)) pairs[`history of ${name}`] = [newest?.totalAmount, total_amount]
  }
  for (const { currency, balance } of accounts) {
    const { summary } = await get<CashEntryPage>(`/cash/accounts/${currency}/entries`)
    pairs[`entries in ${currency}`] = [sum([summary!.in_total, -summary!.out_total]), balance]
  }
  for (const { id, executed_count } of await get<RecurringPlan[]>('/recurring-plans/')) {
    const records = await get<RecurringRecordPage>(`/recurring-plans/records?plan_id=${id}&status=executed`)
    pairs[`executions of ${id}`] = [records.total, executed_count]
  }
  return pairs
}

const differences = (pairs: Record<string, [Amount, Amount]>) =>
  Object.entries(pairs).filter(([, [one, other]]) => Math.abs((one ?? 0) - (other ?? 0)) > 0.005)

test.each([1, 2, 3])(
  'in random history %i all figures agree, and undoing an action restores them',
  async (seed) => {
    chance = randomly(seed * 1000)
    now = Date.parse(`${oneOf(['2026-02-10', '2026-09-24', '2026-12-22'])}T10:00:00+08:00`)
    waitSeconds(0)
    await backend.signIn()
    for (const name of ['养老', '海外']) await send('POST', '/portfolios/', { name })
    for (const currency of ['CNY', 'HKD', 'USD']) await get(`/cash/accounts?ensure=true&currency=${currency}`)
    for (const begin of [life.addDeposit!, life.addHolding!, life.addHolding!, life.addHolding!])
      await begin()

    const done: string[] = []
    for (let step = 0; step < 50; step++) {
      const name = oneOf([...Object.keys(life), ...Array.from({ length: 8 }, () => 'trade'), 'calibrate'])!
      const before = step % 3 === 0 ? await figures() : undefined
      const undo = await life[name]!()
      done.push(name)
      if (!before) continue
      expect({ done, differing: differences(before) }).toEqual({ done, differing: [] })
      if (!undo) continue
      await undo()
      expect({ done, figures: await figures() }).toEqual({ done, figures: before })
    }
  },
  60_000,
)
