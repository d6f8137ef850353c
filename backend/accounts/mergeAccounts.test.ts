import { afterEach, expect, test } from 'vitest'
import type { UserProfile } from '../../src/api/account'
import type { Asset } from '../../src/api/assets'
import type { DashboardStats } from '../../src/api/operator'
import type { TagType } from '../../src/api/tags'
import { createHolding } from '../books/assets/creation'
import { bookCash, cashSettings, ensureCashAccount } from '../books/cash/cash'
import { interestTotals } from '../books/cash/cashInterest'
import { parseEAccount } from '../books/imports/eAccount'
import { sendNotification } from '../books/messages/messages'
import { usualFunding } from '../books/trades/usualFunding'
import type { Context } from '../context'
import { openStore } from '../storage/store'
import { ask, bindPhone, closeBackend, openBackend, sendCode, setDay, signIn } from '../testBackend'
import type { Account } from './account'
import { mergeAccounts } from './mergeAccounts'
import { openTestAccount } from './testAccount'
import { operatorPhone } from './users'

afterEach(closeBackend)

const own = '13900000001'

test('merges equal records of both accounts, and keeps the feedback and one active user', async () => {
  setDay('2026-12-21')
  openBackend({ sampleAccount: true })
  const other = '13900000002'
  const begin = async (phone: string) => {
    await signIn(phone)
    const { id: portfolio_id } = await ask<{ id: string }>('POST', '/portfolios/', { name: '基金' })
    const holding = { portfolio_id, system_asset_id: 'a-980101-otc', current_value: 100, quantity: 100 }
    const { id } = await ask<{ id: string }>('POST', '/assets/', holding)
    await ask('POST', '/index-cost/', { index_code: '990300.SH', asset_ids: [id] })
    const type = await ask<TagType>('POST', '/tags/types', { name: '用途', scope: ['asset'] })
    await ask('POST', `/tags/types/${type.id}/batch-values`, {
      values: [{ value: '核心' }, { value: phone }],
    })
    const [tag] = await tagsNamed('用途')
    await ask('PUT', `/assets/${id}/tags`, { tagData: [{ tagTypeId: type.id, tagValueId: tag!.id }] })
  }
  const tagsNamed = async (name: string) => {
    const types = await ask<TagType[]>('GET', '/tags/types')
    return types.filter((type) => type.name === name).flatMap(({ values }) => values)
  }
  await begin(other)
  await ask('POST', '/feedback/', { type: 'bug', content: '净值少了一天' })
  // An account that has portfolios only takes over the goal.
  await ask('POST', '/settings/', { key: 'asset_goal_amount', value: 5000 })
  await ask('POST', '/settings/', { key: 'display_main_currency', value: 'USD' })
  setDay('2026-12-22')
  await begin(own)
  await sendCode(other)
  await bindPhone(other, { merge_strategy: 'merge' })

  expect(await ask('GET', '/index-cost/')).toHaveLength(1)
  const tags = await tagsNamed('用途')
  expect(tags.map(({ value }) => value)).toEqual(['核心', own, other])
  const holdings = await ask<Asset[]>('GET', '/assets/')
  expect(holdings.map(({ tags_detail }) => tags_detail?.map(({ id }) => id))).toEqual([
    [tags[0]!.id],
    [tags[0]!.id],
  ])
  expect(await ask('GET', '/assets/home-stats')).toMatchObject({ displayAssetGoal: 5000 })
  const { id } = await ask<UserProfile>('GET', '/auth/me')
  await signIn(operatorPhone)
  expect(await ask('GET', '/feedback/admin/list')).toMatchObject({
    data: {
      items: expect.arrayContaining([expect.objectContaining({ content: '净值少了一天', user_id: id })]),
    },
  })
  // The sample account, the operator and the merged user.
  const { data } = await ask<{ data: DashboardStats }>('GET', '/admin/dashboard/stats')
  expect(data.today).toMatchObject({ totalUsers: 3, wau: 3 })
})

test('a new account takes over the settings of the ledger that is merged into it', async () => {
  openBackend()
  const other = '13900000002'
  await signIn(other)
  for (const [key, value] of Object.entries({ display_main_currency: 'USD', notify_recurring_plan: false }))
    await ask('POST', '/settings/', { key, value })
  await signIn(own)
  await ask('POST', '/settings/', { key: 'display_main_currency', value: 'HKD' })
  await sendCode(other)
  await bindPhone(other, { merge_strategy: 'merge' })
  expect(await ask('GET', '/settings/')).toEqual({
    settings: { display_main_currency: 'HKD', notify_recurring_plan: false },
  })
})

/** Two accounts for `mergeAccounts`. */
function openPair() {
  const store = openStore(':memory:')
  const [account, other] = ['ann', 'ben'].map((id) => openTestAccount('2026-12-22', store, id))
  return { context: { store } as Context, account: account!, other: other! }
}

test('merging keeps notifications with the same text about different assets', () => {
  const { context, account, other } = openPair()
  const draft = { title: '到期提醒', content: '「定期存款」今天到期。', date: '2026-12-22', page: '/asset' }
  sendNotification(account, { ...draft, params: { id: 'one' } })
  sendNotification(other, { ...draft, params: { id: 'another' } })
  mergeAccounts(context, account, other)
  expect(account.list('notifications')).toHaveLength(2)
})

test.each([
  ['auto', 'manual'],
  ['manual', 'auto'],
  [undefined, 'auto'],
  // The user had "auto", and closed the cash account.
  ['auto', 'closed'],
] as const)(
  'merging %s and %s cash settings changes no payment account, and still counts cash',
  (ownMode, otherMode) => {
    const { context, account, other } = openPair()
    for (const [each, mode] of [
      [account, ownMode],
      [other, otherMode],
    ] as const) {
      createHolding(each, { portfolio_id: 'p', system_asset_id: 'a-609101', quantity: 100 })
      const cash = ensureCashAccount(each, 'CNY')
      each.book.cash.saveAccount({ ...cash, enabled: mode !== 'closed' })
      const link_mode = mode === 'manual' ? mode : 'auto'
      const include_in_total = each === account
      if (mode) each.put('cash_settings', 'settings', { link_mode, include_in_total })
    }
    mergeAccounts(context, account, other)
    const fundings = account.book.holdings().map((holding) => usualFunding(account, holding, null))
    const [cash] = account.book.cash.accounts()
    const expected = [ownMode, otherMode].map((mode) =>
      mode === 'auto' ? { cash_account_id: cash!.id } : {},
    )
    expect(fundings).toEqual(expected)
    expect(cashSettings(account).include_in_total).toBe(true)
  },
)

test.each([
  [undefined, 0.01, 1, 0.01],
  [0.01, undefined, 10, 0.01],
  [0.02, 0.01, 21, 0.02],
  // The user has switched the interest off.
  [0, 0.01, 1, 0.01],
])('cash accounts with interest of %s and %s keep it after merging', (ownRate, otherRate, earned, rate) => {
  const { context, account, other } = openPair()
  for (const [each, amount, annual_rate] of [
    [account, 36_500, ownRate],
    [other, 3650, otherRate],
  ] as const) {
    const cash = ensureCashAccount(each, 'CNY')
    const since = '2026-12-12'
    bookCash(each, cash, { direction: 'in', amount, entry_date: since })
    if (annual_rate === undefined) continue
    const interest_terms = [{ since, annual_rate, days_basis: 365 }]
    each.book.cash.saveAccount({ ...cash, interest_enabled: annual_rate > 0, interest_terms })
  }
  mergeAccounts(context, account, other)
  expect(interestTotals(account, 'CNY').total_interest).toBe(earned)
  const [cash] = account.book.cash.accounts()
  expect(cash!.interest_terms!.at(-1)!.annual_rate).toBe(rate)
})

test('merging an overdrawn cash account does not raise the interest rate of the other one', () => {
  const { context, account, other } = openPair()
  const since = '2026-12-12'
  const mistake = { direction: 'out', amount: 36_000, entry_date: since } as const
  const booked = bookCash(account, ensureCashAccount(account, 'CNY'), mistake)
  const cash = ensureCashAccount(other, 'CNY')
  bookCash(other, cash, { direction: 'in', amount: 36_500, entry_date: since })
  const interest_terms = [{ since, annual_rate: 0.01, days_basis: 365 }]
  other.book.cash.saveAccount({ ...cash, interest_terms })
  mergeAccounts(context, account, other)
  account.book.cash.removeEntry(booked)
  expect(interestTotals(account, 'CNY').total_interest).toBe(10)
})

test('a fund that both users have imported has one price after merging', () => {
  const { context, account, other } = openPair()
  const importFund = (each: Account, price: string) => {
    const rows = [
      ['基金代码', '基金名称', '持有份额', '基金净值'],
      ['000834', '稳健', '100', price],
    ]
    return parseEAccount(each, { file_base64: 'eA==', portfolio_id: 'p' }, [rows]).items[0]!
  }
  for (const each of [account, other]) {
    const { system_asset_id } = importFund(each, '1.5')
    createHolding(each, { portfolio_id: 'p', system_asset_id, quantity: 100 })
  }
  mergeAccounts(context, account, other)

  expect(importFund(account, '1.8').duplicate_status).toBe('exists')
  const { book } = account
  expect(book.holdings().map((holding) => book.valuation(holding).value.own)).toEqual([180, 180])
})
