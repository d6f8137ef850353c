import { afterEach, beforeEach, expect, test } from 'vitest'
import type { UserStats } from '../../src/api/account'
import type { Asset } from '../../src/api/assets'
import type { CashAccount } from '../../src/api/cash'
import { shiftDays } from '../../src/api/days'
import type { HomeStats, HomeTrendResponse } from '../../src/api/home'
import { round } from '../../src/api/numbers'
import type { Portfolio } from '../../src/api/portfolios'
import type { DailyProfitDetail } from '../../src/api/profitRanks'
import type { PendingTransaction } from '../../src/api/trades'
import { ask, closeBackend, openBackend, setDay, signIn } from '../testBackend'

/**
 * Two months of one account: weekends, a long holiday, ends of months, three currencies, an overdrawn cash account,
 * pending orders, closed and reopened positions, dividends and a deletion. All figures must agree on each day.
 */
const start = '2026-02-02'
let today: string
const get = <Data>(path: string) => ask<Data>('GET', path)
const post = <Data>(path: string, body: object) => ask<Data>('POST', path, body)

const sum = (amounts: (number | null | undefined)[]) =>
  Math.round(amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0) * 100) / 100

function startDay(day: string) {
  today = day
  setDay(day)
}

beforeEach(async () => {
  startDay(start)
  openBackend()
  await signIn()
})
afterEach(closeBackend)

const holdings = new Map<string, Asset>()

async function add(
  name: string,
  portfolio_id: string,
  system_asset_id: string,
  price: number,
  units: number,
) {
  const first = {
    first_tx_date: '2026-01-26',
    first_tx_price: price,
    first_tx_quantity: units,
    first_tx_fee: 1,
  }
  const body = { portfolio_id, system_asset_id, add_mode: 'transaction', ...first }
  holdings.set(name, await post<Asset>('/assets/', body))
}

/** Records a transaction of today at the holding's current price. */
async function trade(name: string, type: string, units: number, more: object = {}) {
  const asset = await get<Asset>(`/assets/${holdings.get(name)!.id}`)
  const price = asset.original_price!
  const own = sum([units * price])
  await post('/transactions/', {
    asset_id: asset.id,
    portfolio_id: asset.portfolio_id,
    type,
    date: today,
    quantity: units,
    original_amount: own,
    original_price: price,
    original_fee: 0,
    fee: 0,
    original_currency: asset.original_currency,
    ...more,
  })
}

/** The total's daily profit and its rate must equal those on the page of that day. */
async function expectSameAsProfitPage({
  systemEffectiveDate: date,
  displayHoldingPnl,
  dailyPnlRate,
}: HomeStats) {
  const day = await get<DailyProfitDetail>(`/analysis/profit/daily-detail?date=${date}`)
  const rate = typeof dailyPnlRate === 'number' ? round(dailyPnlRate / 100, 4) : null
  expect([today, displayHoldingPnl, rate]).toEqual([today, day.display_total_pnl, day.total_return_rate])
}

async function expectConsistentFigures(before: Map<string, Asset>): Promise<Map<string, Asset>> {
  const home = await get<HomeStats>('/assets/home-stats')
  const portfolios = await get<Portfolio[]>('/portfolios/')
  const { accounts } = await get<{ accounts: CashAccount[] }>('/cash/summary')
  const trend = await get<HomeTrendResponse>('/assets/trend?time_range=1m')
  const assets = await get<Asset[]>('/assets/')
  const total = home.totalAssets!

  const cash = sum(accounts.map((account) => account.display_balance))
  expect([today, sum([...portfolios.map((each) => each.total_amount), cash])]).toEqual([today, total])
  expect([trend.categories?.at(-1), trend.series?.[0]?.data.at(-1)]).toEqual([today, total])
  expect([today, sum(home.currencySummaries!.map(({ amount }) => amount))]).toEqual([today, total])
  const slices = home.distribution!
  for (const { percent } of slices) expect(percent).toBeLessThanOrEqual(1)
  expect(Math.abs(slices.reduce((all, { percent }) => all + percent, 0) - 1)).toBeLessThan(0.001)

  for (const asset of assets) {
    const { holding_pnl_original: profit, holding_pnl_rate: rate } = asset
    // The profit and its rate have the same sign.
    if (profit && rate)
      expect([asset.name, today, Math.sign(rate)]).toEqual([asset.name, today, Math.sign(profit)])
    const yesterday = before.get(asset.id)
    const isUntouched = yesterday?.quantity === asset.quantity && yesterday?.price_date === asset.price_date
    // Without a new price, the value doesn't change.
    if (isUntouched && !asset.is_custom) {
      expect([asset.name, today, asset.original_amount]).toEqual([
        asset.name,
        today,
        yesterday!.original_amount,
      ])
    }
  }
  const { assetCount } = await get<UserStats>('/auth/me/stats')
  expect([today, assetCount]).toEqual([
    today,
    home.currencySummaries!.reduce((all, { asset_count }) => all + asset_count, 0),
  ])
  // In another display currency, all figures are converted.
  await post('/settings/', { key: 'display_main_currency', value: 'USD' })
  const shown = await get<HomeStats>('/assets/home-stats')
  const { accounts: purses } = await get<{ accounts: CashAccount[] }>('/cash/summary')
  const converted = await get<Asset[]>('/assets/')
  const inDollars = [
    ...converted.map((each) => each.display_amount),
    ...purses.map((each) => each.display_balance),
  ]
  expect([today, sum(inDollars)]).toEqual([today, shown.displayTotalAssets])
  await expectSameAsProfitPage(shown)
  await post('/settings/', { key: 'display_main_currency', value: 'CNY' })
  await expectSameAsProfitPage(home)
  return new Map(assets.map((asset) => [asset.id, asset]))
}

test('on each day of two months total, portfolios, cash, shares and trend agree', async () => {
  const old = await post<Portfolio>('/portfolios/', { name: '养老' })
  const abroad = await post<Portfolio>('/portfolios/', { name: '海外' })
  const [yuan] = await get<CashAccount[]>('/cash/accounts?ensure=true&currency=CNY')
  const dollars = (await get<CashAccount[]>('/cash/accounts?ensure=true&currency=USD')).at(-1)!
  await add('fund', old.id, 'a-980101-otc', 1.4, 20_000)
  await add('share', abroad.id, 'us-lksp', 200, 30)
  await add('hong kong', abroad.id, 'hk-09812', 48, 500)
  const deposit = { portfolio_id: old.id, is_custom: true, name: '活期', original_amount: 30_000 }
  holdings.set('deposit', await post<Asset>('/assets/', deposit))

  const events: Record<string, () => Promise<unknown>> = {
    '2026-02-04': () => trade('fund', 'sell', 5000, { cash_account_id: yuan!.id }),
    // More than the balance, so that the account is overdrawn.
    '2026-02-06': () => trade('share', 'buy', 2, { cash_account_id: dollars.id }),
    // An order on a Saturday before a long holiday.
    '2026-02-14': () =>
      post('/pending-transactions/', {
        asset_id: holdings.get('fund')!.id,
        portfolio_id: old.id,
        direction: 'buy',
        nav_date: today,
        amount: '1000',
        fee: '1.5',
        linked_asset_id: holdings.get('deposit')!.id,
      }),
    '2026-02-27': () => trade('hong kong', 'sell', 500),
    '2026-03-04': () => trade('share', 'sell', 6, { cash_account_id: dollars.id }),
    '2026-03-05': () =>
      trade('fund', 'dividend', 0, { sub_type: 'cash', original_amount: 120, cash_account_id: yuan!.id }),
    '2026-03-10': () => trade('hong kong', 'buy', 300),
    '2026-03-17': () => trade('fund', 'buy', 1000, { linked_asset_id: holdings.get('deposit')!.id }),
    '2026-03-20': () => ask('DELETE', `/assets/${holdings.get('deposit')!.id}`),
    '2026-03-24': () => trade('fund', 'buy', 500),
  }

  let before = new Map<string, Asset>()
  for (let day = start; day < '2026-04-03'; day = shiftDays(day, 1)) {
    startDay(day)
    await events[day]?.()
    before = await expectConsistentFigures(before)
  }
  expect(await get<PendingTransaction[]>('/pending-transactions/')).toEqual([])
}, 60_000)
