import { beforeEach, expect, test } from 'vitest'
import type { AllocationSlice, ContributionDetail, ContributionView } from '../../../src/api/allocation'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { findInstrument } from '../../market/instruments'
import { latestQuote } from '../../market/prices'
import { createHolding } from '../assets/creation'
import { bookCash, ensureCashAccount } from '../cash/cash'
import { homeStats } from '../home/homeStats'
import { addPolicy } from '../insurance/policies'
import { addValuation } from '../valuations/valuations'
import { allocationAnalysis, configurationSummary, equityLookThrough } from './allocation'
import { fundHoldings, indexDetail } from './disclosures'
import { allocationOverview } from './distributions'
import { assetBreakdown, contributionDetail } from './origins'

let account: Account
let today: string
beforeEach(() => {
  today = '2026-12-22'
  account = openTestAccount(() => today)
})

const addListed = (system_asset_id: string, quantity: number) =>
  createHolding(account, { portfolio_id: 'p', system_asset_id, quantity })
const addCustom = (name: string, original_amount: number, more: object = {}) =>
  createHolding(account, { portfolio_id: 'p', is_custom: true, name, original_amount, ...more })
const prices = (id: string) => latestQuote(findInstrument(id)!, today).price
const total = (rows: { value: number | null }[]) => sum(rows.map(({ value }) => value!))
const contribution = (type: string, key: string, view: ContributionView = 'source') =>
  contributionDetail(account, { type, key, view, standard: 'sw' })

/** A stock that is held directly, through two index funds, and through an actively managed fund. */
function holdBankDirectlyAndInFunds() {
  addListed('a-609101', 1000)
  addListed('a-519801', 20_000)
  addListed('a-980101-otc', 30_000)
  addListed('a-980125-otc', 10_000)
}

test('a stock that is held directly and through three funds has the sum of all four', () => {
  holdBankDirectlyAndInFunds()
  const bank = equityLookThrough(account, 'sw').top_stocks!.find(({ code }) => code === '609101')!
  const weightIn = (code: string) =>
    indexDetail(account, code).constituents.find((one) => one.code === '609101')!.weight! / 100
  const large = weightIn('990300.SH')
  const steady = weightIn('990922.CSI')
  const expected = [
    1000 * prices('a-609101'),
    20_000 * prices('a-519801') * large,
    30_000 * prices('a-980101-otc') * large,
    10_000 * prices('a-980125-otc') * steady,
  ]
  expect(bank.source_count).toBe(4)
  expect(Math.abs(bank.value! - sum(expected))).toBeLessThan(0.04)

  const { items, title, title_code, total_amount } = contribution('concentration-stock', '609101')
  expect([title, title_code, total_amount]).toEqual(['澜川银行', '609101', bank.value])
  expect(total(items!)).toBe(bank.value)
  for (const { value, asset_amount, weight_pct } of items!) {
    expect(Math.abs(value! - (asset_amount! * weight_pct!) / 100)).toBeLessThan(0.011)
  }
})

test.each(['CNY', 'USD'])('all parts of each chart in %s equal its total, down to the holdings', (code) => {
  account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: code })
  holdBankDirectlyAndInFunds()
  addListed('a-980201-otc', 8000)
  addListed('a-980201-otc', 2000)
  addListed('us-lksp', 12)
  addListed('us-fvhd', 5)
  addListed('a-980301-otc', 9000)
  addCustom('存单', 20_000, { custom_asset_category: '现金类' })
  addCustom('借款', 5000)
  const cash = { direction: 'in', entry_date: today, entry_type: 'deposit' } as const
  bookCash(account, ensureCashAccount(account, 'USD'), { ...cash, amount: 300 })

  const home = homeStats(account)
  const { asset_overview: all, modules } = allocationAnalysis(account, 'sw')
  expect(all).toMatchObject({
    total_amount: home.totalAssets,
    display_total_amount: home.displayTotalAssets,
  })
  expect(sum([all!.system_amount!, all!.custom_amount!])).toBe(home.totalAssets)
  const { overview, equity } = modules
  const rings: [string, AllocationSlice[], number][] = [
    ['overview-category', overview.categories!, overview.source_split!.category!.total_amount!],
    ['overview-market', overview.markets!, overview.source_split!.market!.total_amount!],
    ['overview-risk', overview.risks!, overview.source_split!.risk!.total_amount!],
  ]
  const look = equityLookThrough(account, 'sw')
  rings.push(['equity-industry', look.industries!, look.summary.penetrated_amount!])
  for (const [type, slices, whole] of rings) {
    expect([type, total(slices)]).toEqual([type, whole])
    for (const { key, value, display_value } of slices) {
      const origin = contribution(type, key)
      const within = contribution(type, key, 'underlying').underlying_items!
      const shown = (rows: NonNullable<ContributionDetail['items']>) =>
        sum(rows.map((row) => row.display_value!))
      expect([type, key, total(origin.items!), total(within)]).toEqual([type, key, value, value])
      expect([type, key, shown(origin.items!)]).toEqual([type, key, display_value])
      if (type === 'equity-industry') continue
      const names = (rows: { name: string }[]) => new Set(rows.map(({ name }) => name))
      expect([type, key, names(within)]).toEqual([type, key, names(origin.items!)])
    }
  }
  // Two holdings of the same fund are one asset.
  const { items } = contribution('overview-market', 'A股')
  const { underlying_items: assets } = contribution('overview-market', 'A股', 'underlying')
  expect([items, assets].map((rows) => rows!.filter(({ code }) => code === '980201').length)).toEqual([2, 1])
  const ways = look.penetration_overview!
  expect(total(ways.items)).toBe(equity.summary!.equity_amount)
  for (const { drill_key, value } of ways.items) {
    expect(total(assetBreakdown(account, 'equity-penetration', drill_key).groups)).toBe(value)
  }
  // Only the loan belongs to no class, no market and no level of risk.
  expect(allocationOverview(account)).toMatchObject({
    summary: { analyzed_amount: sum([home.totalAssets!, -5000]) },
    uncovered: [{ value: 5000 }],
  })
  // The holdings of funds that are listed in New York are unknown.
  const unknown = assetBreakdown(account, 'equity-penetration', 'index').groups[1]!
  expect(unknown.items.map((item) => item.code)).toEqual(['FVHD'])
})

test('all assets in the total have a class, and an overdrawn account reduces the others', () => {
  const savings = { category: 'savings', currency: 'USD', premium_amount: 100, premium_frequency: 'yearly' }
  addPolicy(account, { ...savings, name: '年金', cash_value: 500, counts_in_total: true })
  addValuation(account, { name: '车位', currency: 'CNY', value: 90_000, counts_in_total: true })
  const bookMoney = (currency: string, direction: 'in' | 'out', amount: number) =>
    bookCash(account, ensureCashAccount(account, currency), {
      direction,
      amount,
      entry_date: today,
      entry_type: 'deposit',
    })
  bookMoney('CNY', 'in', 10_000)
  bookMoney('HKD', 'out', 9000)
  const { asset_overview: all, modules } = allocationAnalysis(account, 'sw')
  const classes = modules.overview.categories!
  expect(classes.map(({ name }) => name)).toEqual(['其他', '现金类'])
  expect(total(classes)).toBe(all!.total_amount)
  expect(sum(classes.map(({ ratio }) => ratio!))).toBe(100)
  expect(assetBreakdown(account, 'overview-category', '').groups[0]!.items.map(({ name }) => name)).toEqual([
    '车位',
    '年金',
  ])
})

test("a fund from the user's own file is in every chart, although its attributes are unknown", () => {
  const knownPrices = [{ date: '2026-12-21', price: 2 }]
  const fund = { id: 'own-1', code: '000834', name: '稳健', currency: 'CNY', knownPrices }
  addListed(account.book.saveFund(fund).id, 1000)
  addCustom('借款', 5000)
  const { categories, markets, risks, uncovered } = allocationOverview(account)
  for (const slices of [categories, markets, risks])
    expect(slices).toMatchObject([{ name: '其他', value: 2000 }])
  expect(uncovered).toMatchObject([{ value: 5000 }])
  expect(assetBreakdown(account, 'overview-market', '').groups).toMatchObject([
    { name: '其他', included_tags: [], items: [{ name: '稳健' }] },
  ])
})

test('the share of equity refers to listed assets, and on its own page to all assets', () => {
  addListed('a-609101', 1000)
  addCustom('存单', 1000 * prices('a-609101'), { custom_asset_category: '现金类' })
  expect(allocationAnalysis(account, 'sw').modules.equity.summary!.equity_ratio).toBe(100)
  expect(equityLookThrough(account, 'sw').summary.equity_ratio).toBe(50)
  expect(configurationSummary(account)).toMatchObject({
    equity_ratio: 100,
    top10_ratio: 100,
    industry_hhi: 10_000,
    concentration_level: 'very_high',
    has_penetrated: true,
  })
})

test('returns no look-through without equity', () => {
  addCustom('存单', 1000)
  expect(configurationSummary(account).has_penetrated).toBe(false)
  expect(allocationAnalysis(account, 'sw').modules.equity).toMatchObject({
    summary: undefined,
    concentration: undefined,
    top_stocks: [],
  })
  expect(contribution('concentration-stock', '609101')).toMatchObject({ title: '澜川银行', items: [] })
})

test("shows a fund's ten largest holdings each quarter, and all of them each half-year", () => {
  const reportOn = (day: string) => {
    today = day
    const { fund, holdings } = fundHoldings(account, '980201')
    return [fund!.report_date, fund!.disclosure, holdings.length]
  }
  expect(reportOn('2026-10-20')).toEqual(['2026-06-30', 'full', 45])
  expect(reportOn('2026-10-21')).toEqual(['2026-09-30', 'top10', 10])
  expect(reportOn('2027-01-20')).toEqual(['2026-09-30', 'top10', 10])
  expect(reportOn('2027-03-31')).toEqual(['2026-12-31', 'full', 45])
  expect(fundHoldings(account, '000000')).toMatchObject({ has_data: false, my_amount: 0 })
  expect(indexDetail(account, 'nothing').index).toBeUndefined()
})
