import { Hono } from 'hono'
import type { RecurringPlan } from '../../src/records/plans'
import { oneOf, readDate, readNumber, readText, type Body } from '../body'
import { bookOf } from '../books/book'
import type { Holding } from '../books/holding'
import { requireHolding } from '../books/recording'
import { nextExecution, type Schedule } from '../books/schedule'
import { fail, readBody, userId, type Context } from '../context'
import { findInstrument } from '../market/instruments'

export function plans(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()
  const marketOf = (holding: Holding | undefined) => findInstrument(holding?.system_asset_id)?.market ?? 'a'
  const find = (owner: string, id: string) =>
    store.get<RecurringPlan>('recurring_plans', owner, id) ?? fail(404, '计划不存在或已删除')
  const dated = (owner: string, plan: RecurringPlan): RecurringPlan => ({
    ...plan,
    next_execute_date:
      plan.status === 'active'
        ? nextExecution(plan, clock.today(), marketOf(bookOf(context, owner).holding(plan.asset_id)))
        : null,
  })
  const save = (owner: string, plan: RecurringPlan) => {
    const saved = dated(owner, plan)
    store.put('recurring_plans', owner, plan.id, saved)
    return saved
  }

  routes.get('/recurring-plans/', (call) => {
    const owner = userId(call)
    const assetId = call.req.query('asset_id')
    const found = store.list<RecurringPlan>('recurring_plans', owner)
    return call.json(
      found.filter((plan) => !assetId || plan.asset_id === assetId).map((plan) => dated(owner, plan)),
    )
  })

  routes.post('/recurring-plans/', async (call) => {
    const owner = userId(call)
    const holding = requireHolding(bookOf(context, owner), call.req.query('asset_id'))
    const plan: RecurringPlan = {
      id: store.newId(),
      status: 'active',
      executed_count: 0,
      asset_id: holding.id,
      asset_name: holding.alias || holding.name,
      asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
      is_custom: !holding.system_asset_id,
      ...readPlan(await readBody(call), holding),
    }
    return call.json(save(owner, plan))
  })

  routes.get('/recurring-plans/preview-dates', (call) => {
    const owner = userId(call)
    const query = call.req.query()
    const holding = bookOf(context, owner).holding(query.asset_id ?? '')
    return call.json({
      next_execute_date: nextExecution(readSchedule(query), clock.today(), marketOf(holding)),
    })
  })

  routes.get('/recurring-plans/:id/preview-resume', (call) => {
    const owner = userId(call)
    const plan = find(owner, call.req.param('id'))
    return call.json({ next_execute_date: dated(owner, { ...plan, status: 'active' }).next_execute_date })
  })

  routes.put('/recurring-plans/:id', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const plan = find(owner, call.req.param('id'))
    if ('frequency' in body) {
      const holding = requireHolding(bookOf(context, owner), plan.asset_id)
      return call.json(save(owner, { ...plan, ...readPlan(body, holding) }))
    }
    return call.json(
      save(owner, { ...plan, status: oneOf(body.status, ['active', 'paused', 'terminated'], '计划状态') }),
    )
  })

  routes.delete('/recurring-plans/:id', (call) => {
    const owner = userId(call)
    store.remove('recurring_plans', owner, find(owner, call.req.param('id')).id)
    return call.json({ success: true })
  })

  return routes
}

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
