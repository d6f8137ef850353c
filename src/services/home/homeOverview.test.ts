import { expect, test } from 'vitest'
import type { HomeStats } from '@/api/home'
import { conversionNote, describeCash, describeOverview, wholeMoney } from './homeOverview'

const stats: HomeStats = {
  totalAssets: 582_300,
  displayCurrency: 'CNY',
  holdingPnl: 1280.5,
  holdingPnlOriginal: 1280.5,
  dailyPnlRate: 0.22,
  systemEffectiveDate: '2026-08-28',
  updatedCount: 6,
  totalCount: 8,
  pendingNoBaselineCount: 2,
}
const debts: HomeStats = { ...stats, net_worth: 432_300, debt_ratio: 25.7 }
const inDollars: HomeStats = {
  ...debts,
  displayCurrency: 'USD',
  displayTotalAssets: 81_000,
  displayNetWorth: 60_000,
  displayHoldingPnl: -12.3,
  holdingPnl: 88,
  holdingPnlOriginal: 88,
}

test.each([
  ['in CNY', stats, 'total', '总资产 (元)', '¥582,300.00', undefined],
  ['with debts', debts, 'total', '总资产 (元)', '¥582,300.00', '净资产 ¥432,300.00 · 资产负债率 25.7%'],
  ['led by net worth', debts, 'net', '净资产 (元)', '¥432,300.00', '总资产 ¥582,300.00 · 资产负债率 25.7%'],
  [
    'with debts alone',
    { ...stats, totalAssets: 0, net_worth: -2000, debt_ratio: null },
    'total',
    '总资产 (元)',
    '¥0.00',
    '净资产 ¥-2,000.00',
  ],
  ['net worth without debts', stats, 'net', '总资产 (元)', '¥582,300.00', undefined],
  ['in dollars', inDollars, 'total', '总资产', '$81,000.00', '净资产 $60,000.00 · 资产负债率 25.7%'],
  [
    'in dollars that are missing',
    { ...inDollars, displayTotalAssets: null },
    'total',
    '总资产 (元)',
    '¥582,300.00',
    '净资产 $60,000.00 · 资产负债率 25.7%',
  ],
] as const)('returns the main figure %s', (_, figures, mode, label, total, worthLine) => {
  expect(describeOverview(figures, mode)).toMatchObject({ label, total })
  expect(describeOverview(figures, mode).worthLine?.join(' · ')).toBe(worthLine)
})

test("shows the day's profit, its rate and how many prices are known", () => {
  expect(describeOverview(stats, 'total').day).toEqual({
    label: '每日收益（08-28）',
    profit: '+¥1,280.50',
    tone: 'up',
    percent: '+0.22%',
    progress: '已更新 6/8',
    incomplete: false,
    hint: true,
  })
  expect(describeOverview(inDollars, 'total').day).toMatchObject({
    profit: '-$12.30',
    tone: 'down',
  })
  const loss = describeOverview({ ...stats, holdingPnl: -58.2, holdingPnlOriginal: 3 }, 'total').day
  expect(loss).toMatchObject({ profit: '-¥58.20', tone: 'down' })
  expect(describeOverview({ totalAssets: 1 }, 'total').day).toMatchObject({ label: '每日收益', profit: '--' })
})

test('shows assets in one foreign currency in it, too, and in several in a row each', () => {
  const dollars = { currency: 'USD', symbol: '$', amount: 7060, original_amount: 1000, asset_count: 2 }
  const yuan = { currency: 'CNY', symbol: '¥', amount: 2940, original_amount: 2940, asset_count: 1 }
  const alone = describeOverview({ totalAssets: 7060, currencySummaries: [dollars] }, 'total')
  expect(alone.own).toEqual({ text: '≈ $1,000.00', amount: 1000, currency: 'USD' })
  expect(alone.currencies).toEqual([])

  const mixed = describeOverview({ totalAssets: 10_000, currencySummaries: [yuan, dollars] }, 'total')
  expect(mixed.own).toBeUndefined()
  expect(mixed.currencies[1]).toEqual({
    currency: 'USD',
    amount: '$1,000.00',
    percent: '70.6%',
    count: '2项资产',
  })

  const overdrawn = { ...yuan, amount: -60, original_amount: -60, asset_count: 0 }
  const { currencies } = describeOverview(
    { totalAssets: 7000, currencySummaries: [dollars, overdrawn] },
    'total',
  )
  expect(currencies.map(({ percent }) => percent)).toEqual(['100.0%', '0.0%'])
})

test('explains a converted amount without revealing masked ones', () => {
  const dollars = { currency: 'USD', symbol: '$', amount: 14_120, original_amount: 2000, asset_count: 2 }
  const note = (own?: number, cny?: number, mask = (text: string) => text) =>
    conversionNote({ currencySummaries: own ? [dollars] : [] }, 'USD', own, cny, mask)
  expect(note(1000, 7060)).toBe('USD: $1,000.00\n人民币: ≈ ¥7,060.00\n汇率: 1 USD = 7.0600 CNY')
  expect(note(1000, 7060, () => '****')).toBe('USD: ****\n人民币: ≈ ****\n汇率: 1 USD = 7.0600 CNY')
  // The market's exchange rate, not the ratio of the two profits.
  expect(note(-2, 3)).toBe('USD: $-2.00\n人民币: ≈ ¥3.00\n汇率: 1 USD = 7.0600 CNY')
  expect(note()).toBe('USD: -\n人民币: ≈ -\n汇率: 1 USD = - CNY')
})

test('shows no deposit interest until it is calculated', () => {
  const interest = (more: HomeStats) =>
    describeOverview({ hasDepositInterest: true, depositInterest: 3, ...more }, 'total').interest
  expect(interest({})).toMatchObject({ label: '存款利息（--）', amount: '待计算', tone: 'neutral' })
  const own = { depositInterestCurrency: 'USD', depositInterestOriginal: 0.42 }
  expect(interest({ depositInterestCalculated: true, ...own })).toMatchObject({
    amount: '+¥3.00',
    tone: 'up',
    ownAmount: '$0.42',
  })
})

test('counts the active cash accounts, and hides the row if there was never one', () => {
  const account = { id: 'a', currency: 'CNY', enabled: true, balance: 0 }
  expect(describeCash({ display_currency: 'CNY', accounts: [account] })).toBeUndefined()
  const accounts = [
    { ...account, month_in: 5, balance: -900, display_balance: -125 },
    { ...account, balance: 100 },
    { ...account, balance: 7777, enabled: false },
  ]
  expect(describeCash({ display_currency: 'USD', accounts })).toEqual({
    amount: '$25.00',
    negative: true,
    accounts: 2,
  })
})

test('shows whole amounts in lists, in CNY if there is none in the display currency', () => {
  expect(wholeMoney(inDollars, 1234.5, 9000)).toMatch(/^\$1,23[45]$/)
  expect(wholeMoney(inDollars, null, 9000)).toBe('¥9,000')
})
