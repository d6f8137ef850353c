import { expect, test } from 'vitest'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { createHolding } from '../assets/creation'
import { homeStats } from '../home/homeStats'
import { dailyQuotes } from './dailyQuotes'

const hold = (account: Account, ids: string[]) => {
  for (const system_asset_id of ids)
    createHolding(account, { portfolio_id: 'p', system_asset_id, quantity: 1000 })
}
const shares = ['a-609118', 'a-519801', 'a-119801', 'a-au9999']
const funds = ['a-980101-otc', 'a-980201-otc', 'a-980501-otc']

test.each([
  ['on a trading day, whose net values are yet to come', '2026-12-23', shares],
  ['at a weekend, when all prices of the last day are out', '2026-12-26', [...shares, ...funds]],
])('the profit equals that of the home tab %s', (_, day, ids) => {
  let today = '2026-12-15'
  const account = openTestAccount(() => today)
  hold(account, ids)
  today = day
  const { holdings = [], summary } = dailyQuotes(account, false)
  expect(holdings.every(({ kind }) => kind === 'published')).toBe(true)
  expect(summary?.total_gain).toBeCloseTo(homeStats(account).holdingPnl!, 2)
  expect(summary?.total_gain).not.toBe(0)
  expect(summary?.covered_amount).toBe(summary?.total_amount)
})

test("a foreign stock's profit follows its price, and only counts in the total of its own trading day", () => {
  let today = '2026-12-15'
  const account = openTestAccount(() => today)
  hold(account, ['hk-09801', 'us-lksp', 'a-609118'])
  today = '2026-12-23'
  const { holdings = [], summary } = dailyQuotes(account, true)
  for (const { gain, amount, change_pct } of holdings)
    expect(gain! / (amount - gain!)).toBeCloseTo(change_pct! / 100, 5)
  const [hongKong, newYork, shanghai] = holdings
  expect(newYork).toMatchObject({ data_date: '2026-12-22', gain_display: null })
  expect(summary!.total_gain).toBeCloseTo(hongKong!.gain! + shanghai!.gain!, 2)
})

test.each(['CNY', 'USD'])("a weekend's exchange rates don't change Friday's profit in %s", (currency) => {
  let today = '2026-12-15'
  const account = openTestAccount(() => today)
  account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: currency })
  hold(account, ['hk-09801', 'a-609118'])
  const profits = ['2026-12-19', '2026-12-20'].map((day) => {
    today = day
    const { ref_date, summary, holdings = [] } = dailyQuotes(account, false)
    return { ref_date, total: summary!.total_gain, gains: holdings.map(({ gain }) => gain) }
  })
  expect(profits[0]!.ref_date).toBe('2026-12-18')
  expect(profits[1]).toEqual(profits[0])
})

test("a fund's change follows its index, and only operators see the estimated amount", () => {
  const account = openTestAccount('2026-12-23')
  hold(account, [...funds, 'hk-09801', 'us-lksp'])
  hold(account, ['a-980101-otc'])
  const everybody = dailyQuotes(account, false)
  const operators = dailyQuotes(account, true)
  const index = { index_code: '990300.SH', data_date: '2026-12-23', portfolio_names: ['家'] }
  expect(everybody.holdings?.[0]).toMatchObject({
    ...index,
    kind: 'none',
    change_pct: null,
    gain: null,
    price: null,
  })
  expect(everybody.has_estimate).toBe(false)
  const [fund, mixed] = operators.holdings ?? []
  expect(fund).toMatchObject({
    ...index,
    is_estimate: true,
    confidence: { grade: 'high' },
    change_pct: fund!.index_change_pct,
  })
  expect(fund!.gain).toBeCloseTo((fund!.amount * fund!.change_pct!) / 100, 1)
  expect(mixed).toMatchObject({ kind: 'none', data_date: '2026-12-22' })
  expect(operators.summary!.covered_amount).toBeLessThan(operators.summary!.total_amount!)
  expect(operators.market_sessions).toEqual([
    { market: 'a', label: 'A股', text: '盘中', time: '10:00' },
    { market: 'hk', label: '港股', text: '盘中', time: '10:00' },
    { market: 'us', label: '美股', text: '已收盘', time: '' },
  ])
})
