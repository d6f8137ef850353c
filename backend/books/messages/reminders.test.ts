import { beforeEach, expect, test } from 'vitest'
import { shiftDays } from '../../../src/api/days'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import type { Body } from '../../input/body'
import type { StoredAnchor } from '../../schema/market'
import { createHolding } from '../assets/creation'
import { automaticBooking } from '../dividends/automaticBooking'
import { bookDueEntries } from '../dueEntries'
import { addPolicy } from '../insurance/policies'
import { addLiability, settleDebt } from '../liabilities/liabilities'
import { savePlan } from '../liabilities/repaymentPlans'
import { addPlan } from '../plans/plans'
import { popsUp } from './messages'

let today: string
let account: Account

beforeEach(() => {
  today = '2026-01-20'
  account = openTestAccount(() => today)
  bookDueEntries(account)
})

const hold = (body: Body) => createHolding(account, { portfolio_id: 'p', ...body })
const deposit = (name: string, original_amount: number, more: Body = {}) =>
  hold({ is_custom: true, name, original_amount, ...more })
const borrow = (name: string, more: Body) =>
  addLiability(account, {
    name,
    liability_type: 'other',
    principal: 10_000,
    start_date: today,
    ...more,
  })
const createPolicy = (more: Body) =>
  addPolicy(account, {
    name: '重疾险',
    next_payment_date: '2026-02-15',
    premium_amount: 3000,
    ...more,
  })
const createAnchor = (more: Partial<StoredAnchor> = {}) => {
  const { id: asset_id } = hold({ system_asset_id: 'us-lksp', quantity: 10 })
  const armed = { remark: '', notify_enabled: true, armed_on: today }
  const anchor = { id: 'anchor', asset_id, direction: 'sell' as const, anchor_price: 300, ...armed, ...more }
  account.put('price_anchors', anchor.id, anchor)
  return anchor
}

/** Opens the app every `every` days. */
function openAppDaily(until: string, every = 1) {
  while (today < until) {
    today = [shiftDays(today, every), until].sort()[0]!
    bookDueEntries(account)
  }
}

const notificationTexts = () =>
  account
    .list('notifications')
    .map(({ create_time, title, content }) => [create_time!.slice(0, 10), title, content])
    .sort()
const days = () => notificationTexts().map(([day, title]) => `${day!.slice(5)} ${title}`)

test.each([1, 9, 30])('sends each reminder once on its day, if the app is opened every %i days', (every) => {
  deposit('三年定存', 50_000, { custom_maturity_date: '2026-03-05' })
  borrow('信用卡', { repayment_day: 31, advance_days: 2 })
  const mortgage = borrow('房贷', { repayment_day: 10, advance_days: 0 })
  savePlan(account, mortgage.id, { plan_mode: 'manual', day_of_month: 10 })
  createPolicy({})
  const { asset_id } = createAnchor({ remark: '卖一半' })
  const share = account.book.holding(asset_id)!
  account.book.saveHolding({
    ...share,
    dividend_mode: 'cash',
    ...automaticBooking(account, share, true),
  })
  // Enough for two of three executions.
  const payer = deposit('活期', 2500)
  const fund = hold({ system_asset_id: 'a-980101-otc', quantity: 100 })
  addPlan(account, fund.id, {
    type: 'buy',
    amount: 1000,
    frequency: 'monthly',
    day_of_month: 15,
    start_date: today,
    linked_asset_id: payer.id,
  })

  openAppDaily('2026-04-20', every)
  expect(days()).toEqual([
    '01-29 还款提醒',
    '02-10 请确认本月还款',
    '02-15 保费到期',
    '02-18 分红已自动记账',
    // The market was closed from the 15th, and its next price was known a day later.
    '02-25 价格涨到卖出锚点',
    '02-25 定投已执行',
    '02-26 还有 7 天到期',
    '02-26 还款提醒',
    '03-05 到期提醒',
    '03-10 请确认本月还款',
    '03-17 定投已执行',
    '03-29 还款提醒',
    '04-10 请确认本月还款',
    '04-16 定投未能执行',
  ])
  expect(notificationTexts().find(([, title]) => title === '价格涨到卖出锚点')![2]).toBe(
    `「${account.book.nameOf(share)}」2026-02-24 的价格为 $302.61，已涨到你设的卖出锚点 $300。\n备注：卖一半`,
  )
})

test('a target price notifies again after it was reset and the price has crossed it again', () => {
  const anchor = createAnchor()
  openAppDaily('2026-03-01')
  expect(days()).toEqual(['02-25 价格涨到卖出锚点'])
  account.put('price_anchors', anchor.id, { ...anchor, armed_on: today })
  openAppDaily('2026-04-20')
  expect(days()).toEqual(['02-25 价格涨到卖出锚点', '03-14 价格涨到卖出锚点'])
})

test.each<[what: string, silence: () => void]>([
  ['an anchor without a reminder', () => createAnchor({ notify_enabled: false })],
  ['a debt without a reminder', () => borrow('车贷', { repayment_day: 5, advance_days: -1 })],
  [
    'a debt that is paid',
    () => settleDebt(account, borrow('车贷', { repayment_day: 5, advance_days: 1 }).id),
  ],
  ['a premium after the last one', () => createPolicy({ payment_years: 2, paid_periods: 2 })],
  ['a premium after the end of its cover', () => createPolicy({ coverage_end_date: '2026-02-14' })],
  ['an emptied deposit', () => deposit('旧存单', 0, { custom_maturity_date: '2026-02-01' })],
  [
    'a plan whose user wants no messages',
    () => {
      account.put('settings', 'notify_recurring_plan', { key: 'notify_recurring_plan', value: false })
      const plan = { type: 'deposit', amount: 10, frequency: 'weekly', start_date: today }
      addPlan(account, deposit('活期', 10).id, plan)
    },
  ],
])('nothing is told of %s', (_, silence) => {
  silence()
  openAppDaily('2026-03-20', 7)
  expect(days()).toEqual([])
})

test('a payment reminder says whether the payment is recorded automatically', () => {
  const debts = [
    borrow('助学贷款', { repayment_day: 28, advance_days: 1 }),
    borrow('房贷', { repayment_day: 31, advance_days: 4 }),
  ]
  borrow('信用卡', { repayment_day: 28, advance_days: 1 })
  for (const { id } of debts)
    savePlan(account, id, { plan_mode: 'fixed', day_of_month: 28, monthly_amount: 1000 })
  openAppDaily('2026-01-27')
  expect(notificationTexts().map(([, , content]) => content)).toEqual([
    '「信用卡」的还款日是 2026-01-28，记得按时还款。',
    '「助学贷款」的还款日是 2026-01-28，记得按时还款。这笔按还款计划自动记入，不用再记。',
    '「房贷」的还款日是 2026-01-31，记得按时还款。这笔按还款计划自动记入，不用再记。',
  ])
})

test('reminds on the same day of something that is added in the evening, and only once', () => {
  borrow('车贷', { repayment_day: 21, advance_days: 1 })
  bookDueEntries(account)
  borrow('房贷', { repayment_day: 20, advance_days: 0 })
  deposit('定存', 100, { custom_maturity_date: today })
  bookDueEntries(account)
  bookDueEntries(account)
  openAppDaily('2026-01-22')
  expect(days()).toEqual(['01-20 到期提醒', '01-20 还款提醒'])
})

test('after a year without opening the app, combines repeated messages except those of the last month', () => {
  const plan = { type: 'deposit', amount: 10, start_date: today }
  addPlan(account, deposit('零钱', 10).id, { ...plan, frequency: 'weekly', day_of_week: 1 })
  const loan = borrow('车贷', { repayment_day: 5, advance_days: 1 })
  savePlan(account, loan.id, { plan_mode: 'manual', day_of_month: 5 })
  openAppDaily('2027-01-20', 365)
  expect(days()).toHaveLength(10)
  const oldest = (kind: string) => notificationTexts().find(([, title]) => title === kind)![2]
  expect(oldest('定投已执行')).toContain('2026-01-26 至 2026-12-14 这样的消息共有 46 条')
  // The reminders on the day before aren't payments that the user still has to confirm.
  expect(oldest('请确认本月还款')).toContain('2026-02-05 至 2026-12-05 这样的消息共有 11 条')
  // None of the messages opens as a popup.
  const important = account.list('notifications').filter(({ type }) => type === 'important')
  expect(important.some((message) => popsUp(account, message))).toBe(false)
})

test("replaces message ids that the app can't request by numbers", () => {
  account = openTestAccount(() => today)
  const text = { title: '分红已自动记账', content: '' }
  account.put('notifications', '1', { id: 1, ...text })
  account.put('notifications', 'v0f', { id: 'v0f', ...text })
  bookDueEntries(account)
  expect(account.list('notifications').map(({ id }) => id)).toEqual([1, 2])
  expect(account.get('notifications', '2')).toMatchObject(text)
})
