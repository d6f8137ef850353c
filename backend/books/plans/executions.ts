import { momentInChina, shiftDays } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { RecurringPlanType } from '../../../src/api/plans'
import { formatPlanSchedule } from '../../../src/api/planSchedule'
import type { Account } from '../../accounts/account'
import { ApiError, fail } from '../../input/apiError'
import { findInstrument } from '../../market/instruments'
import { pricingDay, publishedOn } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { StoredExecution, StoredPlan } from '../../schema/plans'
import type { Entry } from '../../schema/trades'
import { calendarOf, requireHolding, unitsFor } from '../holding'
import { sendNotification } from '../messages/messages'
import { bookOrder, publishedNetValue } from '../trades/pending'
import { previewEntry } from '../trades/preview'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { usualFunding } from '../trades/usualFunding'
import { tryBooking } from '../tryBooking'
import { amountsOn, nextDateOf } from './planRecord'
import { nextExecution } from './schedule'

/** The date of the transaction. If the execution was undone and is repeated, that of the deleted transaction. */
export const bookingDay = ({ booked, scheduled_date }: StoredExecution) => booked?.date ?? scheduled_date

/** When the payer was charged: on the scheduled day, but not before the plan existed. */
function orderedAt({ create_time = '', scheduled_date }: StoredExecution): string {
  const dayStart = momentInChina(scheduled_date, '00:00').toISOString()
  return create_time > dayStart ? create_time : dayStart
}

/** Purchases and deposits. Their amount includes the fee. */
export const isIncoming = (type: RecurringPlanType) => type === 'buy' || type === 'deposit'

/** The amount, quantity and fee of an execution at a price. Custom assets have no price and no quantity. */
export function sizeAt(execution: StoredExecution, holding: Holding, price: number | null) {
  if (execution.booked) {
    const { quantity, amount, fee } = execution.booked
    return { quantity, amount, fee }
  }
  const { fee_mode, fee_value, invest_mode, type } = execution
  const rate = fee_mode === 'percent' ? fee_value / 100 : 0
  const fixed = fee_mode === 'fixed' ? fee_value : 0
  if (invest_mode === 'fixed_quantity') {
    const quantity = execution.quantity ?? 0
    const net = quantity * (price ?? 0)
    const fee = round(fixed + net * rate, 2)
    return { quantity, fee, amount: round(isIncoming(type) ? net + fee : net, 2) }
  }
  const amount = execution.amount ?? 0
  const fee = isIncoming(type)
    ? round(fixed + amount - round(amount / (1 + rate), 2), 2)
    : round(fixed + amount * rate, 2)
  if (fee >= amount) fail(422, '手续费须小于金额')
  if (!price) return { quantity: 0, fee, amount }
  const quantity = unitsFor(holding, isIncoming(type) ? amount - fee : amount, price)
  return { quantity, fee, amount: isIncoming(type) ? amount : round(quantity * price, 2) }
}

/** Creates the transaction; undefined while its price isn't published. */
function book(account: Account, execution: StoredExecution): Entry | undefined {
  const holding = requireHolding(account, execution.asset_id)
  const { type } = execution
  const date = bookingDay(execution)
  // A redone execution is paid as before, even if the holding's payment account has changed.
  const { cash_link_mode } = execution.booked ?? {}
  const paid = cash_link_mode ? { ...holding, linked_asset_id: null, cash_link_mode } : holding
  const funding = usualFunding(account, paid, execution.linked_asset_id)
  if (cash_link_mode === 'cash' && !funding.cash_account_id) fail(422, '现金账户已停用，请先重新打开')
  const remark = execution.remark || '定投'
  if (!findInstrument(holding.system_asset_id)) {
    const { amount, fee } = sizeAt(execution, holding, null)
    const money = { original_amount: amount, original_fee: fee }
    const draft = readEntry(account, {
      asset_id: holding.id,
      type: isIncoming(type) ? 'buy' : 'sell',
      date,
      remark,
      ...money,
    })
    previewEntry(account, draft, funding)
    return recordEntry(account, draft, funding)
  }
  const price = execution.price ?? publishedNetValue(account, holding, date)
  if (!price) return undefined
  // When it was first booked, the payment was removed from the correction of a card or cash account. The quantity that
  // was stated for a money-market fund still includes it.
  const isRedone = execution.booked !== undefined || execution.status === 'executed'
  const isPaidByFund = Boolean(account.book.holding(String(funding.linked_asset_id))?.system_asset_id)
  return bookOrder(account, {
    asset_id: holding.id,
    direction: isIncoming(type) ? 'buy' : 'sell',
    nav_date: date,
    price,
    remark,
    ...sizeAt(execution, holding, price),
    proceeds: execution.booked?.amount,
    linked_asset_id: null,
    cash_account_id: null,
    ...(funding as object),
    ...((!isRedone || isPaidByFund) && { ordered_at: orderedAt(execution) }),
    ...(holding.is_hk_connect && { exchange_rate: execution.exchange_rate }),
  })
}

/** Runs an execution. If that fails, the result contains the reason. */
export function execute(account: Account, execution: StoredExecution): StoredExecution {
  const tried = attempt(account, execution)
  account.put('plan_executions', execution.id, tried)
  return tried
}

function attempt(account: Account, execution: StoredExecution): StoredExecution {
  try {
    const entry = account.transaction(() => book(account, execution))
    if (!entry) return { ...execution, status: 'pending' }
    // A redone transaction keeps its position among those of the day, and so does the linked one in its payment
    // account, unless its time was changed to put it before a correction.
    const { create_time } = execution.booked ?? {}
    const payment = account.book.entry(entry.linked_transaction_id ?? '')
    if (create_time) account.book.saveEntry({ ...entry, create_time })
    if (create_time && payment && payment.create_time === entry.create_time) {
      account.book.saveEntry({ ...payment, create_time })
    }
    return { ...execution, status: 'executed', transaction_id: entry.id }
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    return { ...execution, status: 'failed', failure_reason: error.message }
  }
}

/**
 * Runs an execution in the background and notifies the user. The notification is dated to the day on which the price
 * was published.
 */
function executeAndNotify(account: Account, execution: StoredExecution): void {
  const { plan_id, scheduled_date, schedule } = execution
  const { status, transaction_id, failure_reason } = execute(account, execution)
  const isDone = status === 'executed'
  // Users who switched off these notifications still get those about failures.
  if (status === 'pending' || (isDone && account.setting('notify_recurring_plan') === false)) return
  const holding = requireHolding(account, execution.asset_id)
  const instrument = findInstrument(holding.system_asset_id)
  const name = account.book.nameOf(holding)
  // Names the schedule, as a holding may have several plans on one day.
  const run = `「${name}」${scheduled_date} 的${schedule ?? ''}定投`
  sendNotification(account, {
    date: instrument ? publishedOn(instrument, pricingDay(instrument, scheduled_date)) : scheduled_date,
    about: `${status} ${plan_id}`,
    ...(isDone
      ? { title: '定投已执行', content: `${run}已执行，并记入交易。` }
      : { title: '定投未能执行', content: `${run}未能执行：${failure_reason}。`, type: 'important' }),
    ...(isDone
      ? { page: '/subpages/transaction/detail/detail', params: { id: transaction_id! } }
      : { page: '/subpages/transaction/recurring-records', params: { plan_id } }),
  })
}

function runOnce(account: Account, plan: StoredPlan, date: string) {
  const holding = requireHolding(account, plan.asset_id)
  const { amount, fee_value, exchange_rate } = amountsOn(holding, plan, date)
  const next_execute_date = nextExecution(plan, shiftDays(date, 1), calendarOf(holding))
  account.put('recurring_plans', plan.id, { ...plan, last_date: date, next_execute_date })
  executeAndNotify(account, {
    id: account.newId(),
    plan_id: plan.id,
    asset_id: plan.asset_id,
    type: plan.type,
    invest_mode: plan.invest_mode,
    scheduled_date: date,
    create_time: account.clock.now().toISOString(),
    schedule: formatPlanSchedule(plan),
    status: 'pending',
    amount: amount === null ? null : Number(amount),
    quantity: plan.quantity,
    fee_mode: plan.fee_mode ?? 'fixed',
    fee_value: Number(fee_value ?? 0),
    exchange_rate,
    price: null,
    linked_asset_id: plan.linked_asset_id ?? null,
    transaction_id: null,
    failure_reason: null,
    remark: plan.remark ?? '',
  })
}

/** The date on which `executeWaiting` last ran. New prices are only published once a day. */
const completedOn = new WeakMap<Account, string>()

/** Runs the executions that wait for their price, once a day. */
export function executeWaiting(account: Account): void {
  const { today } = account
  if (completedOn.get(account) === today) return
  for (const execution of account.list('plan_executions')) {
    if (execution.status !== 'pending') continue
    tryBooking(account, `plan_executions ${execution.id}`, () => executeAndNotify(account, execution))
  }
  completedOn.set(account, today)
}

/** The assets that a plan takes money from and brings money to. */
function moneyFlow({ type, asset_id, linked_asset_id }: StoredPlan, holding: Holding | undefined) {
  const payer = linked_asset_id ?? holding?.linked_asset_id
  return isIncoming(type) ? { from: payer, to: asset_id } : { from: asset_id, to: payer }
}

/**
 * The executions that are due by today. Each one sets its plan's next date. An execution that uses money from another
 * one on the same day, e.g. a salary, comes after that.
 */
export function dueExecutions(account: Account) {
  const due = account.list('recurring_plans').flatMap((plan) => {
    const holding = account.book.holding(plan.asset_id)
    const date = plan.status === 'active' && nextDateOf(plan, holding)
    if (!date || date > account.today) return []
    const record = `recurring_plans ${plan.id}`
    return { date, record, ...moneyFlow(plan, holding), book: () => runOnce(account, plan, date) }
  })
  const paidIn = new Set(due.map(({ date, to }) => `${date} ${to}`))
  const isWaiting = ({ date, from }: (typeof due)[number]) => Boolean(from) && paidIn.has(`${date} ${from}`)
  return [...due.filter((one) => !isWaiting(one)), ...due.filter(isWaiting)]
}
