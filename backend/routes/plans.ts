import {
  createPlan,
  deletePlan,
  getPlans,
  previewPlanDate,
  previewResume,
  updatePlan,
  type RecurringPlan,
} from '../../src/records/plans'
import type { Account } from '../account'
import { oneOf, readDate, readNumber, readText, type Body } from '../body'
import { requireHolding, shownName, type Holding } from '../books/holding'
import { marketOfPlan, planRecord } from '../books/plans/planRecord'
import { nextExecution, type Schedule } from '../books/plans/schedule'
import { fail } from '../context'
import { findInstrument } from '../market/instruments'
import { serve } from '../serve'

const requirePlan = (account: Account, id: string) =>
  account.get('recurring_plans', id) ?? fail(404, '计划不存在或已删除')

function save(account: Account, plan: RecurringPlan): RecurringPlan {
  const saved = planRecord(account, plan)
  account.put('recurring_plans', plan.id, saved)
  return saved
}

export const plans = [
  serve(getPlans, ({ account, asset_id }) =>
    account
      .list('recurring_plans')
      .filter((plan) => !asset_id || plan.asset_id === asset_id)
      .map((plan) => planRecord(account, plan)),
  ),
  serve(createPlan, ({ account, asset_id, body }) => {
    const holding = requireHolding(account, asset_id)
    return save(account, {
      id: account.newId(),
      status: 'active',
      executed_count: 0,
      asset_id: holding.id,
      asset_name: shownName(holding),
      asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
      is_custom: !holding.system_asset_id,
      ...readPlan(body, holding),
    })
  }),
  serve(previewPlanDate, ({ account, ...schedule }) => {
    const market = marketOfPlan(account.book.holding(schedule.asset_id ?? ''))
    return { next_execute_date: nextExecution(readSchedule(schedule), account.today, market) }
  }),
  serve(previewResume, ({ account, id }) => {
    const resumed = planRecord(account, { ...requirePlan(account, id), status: 'active' })
    return { next_execute_date: resumed.next_execute_date ?? null }
  }),
  serve(updatePlan, ({ account, id, body }) => {
    const plan = requirePlan(account, id)
    const changes =
      'frequency' in body
        ? readPlan(body, requireHolding(account, plan.asset_id))
        : { status: oneOf(body.status, ['active', 'paused', 'terminated'], '计划状态') }
    return save(account, { ...plan, ...changes })
  }),
  serve(deletePlan, ({ account, id }) => account.remove('recurring_plans', requirePlan(account, id).id)),
]

function readSchedule(body: Body): Schedule {
  const frequency = oneOf(body.frequency, ['daily', 'weekly', 'biweekly', 'monthly'], '频率')
  const weekday = readNumber(body.day_of_week, '星期') ?? null
  const monthDay = readNumber(body.day_of_month, '日期') ?? null
  if (weekday !== null && !(weekday >= 1 && weekday <= 7)) fail(422, '星期无效')
  if (monthDay !== null && !(monthDay >= 1 && monthDay <= 28)) fail(422, '每月的日期须在 1 到 28 之间')
  return {
    frequency,
    execution_day_type: body.execution_day_type === 'calendar_day' ? 'calendar_day' : 'trading_day',
    day_of_week: weekday,
    day_of_month: monthDay,
    skip_non_trading_day: readNumber(body.skip_non_trading_day, '非交易日处理') ?? 1,
    start_date: readDate(body.start_date, '开始日期'),
  }
}

function readPlan(body: Body, holding: Holding): Omit<RecurringPlan, 'id' | 'status' | 'asset_id'> {
  const mode = oneOf(body.invest_mode ?? 'fixed_amount', ['fixed_amount', 'fixed_quantity'], '投入方式')
  const amount = readNumber(body.amount, '金额') ?? null
  const quantity = readNumber(body.quantity, '份额') ?? null
  if (!((mode === 'fixed_amount' ? amount : quantity)! > 0))
    fail(422, mode === 'fixed_amount' ? '请输入金额' : '请输入份额')
  return {
    type: oneOf(body.type, ['buy', 'sell', 'deposit', 'withdraw'], '计划类型'),
    invest_mode: mode,
    amount: mode === 'fixed_amount' ? amount : null,
    quantity: mode === 'fixed_quantity' ? quantity : null,
    fee_mode: body.fee_mode === 'percent' ? 'percent' : 'fixed',
    fee_value: readNumber(body.fee_value, '手续费') ?? 0,
    original_currency: holding.original_currency,
    ...readSchedule(body),
    remark: readText(body.remark, '备注') || null,
    portfolio_id: holding.portfolio_id,
    linked_asset_id: readText(body.linked_asset_id, '关联资产') || null,
  }
}
