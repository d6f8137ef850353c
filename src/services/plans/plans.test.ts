import { expect, it } from 'vitest'
import type { RecurringPlan, RecurringRecord } from '@/api/plans'
import { formatPlanSchedule } from '@/api/planSchedule'
import { mergeEdits } from '@/utils/mergeEdits'
import { emptyPlanForm, planChoices, planFormOf, planPayload, planProblem, type PlanForm } from './planForm'
import {
  formatRecordAmount,
  groupByDay,
  recordActions,
  recordUnits,
  sentSize,
  typedSize,
} from './planRecords'
import { planActions, planSections, planSize } from './plans'
import { rerunBody, rerunFee, rerunProblem, rerunRefusal } from './rerun'

const plan: RecurringPlan = {
  id: 'p',
  asset_id: 'a',
  portfolio_id: 'o',
  status: 'active',
  type: 'buy',
  invest_mode: 'fixed_amount',
  amount: 1000,
  quantity: null,
  frequency: 'monthly',
  day_of_month: 8,
  start_date: '2026-03-02',
}
const record: RecurringRecord = { id: 'r', type: 'buy', status: 'executed', amount: 1000 }
const connect = { is_hk_connect: true, exchange_rate: 0.9, original_currency: 'HKD' }

it('says when a plan is executed and what it buys or sells', () => {
  const schedules: [Partial<RecurringPlan> & { frequency?: string }, string][] = [
    [{ frequency: 'daily' }, '每日（交易日）'],
    [{ frequency: 'daily', execution_day_type: 'calendar_day' }, '每日（自然日）'],
    [{ frequency: 'weekly', day_of_week: 1 }, '每周周一'],
    [{ frequency: 'biweekly', day_of_week: 7 }, '每双周周日'],
    [{}, '每月8号'],
  ]
  for (const [more, text] of schedules) expect(formatPlanSchedule({ ...plan, ...more })).toBe(text)
  const sizes: [Partial<RecurringPlan>, string][] = [
    [{ original_currency: 'USD' }, '$1,000.00'],
    [{ invest_mode: 'fixed_quantity', quantity: 1200 }, '1,200.0000 份'],
    [{ invest_mode: 'fixed_quantity', quantity: 2, asset_type: 'gold' }, '2.0000 克'],
    [connect, '¥900.00'],
    [{ ...connect, exchange_rate: null }, 'HK$1,000.00'],
  ]
  for (const [more, text] of sizes) expect(planSize({ ...plan, ...more })).toBe(text)
})

it('offers three plans per type, and the possible actions of each', () => {
  const three = [1, 2, 3].map((id) => ({ ...plan, id: String(id), type: 'deposit' as const }))
  expect(planSections(three, { is_custom: true }).map(({ type, canAdd }) => [type, canAdd])).toEqual([
    ['deposit', false],
    ['withdraw', true],
  ])
  expect(planSections([], {}).map(({ title }) => title)).toEqual(['定投买入'])
  const selling = planSections([{ ...plan, type: 'sell' }], {})
  expect(selling.map(({ type, canAdd }) => [type, canAdd])).toEqual([
    ['buy', true],
    ['sell', false],
  ])
  expect(planActions({ type: 'deposit', status: 'pending_execution' })).toEqual([])
  expect(planActions({ type: 'buy', status: 'pending_execution' })).toEqual(['pause', 'terminate'])
  expect(planActions({ type: 'buy', status: 'terminated' })).toEqual(['resume', 'delete'])
})

it('only shows what is already known of an execution', () => {
  const texts: [Partial<RecurringRecord>, amount: string, units: string][] = [
    [{ original_currency: 'USD' }, '$1,000.00', ''],
    [{ ...connect, original_amount: 100, quantity: 3, price: 30 }, '¥90.00', '单价 30.0000 · 3.0000 份'],
    [{ status: 'pending', amount: null, quantity: 100 }, '--', '100.0000 份'],
    [{ quantity: 2, asset_type: 'gold' }, '¥1,000.00', '2.0000 克'],
  ]
  for (const [more, ...expected] of texts) {
    const shown = { ...record, ...more }
    expect([formatRecordAmount(shown), recordUnits(shown, (text) => text)]).toEqual(expected)
  }
  expect(recordUnits({ ...record, quantity: 3, price: 30 }, () => '****')).toBe('单价 30.0000 · ****')
  const days = groupByDay([
    { ...record, scheduled_date: '2026-03-02' },
    { ...record, date: '2026-03-01T00:00:00' },
    { ...record, scheduled_date: '2026-03-02', date: '2026-03-05' },
  ])
  expect(days.map(({ day, records }) => [day, records.length])).toEqual([
    ['2026-03-02', 2],
    ['2026-03-01', 1],
  ])
  const actions = (status: string, can_unrevoke = false) => recordActions({ ...record, status, can_unrevoke })
  expect([actions('revoked'), actions('revoked', true), actions('skipped')]).toEqual([
    [],
    ['restore'],
    ['rerun'],
  ])
})

it('rounds a typed amount like the stored one, and sends an unchanged one as it was', () => {
  const uneven = { ...record, ...connect, amount: 333.33, exchange_rate: 0.9137 }
  expect(typedSize(uneven)).toBe('304.56')
  expect(sentSize(uneven, '304.56')).toEqual({ amount: 333.33 })
  expect(sentSize({ ...uneven, exchange_rate: 0.9 }, '900')).toEqual({ amount: 1000 })
  expect(sentSize({ ...uneven, exchange_rate: null }, '900')).toBeUndefined()
  const units = { ...record, invest_mode: 'fixed_quantity' as const, quantity: 12.5 }
  expect([typedSize(units), sentSize(units, '13')]).toEqual(['12.5', { quantity: 13 }])
  expect(typedSize({ ...record, amount: null })).toBe('')
})

it('sends a plan as it was typed, and one of Hong Kong Connect in its own currency', () => {
  const form = (more: Partial<PlanForm>): PlanForm => ({
    ...emptyPlanForm('2026-03-02'),
    amount: '1000',
    ...more,
  })
  const payload = (more: Partial<PlanForm>, asset = {}) =>
    planPayload(form(more), { type: 'buy', asset, linkedId: null })
  const monthly = payload({})!
  expect(monthly).toMatchObject({
    amount: '1000',
    fee_value: 0,
    day_of_month: 1,
    day_of_week: null,
    remark: null,
  })
  expect(monthly).not.toHaveProperty('execution_day_type')
  expect(payload({ frequency: 'daily' })).toMatchObject({
    execution_day_type: 'trading_day',
    day_of_month: null,
  })
  expect(payload({ fee: '9' }, connect)).toMatchObject({ amount: 1000 / 0.9, fee_value: 10 })
  expect(payload({}, { ...connect, exchange_rate: null })).toBeUndefined()

  const asset = { ...connect, exchange_rate: 0.5 }
  const editing = { ...plan, amount: 100, fee_value: 2 }
  const untouched = planFormOf(editing, asset)
  expect(untouched).toMatchObject({ amount: '50.00', fee: '1.00' })
  expect(planPayload(untouched, { type: 'buy', asset, linkedId: null, editing })).toMatchObject({
    amount: 100,
    fee_value: 2,
  })

  const uneven = { ...plan, amount: 333.333 }
  const unchanged = planPayload(planFormOf(uneven, {}), {
    type: 'buy',
    asset: {},
    linkedId: null,
    editing: uneven,
  })
  expect(unchanged).toMatchObject({ amount: 333.333 })

  const problems: [Partial<PlanForm>, string | undefined][] = [
    [{}, undefined],
    [{ amount: '1,000' }, '请输入有效金额'],
    [{ mode: 'fixed_quantity' }, '请输入有效份额'],
    [{ fee: '1000' }, '手续费须小于金额'],
    [{ fee: '100', feeMode: 'percent' }, '手续费须小于金额'],
    [{ startDate: '' }, '请选择开始日期'],
  ]
  for (const [more, text] of problems) expect(planProblem(form(more), {})?.text).toBe(text)
})

it('keeps the start date that another device sets while the day of the plan is changed', () => {
  const before = emptyPlanForm('2026-03-02')
  const merged = mergeEdits(emptyPlanForm('2026-05-01'), before, { ...before, monthDay: 20 }, planChoices)
  expect(merged).toEqual({ ...emptyPlanForm('2026-05-01'), monthDay: 20 })
})

it('fills in the fee of a repeated execution from the plan, and explains refusals', () => {
  const charged = { ...record, fee_mode: 'percent' as const, fee_value: 1.5 }
  const units = { ...charged, invest_mode: 'fixed_quantity' as const }
  const fees: [RecurringRecord, size: string, price: string, string][] = [
    [charged, '1000', '', '14.78'],
    [{ ...charged, type: 'sell' }, '1000', '', '15'],
    [units, '100', '20', '30'],
    [units, '100', '', ''],
    [{ ...record, ...connect, fee_value: 10 }, '1000', '', '9'],
    [record, '1000', '', '0'],
  ]
  for (const [of, size, price, fee] of fees) expect(rerunFee(of, { size, price })).toBe(fee)

  const typed = { date: '2026-03-02', price: '', size: '1000', fee: '14.78' }
  expect(rerunBody(charged, typed)).toEqual({ date: typed.date, amount: 1000, fee: 14.78, price: null })
  expect(rerunBody(units, { ...typed, size: '100', fee: '' })).toMatchObject({ quantity: 100, fee: null })
  expect(
    [{}, { fee: '1000' }, { price: '0' }, { size: '' }].map(
      (more) => rerunProblem(record, { ...typed, ...more })?.text,
    ),
  ).toEqual([undefined, '手续费不能大于等于金额', '请输入有效价格', '请输入有效的金额'])
  expect(rerunRefusal('手续费超过价格')).toBe('手续费不能大于等于金额')
  expect(rerunRefusal('「活期」的余额不足')).toBe('「活期」的余额不足')
})
