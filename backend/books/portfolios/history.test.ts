import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ProfitHistory } from '../../../src/api/assetHistory'
import type { Asset } from '../../../src/api/assets'
import type { HomeTrendResponse } from '../../../src/api/home'
import { sum } from '../../../src/api/numbers'
import type { Portfolio, PortfolioDay, PortfolioDayHolding } from '../../../src/api/portfolios'
import type { DailyProfitDetail } from '../../../src/api/profitRanks'
import type { TagType } from '../../../src/api/tags'
import { ask, closeBackend, openBackend, setDay, signIn } from '../../testBackend'

/** Functions for whole portfolios: history, order, and changes to many holdings. */
let portfolio: string

beforeEach(async () => {
  setDay('2026-03-02')
  openBackend()
  await signIn()
  portfolio = (await ask<Portfolio>('POST', '/portfolios/', { name: '测试' })).id
})
afterEach(closeBackend)

const addFund = (portfolio_id = portfolio) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, system_asset_id: 'a-980101-otc', quantity: 1000 })
const addDollars = () =>
  ask<Asset>('POST', '/assets/', {
    portfolio_id: portfolio,
    is_custom: true,
    name: '美元存款',
    original_currency: 'USD',
    original_amount: 1000,
  })

test.each([
  ['CNY', 100_000, 99_996, { goal_progress: 99.99, goal_remaining: 4 }],
  // Amounts in the goal's own currency aren't converted back and forth.
  ['JPY', 3333.31, 3333.31, { goal_progress: 100, goal_remaining: 0 }],
])(
  'a portfolio reaches its goal with the last cent: %s %d',
  async (currency, goal_amount, original_amount, expected) => {
    await ask('PUT', `/portfolios/${portfolio}`, { goal_amount, goal_currency: currency })
    const deposit = { portfolio_id: portfolio, is_custom: true, name: '存款', original_currency: currency }
    await ask('POST', '/assets/', { ...deposit, original_amount })
    expect(await ask('GET', `/portfolios/${portfolio}`)).toMatchObject(expected)
  },
)

test('the history shows today like the portfolio does, and each day is the sum of its holdings', async () => {
  const newest = async () => {
    const [day] = await ask<PortfolioDay[]>('GET', `/portfolios/${portfolio}/history`)
    const { total_amount } = await ask<Portfolio>('GET', `/portfolios/${portfolio}`)
    return { shown: total_amount, kept: day?.totalAmount }
  }
  await addFund()
  const onlyFund = await newest()
  expect(onlyFund.kept).toBe(onlyFund.shown)
  await addDollars()
  const both = await newest()
  expect(both.kept).toBe(both.shown)
  setDay('2026-03-12')
  await ask('POST', '/assets/', { portfolio_id: portfolio, system_asset_id: 'a-609101', quantity: 100 })
  await ask('POST', '/settings/', { key: 'display_main_currency', value: 'USD' })
  const history = await ask<PortfolioDay[]>('GET', `/portfolios/${portfolio}/history`)
  const now = await ask<Portfolio>('GET', `/portfolios/${portfolio}`)
  expect(history[0]).toMatchObject({ assetCount: 3, totalAmount: now.total_amount, display_currency: 'USD' })
  expect(history.map(({ date }) => date)).toEqual(
    history
      .map(({ date }) => date)
      .toSorted()
      .reverse(),
  )

  const past = history[3]!
  const path = `/portfolios/${portfolio}/history/details?date=${past.date}`
  const holdings = await ask<PortfolioDayHolding[]>('GET', path)
  const total = holdings.reduce((sum, { amount }) => sum + amount, 0)
  expect(total).toBeCloseTo(past.totalAmount, 2)
  // Amounts in dollars don't change with the exchange rate.
  const dollars = holdings.find(({ isCustom }) => isCustom)
  expect(dollars).toMatchObject({ assetName: '美元存款', quantity: null, display_amount: 1000 })
})

test('the value of a past day is the sum of the values in the profit details of that day', async () => {
  const shares = { 'us-fvhd': 31, 'us-lksp': 7, 'hk-09861': 1234 }
  for (const [system_asset_id, quantity] of Object.entries(shares))
    await ask('POST', '/assets/', { portfolio_id: portfolio, system_asset_id, quantity })
  setDay('2026-03-20')
  const history = await ask<PortfolioDay[]>('GET', `/portfolios/${portfolio}/history`)
  for (const { date, totalAmount } of history.filter((day) => day.date > '2026-03-03').slice(1)) {
    const day = await ask<DailyProfitDetail>('GET', `/analysis/profit/daily-detail?date=${date}`)
    const { profit_top, loss_top } = day.asset_breakdown
    expect(sum([...profit_top, ...loss_top].map(({ amount }) => amount))).toBe(totalAmount)
  }
})

test('a transaction of today changes no earlier day', async () => {
  const fund = await addFund()
  const rows = async () => {
    const history = await ask<PortfolioDay[]>('GET', `/portfolios/${portfolio}/history`)
    const day = history.find(({ date }) => date === '2026-03-11')
    const path = `/portfolios/${portfolio}/history/details?date=${day!.date}`
    const { series } = await ask<ProfitHistory>('GET', `/assets/${fund.id}/history-pnl`)
    return [day, await ask('GET', path), series.at(-1)]
  }
  setDay('2026-03-12')
  const before = await rows()
  const sale = { asset_id: fund.id, type: 'sell', date: '2026-03-12', quantity: 990, original_amount: 1500 }
  await ask('POST', '/transactions/', sale)
  expect(await rows()).toEqual(before)
})

test.each([
  ['Hong Kong', '2026-06-26', '2026-07-03', '2026-07-01'],
  ['the mainland', '2026-09-29', '2026-10-10', '2026-10-05'],
])(
  'the history and the trend of the home tab show the same value while %s has a holiday',
  async (_, ...dates) => {
    const [added, today, holiday] = dates
    setDay(added)
    await addFund()
    await ask('POST', '/assets/', { portfolio_id: portfolio, system_asset_id: 'hk-09812', quantity: 1000 })
    // A money market fund earns interest on holidays, too.
    const money = { portfolio_id: portfolio, system_asset_id: 'a-980501-otc', quantity: 500_000 }
    await ask('POST', '/assets/', money)
    setDay(today)
    const history = await ask<PortfolioDay[]>('GET', `/portfolios/${portfolio}/history`)
    const { categories, series } = await ask<HomeTrendResponse>('GET', '/assets/trend?time_range=1m')
    const days = history.map(({ date, totalAmount }) => [date, totalAmount])
    expect(days.map(([date]) => date)).toContain(holiday)
    expect(days).toEqual(days.map(([date]) => [date, series![0]!.data[categories!.indexOf(String(date))]]))
  },
)

test('a fund that is bought at a weekend counts from the day on which it was paid', async () => {
  const deposit = await ask<Asset>('POST', '/assets/', {
    portfolio_id: portfolio,
    is_custom: true,
    name: '活期',
    original_amount: 5000,
  })
  const fund = await addFund()
  setDay('2026-03-07')
  const buy = { asset_id: fund.id, type: 'buy', date: '2026-03-07', linked_asset_id: deposit.id }
  await ask('POST', '/transactions/', {
    ...buy,
    quantity: 3000,
    original_amount: 3000 * fund.original_price!,
  })
  setDay('2026-03-10')
  const history = await ask<PortfolioDay[]>('GET', `/portfolios/${portfolio}/history`)
  const [monday, saturday, friday] = history.slice(0, 3)
  expect([monday!.date, saturday!.date, friday!.date]).toEqual(['2026-03-09', '2026-03-07', '2026-03-06'])
  for (const day of [monday!, saturday!]) {
    expect(day.totalAmount / friday!.totalAmount).toBeCloseTo(1, 1)
    expect(day.assetCount).toBe(2)
  }
})

test('adds tags and dividend preferences to many holdings at once, and keeps their other ones', async () => {
  const one = await addFund()
  const other = await addFund()
  const deposit = await addDollars()
  const tags: { tag_type_id: string; tag_value_id: string }[] = []
  for (const name of ['风险', '用途']) {
    const { id } = await ask<TagType>('POST', '/tags/types', { name, scope: ['asset'], color: '#0052D9' })
    await ask('POST', `/tags/types/${id}/batch-values`, { values: [{ value: '甲' }, { value: '乙' }] })
    const type = (await ask<TagType[]>('GET', '/tags/types')).find((each) => each.id === id)!
    tags.push(...type.values.map((value) => ({ tag_type_id: id, tag_value_id: value.id })))
  }
  const tagHoldings = (ids: string[], tag_data: typeof tags, expected?: number) =>
    ask(
      'PUT',
      '/tags/relations/batch',
      { target_type: 'asset', mode: 'merge', updates: ids.map((target_id) => ({ target_id, tag_data })) },
      expected,
    )
  const [riskA, riskB, useA] = tags as [(typeof tags)[0], (typeof tags)[0], (typeof tags)[0]]
  await tagHoldings([one.id, deposit.id], [riskA, useA])
  await tagHoldings([one.id, other.id], [riskB])
  // If one of the holdings doesn't exist, none is changed.
  await tagHoldings([other.id, 'gone'], [useA], 404)
  const valuesOf = (asset: Asset) => ask<string[]>('GET', `/assets/${asset.id}/tags`)
  expect((await valuesOf(one)).toSorted()).toEqual([riskB.tag_value_id, useA.tag_value_id].toSorted())
  expect(await valuesOf(other)).toEqual([riskB.tag_value_id])
  expect(await valuesOf(deposit)).toEqual([riskA.tag_value_id, useA.tag_value_id])

  await ask('PUT', `/assets/${one.id}/dividend-preference`, { dividend_mode: 'reinvest' })
  const setPreference = (more: object) =>
    ask('POST', '/assets/dividend-preference/batch', { scope: 'account', dividend_mode: 'cash', ...more })
  const modes = async () =>
    (await ask<Asset[]>('GET', '/assets/')).map((asset) => [asset.dividend_mode, asset.dividend_auto_record])
  await setPreference({ mode: 'only_unset', dividend_auto_record: true })
  expect(await modes()).toEqual([
    ['reinvest', true],
    ['cash', true],
    [null, false],
  ])
  await setPreference({ mode: 'overwrite', scope: 'portfolio', portfolio_id: portfolio })
  expect((await modes()).map(([mode]) => mode)).toEqual(['cash', 'cash', null])
})

test("lists holdings in the user's order of portfolios and holdings", async () => {
  const second = (await ask<Portfolio>('POST', '/portfolios/', { name: '第二' })).id
  const a = await addFund()
  const b = await addFund()
  const c = await addFund(second)
  await ask('POST', '/portfolios/reorder', {
    order_list: [
      { id: second, order: 0 },
      { id: portfolio, order: 1 },
    ],
  })
  await ask('POST', '/assets/reorder', { portfolio_id: portfolio, orders: [{ id: b.id, order: 0 }] })
  expect((await ask<Asset[]>('GET', '/assets/')).map(({ id }) => id)).toEqual([c.id, b.id, a.id])
})
