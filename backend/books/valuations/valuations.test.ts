import { beforeEach, expect, test } from 'vitest'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { exchangeRate } from '../../market/currencies'
import { homeStats } from '../home/homeStats'
import { balanceSheet } from '../liabilities/netWorth'
import {
  addValuation,
  addValue,
  changeValuation,
  removeValuation,
  removeValue,
  valuationList,
  valuationSummary,
} from './valuations'

const today = '2026-12-23'
let account: Account
beforeEach(() => (account = openTestAccount(() => today)))

const flat = { name: '鸿大城', currency: 'CNY', value: 5_000_000, counts_in_total: false }
const total = () => homeStats(account).totalAssets ?? 0

test('the latest value applies, with one per day, and deleting it restores the previous one', () => {
  const { id } = addValuation(account, { ...flat, valued_on: '2026-01-05' })
  addValue(account, id, { value: 4_800_000 })
  const corrected = addValue(account, id, { value: 4_900_000, remark: '中介报价' })
  expect(corrected).toMatchObject({ current_value: 4_900_000, valued_on: today, change_pct: -2 })
  expect(corrected.records.map(({ value, change }) => [value, change])).toEqual([
    [4_900_000, -100_000],
    [5_000_000, null],
  ])
  // The form starts without a remark, so saving it unchanged must keep the one of the day.
  const repeated = addValue(account, id, { value: 4_900_000 })
  expect(repeated.records[0]).toMatchObject({ value: 4_900_000, remark: '中介报价' })
  // A value of an earlier date is inserted into the history.
  expect(addValue(account, id, { value: 4_950_000, valued_on: '2026-06-01' })).toMatchObject({
    current_value: 4_900_000,
    change: -50_000,
  })
  const back = removeValue(account, repeated.records[0]!.id)
  expect(back).toMatchObject({ current_value: 4_950_000, valued_on: '2026-06-01' })
  expect(() => addValue(account, id, { value: 1, valued_on: '2026-12-24' })).toThrow('不能晚于今天')
  expect(() => addValue(account, id, { value: -1 })).toThrow('请填写有效估值')
})

test('total assets include only the chosen things, in their own currency', () => {
  const before = total()
  const { id } = addValuation(account, { ...flat, currency: 'USD', value: 1000 })
  expect(total()).toBe(before)
  changeValuation(account, id, { ...flat, counts_in_total: true })
  expect(total()).toBeCloseTo(before + 1000 * exchangeRate('USD', today), 2)
  expect(valuationSummary(account)).toMatchObject({ asset_count: 1, counted_count: 1 })
  expect(balanceSheet(account).display_uncounted).toBe(0)
  removeValuation(account, id)
  expect([total(), valuationList(account)]).toEqual([before, []])
})
