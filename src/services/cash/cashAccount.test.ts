import { expect, test } from 'vitest'
import type { CashAccount } from '@/api/cash'
import {
  basisText,
  changeBy,
  interestForm,
  rateBucket,
  rateText,
  shownAccount,
  toCashEntry,
  toCashInterest,
} from './cashAccount'

const account = (currency: string, enabled = true): CashAccount => ({
  id: currency,
  currency,
  enabled,
  balance: 0,
})

test('only shows active accounts, the chosen one first', () => {
  const accounts = [account('CNY', false), account('USD'), account('HKD')]
  expect(['', 'CNY', 'HKD'].map((chosen) => shownAccount(accounts, chosen)?.currency)).toEqual([
    ...['USD', 'USD', 'HKD'],
  ])
  expect(shownAccount([account('CNY', false)], 'CNY')).toBeUndefined()
})

test.each([
  ['deposit', '100', { amount: 100 }, 100],
  ['withdraw', '12.345', { amount: 12.35 }, -12.35],
  ['adjust', '0', { target_balance: 0 }, -50.1],
  ['adjust', '50.10', { target_balance: 50.1 }, 0],
  ['adjust', '-1', undefined, 0],
  ['deposit', '0', undefined, 0],
  ['deposit', '0.001', undefined, 0],
  ['deposit', '1,000', undefined, 0],
  ['withdraw', '五百', undefined, 0],
] as const)('%s of "%s" on a balance of 50.1', (type, amount, money, change) => {
  const entry = toCashEntry({ type, amount, remark: ' 房租 ' }, 'CNY')
  expect(entry).toEqual(money && { currency: 'CNY', entry_type: type, remark: '房租', ...money })
  if (entry) expect(changeBy(entry, 50.1)).toBe(change)
})

test.each([
  ['0.07', 0.0007, '0.07', '<2%'],
  ['1.125', 0.01125, '1.13', '<2%'],
  ['2', 0.02, '2.00', '2-4%'],
  ['4.35', 0.0435, '4.35', '>=4%'],
])('sends a rate of %s %% as a fraction and shows it unchanged', (rate, annual_rate, text, bucket) => {
  const settings = toCashInterest({ enabled: true, rate, basis: 365 })!
  expect(settings).toEqual({ interest_enabled: true, annual_rate, interest_days_basis: 365 })
  expect([rateText(annual_rate), rateBucket(settings)]).toEqual([text, bucket])
  const form = interestForm({ ...account('CNY'), ...settings })
  expect(toCashInterest(form)).toEqual(settings)
})

test('interest needs a rate, unless it is switched off', () => {
  const form = (rate: string, enabled = true) => toCashInterest({ enabled, rate, basis: 360 })
  expect(['', '0', 'abc', '-1', '0.00001'].map((rate) => form(rate))).toEqual(Array(5).fill(undefined))
  expect(form('abc', false)).toMatchObject({ interest_enabled: false, annual_rate: null })
  expect([basisText(undefined), basisText(365), basisText(366)]).toEqual([
    ...['360天', '365天', '平年365 / 闰年366'],
  ])
})
