import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readInteger, readNumber, readText, type Body } from '../../input/body'
import { exchangeRate } from '../../market/currencies'
import type { Holding } from '../../schema/assets'
import type { StoredPlan } from '../../schema/plans'
import { settlementCurrency } from '../display'
import { calendarOf, requireHolding } from '../holding'
import { readPayer } from '../trades/payer'
import { isSameSchedule, nextExecution, openDay, type Schedule } from './schedule'

export const requirePlan = (account: Account, id: unknown): StoredPlan =>
  account.get('recurring_plans', id) ?? fail(404, '计划不存在或已删除')

/** The next date of a schedule, from today on. If the schedule is unchanged, it is the date that was announced. */
export function nextDate({ book, today }: Account, schedule: Schedule, plan: Partial<StoredPlan>): string {
  const calendar = calendarOf(book.holding(plan.asset_id ?? ''))
  const { next_execute_date: planned, last_date } = plan
  if (planned && isSameSchedule(schedule, plan)) return openDay(schedule, planned, calendar)
  return nextExecution({ ...schedule, last_date }, today, calendar)
}

export function addPlan(account: Account, assetId: unknown, body: Body): StoredPlan {
  const holding = requireHolding(account, assetId)
  const plan = readPlan(account, body, holding)
  const alike = account
    .list('recurring_plans')
    .filter(({ asset_id, type }) => asset_id === holding.id && type === plan.type)
  if (alike.length >= 3) fail(422, '每种类型最多添加3个计划')
  const added: StoredPlan = { id: account.newId(), status: 'active', asset_id: holding.id, ...plan }
  save(account, added, added)
  return added
}

/** Whether a plan uses the payment account of its holding. */
const isFollowing = ({ follows_payer, linked_asset_id: payer }: Partial<StoredPlan>, holding: Holding) =>
  follows_payer ?? (Boolean(payer) && payer === holding.linked_asset_id)

/**
 * Updates the plans of a holding whose payment account has changed. A plan with its own account keeps it, unless the
 * currency no longer fits.
 */
export function updatePayers(account: Account, before: Holding, changed: Holding): void {
  const hasOtherMoney = settlementCurrency(before) !== settlementCurrency(changed)
  if (before.linked_asset_id === changed.linked_asset_id && !hasOtherMoney) return
  for (const plan of account.list('recurring_plans')) {
    if (plan.asset_id !== changed.id) continue
    const follows_payer = isFollowing(plan, before)
    const ownPayer = hasOtherMoney && plan.linked_asset_id ? null : plan.linked_asset_id
    const linked_asset_id = follows_payer ? changed.linked_asset_id : ownPayer
    account.put('recurring_plans', plan.id, { ...plan, linked_asset_id, follows_payer })
  }
}

export function changePlan(account: Account, id: string, body: Body): void {
  const plan = requirePlan(account, id)
  const changes =
    'frequency' in body
      ? readPlan(account, body, requireHolding(account, plan.asset_id), plan)
      : { status: oneOf(body.status, ['active', 'paused', 'terminated'], '计划状态') }
  save(account, { ...plan, ...changes }, plan)
}

/** Executions that fell due while the plan was paused are skipped. */
function save(account: Account, plan: StoredPlan, before: StoredPlan) {
  const next_execute_date = plan.status === 'active' ? nextDate(account, plan, before) : null
  account.put('recurring_plans', plan.id, { ...plan, next_execute_date })
}

export function readSchedule(body: Body): Schedule {
  const frequency = oneOf(body.frequency, ['daily', 'weekly', 'biweekly', 'monthly'], '频率')
  return {
    frequency,
    execution_day_type: body.execution_day_type === 'calendar_day' ? 'calendar_day' : 'trading_day',
    day_of_week: readInteger(body.day_of_week, '星期', 1, 7) ?? null,
    day_of_month: readInteger(body.day_of_month, '每月的日期', 1, 28) ?? null,
    skip_non_trading_day: readInteger(body.skip_non_trading_day, '非交易日处理', 0, 1) ?? 1,
    start_date: readDate(body.start_date, '开始日期'),
  }
}

/** Validates the size of each execution: an amount, or for listed assets a quantity. */
function readSize(body: Body, isListed: boolean): Pick<StoredPlan, 'invest_mode' | 'amount' | 'quantity'> {
  const chosen = oneOf(body.invest_mode ?? 'fixed_amount', ['fixed_amount', 'fixed_quantity'], '投入方式')
  const amount = readNumber(body.amount, '金额') ?? 0
  const quantity = readNumber(body.quantity, '份额') ?? 0
  if (isListed && chosen === 'fixed_quantity') {
    if (quantity <= 0) fail(422, '请输入份额')
    return { invest_mode: 'fixed_quantity', amount: null, quantity }
  }
  if (amount <= 0) fail(422, '请输入金额')
  return { invest_mode: 'fixed_amount', amount, quantity: null }
}

function readFee(body: Body, amount: StoredPlan['amount']): Pick<StoredPlan, 'fee_mode' | 'fee_value'> {
  const fee_mode = body.fee_mode === 'percent' ? 'percent' : 'fixed'
  const fee_value = readNumber(body.fee_value, '手续费') ?? 0
  if (fee_value < 0) fail(422, '手续费不能小于 0')
  // With a fixed quantity, the amount is unknown, so the fee can't be compared with it.
  const highestFee = fee_mode === 'percent' ? 100 : Number(amount ?? Infinity)
  if (fee_value >= highestFee) fail(422, '手续费须小于金额')
  return { fee_mode, fee_value }
}

function readPlan(
  account: Account,
  body: Body,
  holding: Holding,
  before?: StoredPlan,
): Omit<StoredPlan, 'id' | 'status' | 'asset_id'> {
  const isListed = Boolean(holding.system_asset_id)
  const type = oneOf(body.type, ['buy', 'sell', 'deposit', 'withdraw'], '计划类型')
  const isTrade = type === 'buy' || type === 'sell'
  if (isTrade !== isListed)
    fail(422, isListed ? '该资产只支持买入和卖出计划' : '自定义资产只支持转入和转出计划')
  const size = readSize(body, isListed)
  const fee = readFee(body, size.amount)
  // A plan from before the holding used Hong Kong Connect keeps its amounts in HKD, until the user changes them.
  const isAsPlanned =
    before !== undefined &&
    !before.confirmed_rate &&
    Number(before.amount) === Number(size.amount) &&
    Number(before.fee_value) === fee.fee_value
  const isCleared =
    body.linked_asset_id === null && (before?.linked_asset_id === '' || Boolean(holding.linked_asset_id))
  const linked_asset_id = isCleared ? '' : readPayer(account, holding, body.linked_asset_id)
  const payment = before?.linked_asset_id === linked_asset_id ? before : { linked_asset_id }
  return {
    type,
    ...size,
    ...fee,
    original_currency: holding.original_currency,
    confirmed_rate:
      holding.is_hk_connect && !isAsPlanned
        ? exchangeRate(holding.original_currency, account.today)
        : undefined,
    ...readSchedule(body),
    remark: readText(body.remark, '备注') || null,
    portfolio_id: holding.portfolio_id,
    linked_asset_id,
    follows_payer: isFollowing(payment, holding),
  }
}
