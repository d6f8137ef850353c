import { shiftDays, toDate, toDay } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { Account } from '../accounts/account'
import { bookCash, ensureCashAccount } from '../books/cash/cash'
import { requireChart, saveCategory } from '../books/charts/charts'
import { applyTemplate } from '../books/charts/templates'
import { bookDueEntries } from '../books/dueEntries'
import { addThread } from '../books/feedback/threads'
import { addGoal, changeGoal, linkMembers } from '../books/goals/goals'
import { addPremiums } from '../books/insurance/payments'
import { addPolicy } from '../books/insurance/policies'
import { addSubject } from '../books/insurance/subjects'
import { addLiability, requireLiability } from '../books/liabilities/liabilities'
import { planOf, savePlan } from '../books/liabilities/repaymentPlans'
import { setAnchor } from '../books/market/anchorBook'
import { addPlan } from '../books/plans/plans'
import { addRebalancePlan } from '../books/rebalancing/plans'
import { addValuation, addValue } from '../books/valuations/valuations'
import type { Body } from '../input/body'
import { isTradingDay, tradingDayAfter } from '../market/calendar'
import { findInstrument } from '../market/instruments'
import { latestQuote, priceOn } from '../market/prices'
import { storeVisit } from '../operator/statistics'
import type { Holding } from '../schema/assets'
import type { StoredThread } from '../schema/feedback'
import { monthsBefore } from './household'
import { sampleInsured, samplePolicies } from './policies'

/** Adds everything to the sample account except its portfolios: cash, debts, policies, valuations, goals etc. */
export function addBelongings(account: Account) {
  saveExtras(account)
  saveDebts(account)
  savePolicies(account)
  saveValuations(account)
  saveGoals(account)
  saveCharts(account)
  saveVisits(account)
  saveFeedback(account)
}

/** Cash, target prices and a goal. */
function saveExtras(account: Account) {
  const { today } = account
  const holdings = account.book.holdings()
  const holdingOf = (id: string) => holdings.findLast((holding) => holding.system_asset_id === id)!
  for (const [currency, monthsAgo, amount, entry_type, remark] of [
    ['CNY', 3, 32000, 'deposit', '年终奖留下的'],
    ['USD', 3, 1250, 'deposit', ''],
    ['CNY', 2, 12000, 'deposit', '工资结余'],
    ['CNY', 1, -7500, 'withdraw', '交房租'],
  ] as const) {
    const entry_date = monthsBefore(today, monthsAgo)
    bookCash(account, ensureCashAccount(account, currency), {
      direction: amount > 0 ? 'in' : 'out',
      amount: Math.abs(amount),
      entry_date,
      entry_type,
      remark,
      create_time: `${entry_date}T02:00:00.000Z`,
    })
  }
  const interest = { annual_rate: 0.0125, days_basis: 360, since: monthsBefore(today, 2) }
  account.book.cash.saveAccount({
    ...ensureCashAccount(account, 'CNY'),
    interest_enabled: true,
    annual_rate: interest.annual_rate,
    interest_terms: [interest],
  })
  savePlans(account, holdingOf)
  const next = toDate(tradingDayAfter('a', toDay(today)))
  const [lively] = ['a-309011', 'a-009052', 'a-609101']
    .map((id) => {
      const instrument = findInstrument(id)!
      const price = priceOn(instrument, next)
      return { id, price, move: price / latestQuote(instrument, today).price - 1 }
    })
    .sort((one, other) => Math.abs(other.move) - Math.abs(one.move))
  const anchorPrice = (id: string, factor: number) =>
    round(latestQuote(findInstrument(id)!, today).price * factor, 2)
  for (const [id, direction, anchor_price, remark] of [
    ['a-609118', 'buy', anchorPrice('a-609118', 0.9), ''],
    ['us-lksp', 'sell', anchorPrice('us-lksp', 1.15), ''],
    ['a-519801', 'buy', anchorPrice('a-519801', 0.96), '加仓 1 手'],
    // This target price is reached on the next trading day, to show a notification.
    [lively!.id, lively!.move < 0 ? 'buy' : 'sell', lively!.price, ''],
  ] as const) {
    setAnchor(account, holdingOf(id), direction, { anchor_price, remark })
  }
  savePlanOfClasses(account)
  account.put('settings', 'asset_goal_amount', { key: 'asset_goal_amount', value: 3000000 })
  account.put('settings', 'asset_goal_currency', { key: 'asset_goal_currency', value: 'CNY' })
}

/** An allocation plan that is nearly on target for cash, but has too many Hong Kong shares. */
function savePlanOfClasses(account: Account) {
  const level = (field: string, name: string) => ({ source: 'system', field, name })
  addRebalancePlan(account, {
    name: '家庭资产配置',
    hierarchy: [level('asset_category', '资产大类'), level('invest_market', '投资市场')],
    scope: { mode: 'all' },
    targets: {
      '股票类.A股': 25,
      '股票类.港股': 8,
      '股票类.美股': 25,
      '债券类.A股': 14,
      '债券类.美股': 3,
      '现金类.A股': 10,
      '混合类.A股': 5,
      '黄金类.全球': 5,
      '房产类.A股': 1,
    },
  })
}

/** One plan has been running for some months, another is paused. */
function savePlans(account: Account, holdingOf: (id: string) => Holding) {
  for (const [id, amount, status] of [
    ['a-980101-otc', 1500, 'active'],
    ['a-980413-otc', 800, 'paused'],
  ] as const) {
    const { id: assetId } = holdingOf(id)
    const start_date = monthsBefore(account.today, 3, 25)
    addPlan(account, assetId, {
      type: 'buy',
      amount,
      fee_mode: 'percent',
      fee_value: 0.12,
      frequency: 'monthly',
      day_of_month: 25,
      start_date,
      linked_asset_id: holdingOf('a-980501-otc').id,
    })
    const plan = account.list('recurring_plans').at(-1)!
    const next_execute_date = status === 'active' ? start_date : null
    account.put('recurring_plans', plan.id, { ...plan, status, next_execute_date })
  }
  bookDueEntries(account)
}

/** A mortgage with monthly repayments, a credit card, and a paid-off car loan. */
function saveDebts(account: Account) {
  const addLoan = (months: number, more: Body) => {
    const start_date = monthsBefore(account.today, months, 20)
    const debt = addLiability(account, {
      start_date,
      original_currency: 'CNY',
      repayment_day: 20,
      advance_days: 1,
      ...more,
    })
    account.put('liabilities', debt.id, { ...debt, create_time: `${start_date}T02:00:00.000Z` })
    return debt.id
  }
  const monthly = (id: string, monthly_amount: number) => {
    savePlan(account, id, { plan_mode: 'fixed', day_of_month: 20, monthly_amount })
    const next_date = monthsBefore(requireLiability(account, id).start_date, -1, 20)
    account.put('repayment_plans', planOf(account, id)!.id, { ...planOf(account, id)!, next_date })
  }
  const home = { name: '静安房贷', liability_type: 'mortgage', principal: 1_200_000, annual_rate: 0.0385 }
  monthly(addLoan(38, home), 7182.4)
  monthly(addLoan(26, { name: '新能源车贷', liability_type: 'car_loan', principal: 96_000 }), 4000)
  addLoan(1, { name: '信用卡账单', liability_type: 'credit_card', principal: 8645.3 })
  bookDueEntries(account)
}

/** A home and a car with several valuations, which aren't included in total assets. */
function saveValuations(account: Account) {
  type Value = [monthsAgo: number, value: number]
  const valued: [name: string, first: Value, ...later: Value[]][] = [
    ['静安的家', [38, 3_650_000], [20, 3_820_000], [2, 3_540_000]],
    ['新能源车', [26, 168_000], [8, 119_000]],
  ]
  const on = ([monthsAgo, value]: Value) => ({
    value,
    valued_on: monthsBefore(account.today, monthsAgo, 20),
  })
  for (const [name, first, ...later] of valued) {
    const { id } = addValuation(account, { name, currency: 'CNY', ...on(first) })
    for (const value of later) addValue(account, id, on(value))
  }
}

/** Insurance policies with all premiums paid on time. */
function savePolicies(account: Account) {
  const { today } = account
  const insured = new Map(
    sampleInsured.map(([name, subject_type]) => [name, addSubject(account, { name, subject_type }).id]),
  )
  for (const { monthsAgo, months, day, insured: names, ...policy } of samplePolicies) {
    const effective_date = monthsBefore(today, monthsAgo, day)
    const end = months && shiftDays(monthsBefore(today, monthsAgo - months, day), -1)
    const { id } = addPolicy(account, {
      ...policy,
      effective_date,
      next_payment_date: effective_date,
      coverage_end_date: end,
      subject_ids: names.map((name) => insured.get(name)),
      ...(policy.cash_value && { cash_value_date: monthsBefore(today, 1, day) }),
    })
    const years = Math.floor(monthsAgo / 12) + 1
    const items = Array.from({ length: years }, (_, year) => ({
      flow_date: monthsBefore(today, monthsAgo - 12 * year, day),
      amount: policy.premium_amount,
    }))
    addPremiums(account, id, { items })
  }
}

/** Some charts, one of them with targets. */
function saveCharts(account: Account) {
  saveCategory(account, 'often', { value: '每周看', color: '#0052D9', order: 0 })
  saveCategory(account, 'yearly', { value: '年底再平衡', color: '#2BA471', order: 1 })
  for (const [template, category, targets] of [
    ['market-sunburst', 'yearly'],
    ['monthly-profit', 'often'],
    ['category-trend', 'often'],
    ['allocation-details', 'yearly', { '股票类.A股': 30, '股票类.美股': 20, '债券类.A股': 20 }],
  ] as const) {
    const chart = requireChart(account, applyTemplate(account, template))
    const advanced_config = targets ? { ...chart.advanced_config, targets } : chart.advanced_config
    account.put('charts', chart.id, { ...chart, advanced_config, chart_tags: [category] })
  }
}

/** Visits of the sample user on every trading day. */
function saveVisits(account: Account): void {
  const today = toDay(account.today)
  for (let day = today - 130; day < today; day++) if (isTradingDay('a', day)) storeVisit(account, toDate(day))
}

/** One feedback with a reply, and one without. */
function saveFeedback(account: Account): void {
  const at = (daysAgo: number, time: string) => `${shiftDays(account.today, -daysAgo)}T${time}:00+08:00`
  const write = (
    body: Body,
    create_time: string,
    replies: [StoredThread['replies'][0]['sender_type'], string, string][],
  ) => {
    const thread = addThread(account, body)
    account.put('feedback', thread.id, {
      ...thread,
      create_time,
      mail_status: 'sent',
      status: replies.length ? 'processed' : 'pending',
      replies: replies.map(([sender_type, content, time]) => ({
        id: account.newId(),
        sender_type,
        content,
        create_time: time,
      })),
    })
  }
  write({ type: 'suggestion', content: '希望首页可以把几个组合的每日收益放在一起看。' }, at(9, '20:14'), [
    ['admin', '谢谢建议！在首页点一下「每日收益」，就能看到所有组合里每项资产当天的涨跌。', at(8, '10:32')],
    ['user', '找到了，正是想要的，谢谢。', at(8, '12:05')],
  ])
  const application = [
    '【资产申请】',
    '资产代码：609001',
    '市场：A股',
    '资产类型：股票',
    '资产名称：未填写',
    '备注：无',
  ]
  write({ type: 'asset_apply', content: application.join('\n') }, at(2, '09:40'), [])
}

function saveGoals(account: Account): void {
  const [first, second] = account.list('portfolios')
  const single = account.book.holdings().find(({ portfolio_id }) => portfolio_id === second?.id)
  const save = (name: string, amount: number, years: number, links: object[]) => {
    const goal = { name, target_amount: amount, target_currency: 'CNY' }
    const { id } = addGoal(account, { ...goal, target_date: monthsBefore(account.today, -12 * years) })
    account.put('goals', id, { ...account.get('goals', id)!, start_date: monthsBefore(account.today, 30) })
    changeGoal(account, id, { ...goal, show_returns: true })
    linkMembers(account, id, { links })
  }
  const retirement = { target_type: 'portfolio', target_id: first?.id }
  save('养老金', 3_000_000, 12, [retirement, { target_type: 'asset', target_id: single?.id }])
  save('换车', 300_000, 1, [{ target_type: 'asset', target_id: single?.id }])
}
