import { newestFirst } from '../../../src/api/days'
import type { RecurringRecord, RecurringRecordPage } from '../../../src/api/plans'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readDate, readNumber, readText, type Body } from '../../input/body'
import { rangeOf } from '../../input/paging'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { StoredExecution } from '../../schema/plans'
import type { Entry } from '../../schema/trades'
import { requireHolding } from '../holding'
import { changeEntry, removeEntry } from '../trades/editing'
import { publishedNetValue } from '../trades/pending'
import { bookingDay, execute, isIncoming, sizeAt } from './executions'

const requireExecution = (account: Account, id: unknown): StoredExecution =>
  account.get('plan_executions', id) ?? fail(404, '定投记录不存在')

const tradeOf = ({ book }: Account, { transaction_id }: StoredExecution) => book.entry(transaction_id ?? '')

/** If the user has deleted the transaction, the execution counts as undone. */
export const statusOf = (account: Account, execution: StoredExecution) =>
  execution.status === 'executed' && execution.transaction_id && !tradeOf(account, execution)
    ? 'revoked'
    : execution.status

function executionRecord(account: Account, execution: StoredExecution): RecurringRecord {
  const {
    remark: _remark,
    linked_asset_id: _linked,
    booked: _booked,
    schedule: _schedule,
    create_time: _created,
    ...rest
  } = execution
  const status = statusOf(account, execution)
  const trade = tradeOf(account, execution)
  const holding = requireHolding(account, execution.asset_id)
  const amount = trade?.original_amount ?? execution.amount ?? execution.booked?.amount ?? null
  const currency = holding.original_currency
  return {
    ...rest,
    status,
    date: trade?.date ?? execution.scheduled_date,
    amount,
    original_amount: amount,
    quantity: trade?.quantity ?? execution.quantity ?? execution.booked?.quantity ?? null,
    price: trade?.original_price ?? execution.price,
    transaction_id: trade?.id ?? null,
    can_unrevoke: status === 'revoked',
    asset_name: account.book.nameOf(holding),
    asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
    asset_type: holding.type,
    portfolio_name: account.get('portfolios', holding.portfolio_id)?.name ?? '',
    is_hk_connect: holding.is_hk_connect,
    original_currency: currency,
    exchange_rate: confirmedRate(account, execution),
  }
}

/** The rate at which an execution's amount is shown and edited in CNY. */
const confirmedRate = (account: Account, execution: StoredExecution): number =>
  tradeOf(account, execution)?.exchange_rate ??
  execution.exchange_rate ??
  exchangeRate(requireHolding(account, execution.asset_id).original_currency, account.today)

/** Newest first. */
export function executionPage(account: Account, params: Record<string, unknown>): RecurringRecordPage {
  const { status = 'all', type = 'all', portfolio_id } = params
  const isInPortfolio = (holding: Holding | undefined) =>
    holding !== undefined && (!portfolio_id || holding.portfolio_id === portfolio_id)
  const matches = (execution: StoredExecution) =>
    (status === 'all' || statusOf(account, execution) === status) &&
    (type === 'all' || execution.type === type) &&
    isInPortfolio(account.book.holding(execution.asset_id)) &&
    (['plan_id', 'transaction_id', 'asset_id'] as const).every(
      (key) => !params[key] || execution[key] === params[key],
    )
  const latest = account
    .list('plan_executions')
    .reverse()
    .filter(matches)
    .sort(newestFirst(({ scheduled_date }) => scheduled_date))
  return {
    items: rangeOf(latest, params).map((execution) => executionRecord(account, execution)),
    total: latest.length,
  }
}

/** Changes the amount or quantity of an execution. Date, price and remark stay. */
export function correctExecution(account: Account, id: string, body: Body): void {
  const before = requireExecution(account, id)
  const trade = tradeOf(account, before)
  if (before.status !== 'pending' && !trade) fail(422, '没有关联交易，请在交易记录中修改')
  const field = before.invest_mode === 'fixed_quantity' ? 'quantity' : 'amount'
  const value = readNumber(body[field], '数值') ?? 0
  if (value <= 0) fail(422, field === 'quantity' ? '请输入有效的定投份额' : '请输入有效的定投金额')
  const failure_reason = readText(body.remark, '编辑原因', 30).trim() || before.failure_reason
  const changed = { ...before, [field]: value, failure_reason, booked: undefined }
  const size = sizeAt(changed, requireHolding(account, before.asset_id), trade?.original_price ?? null)
  // If only the reason was changed, the transaction stays as it is, with the user's own corrections.
  if (trade && value !== (field === 'quantity' ? trade.quantity : trade.original_amount)) {
    const { quantity, amount, fee } = size
    changeEntry(account, trade.id, { quantity, original_amount: amount, original_fee: fee })
  }
  account.put('plan_executions', id, changed)
}

/** The transaction's data, including the user's corrections, with which it is restored if the execution is redone. */
function bookedData({ invest_mode, ...before }: StoredExecution, trade: Entry): Partial<StoredExecution> {
  const transaction = {
    date: trade.date,
    create_time: trade.create_time,
    quantity: trade.quantity ?? 0,
    amount: trade.original_amount ?? 0,
    fee: trade.original_fee ?? 0,
    cash_link_mode: trade.cash_account_id ? ('cash' as const) : ('none' as const),
  }
  return {
    booked: transaction,
    ...(invest_mode === 'fixed_quantity'
      ? { quantity: transaction.quantity }
      : { amount: transaction.amount }),
    price: trade.original_price ?? before.price,
    linked_asset_id: trade.linked_asset_id ?? null,
    exchange_rate: trade.exchange_rate,
    remark: trade.remark ?? before.remark,
  }
}

/** Undoes an execution: deletes its transaction, and returns the money. */
export function revokeExecution(account: Account, id: string, body: Body): void {
  const before = requireExecution(account, id)
  if (before.status !== 'executed' && before.status !== 'pending') fail(422, '这笔定投不能撤销')
  const trade = tradeOf(account, before)
  const reason = [readText(body.reason, '撤销原因'), readText(body.remark, '补充说明', 30).trim()]
  if (trade) removeEntry(account, trade.id)
  account.put('plan_executions', id, {
    ...before,
    status: 'revoked',
    ...(trade && bookedData(before, trade)),
    transaction_id: null,
    failure_reason: reason.filter(Boolean).join('：') || null,
  })
}

/** Redoes an undone execution. Returns false if the user has recorded the trade manually meanwhile. */
export function restoreExecution(account: Account, id: string): boolean {
  const before = requireExecution(account, id)
  if (statusOf(account, before) !== 'revoked') fail(422, '这笔定投没有撤销')
  const exchange_rate = confirmedRate(account, before)
  const execution: StoredExecution = {
    ...before,
    transaction_id: null,
    failure_reason: null,
    exchange_rate,
  }
  if (sameTrade(account, execution)) {
    account.put('plan_executions', id, { ...execution, status: 'executed' })
    return false
  }
  refuseFailure(execute(account, execution))
  return true
}

export function rerunExecution(account: Account, id: string, body: Body): RecurringRecord {
  const before = requireExecution(account, id)
  if (before.status !== 'failed' && before.status !== 'skipped') fail(422, '这笔定投不需要恢复')
  const scheduled_date = readDate(body.date, '定投日期')
  if (scheduled_date > account.today) fail(422, '定投日期不能晚于今天')
  const price = readNumber(body.price, '价格') ?? null
  if (price !== null && price <= 0) fail(422, '请输入有效价格')
  const field = before.invest_mode === 'fixed_quantity' ? 'quantity' : 'amount'
  const value = readNumber(body[field], '数值') ?? 0
  if (value <= 0) fail(422, '请输入有效金额')
  const fee = readNumber(body.fee, '手续费')
  const plan = account.get('recurring_plans', before.plan_id)
  const execution: StoredExecution = {
    ...before,
    scheduled_date,
    price,
    [field]: value,
    // The user may have chosen another payment account because of the failure.
    linked_asset_id: plan ? (plan.linked_asset_id ?? null) : before.linked_asset_id,
    failure_reason: null,
    exchange_rate: confirmedRate(account, before),
    ...(fee !== undefined && { fee_mode: 'fixed', fee_value: fee }),
  }
  const isDateTaken = account
    .list('plan_executions')
    .some(
      (other) =>
        other.id !== id &&
        other.plan_id === before.plan_id &&
        other.scheduled_date === scheduled_date &&
        statusOf(account, other) !== 'revoked',
    )
  if (isDateTaken) fail(409, '该日期已有同一计划的定投记录')
  if (sameTrade(account, execution)) fail(409, '该日期已有同方向交易')
  const run = execute(account, execution)
  refuseFailure(run)
  return executionRecord(account, run)
}

/** Throws if the execution failed, so that the request is rolled back. */
function refuseFailure({ status, failure_reason }: StoredExecution) {
  if (status === 'failed') fail(422, failure_reason ?? '未能执行')
}

export function priceOfRerun(account: Account, id: string, date: unknown): number | null {
  const holding = requireHolding(account, requireExecution(account, id).asset_id)
  return publishedNetValue(account, holding, readDate(date)) ?? null
}

/** An equal transaction on the same day that doesn't belong to an execution. */
function sameTrade(account: Account, execution: StoredExecution): Entry | undefined {
  const { asset_id, type, amount, quantity } = execution
  const date = bookingDay(execution)
  const transactionIds = new Set(account.list('plan_executions').map(({ transaction_id }) => transaction_id))
  const isClose = (one: number | null, other: number | null | undefined) =>
    one !== null && Math.abs(one - (other ?? 0)) < 0.01
  return account.book
    .entries(asset_id)
    .find(
      (entry) =>
        entry.date === date &&
        entry.type === (isIncoming(type) ? 'buy' : 'sell') &&
        entry.linked_role !== 'counterpart' &&
        !transactionIds.has(entry.id) &&
        (execution.invest_mode === 'fixed_quantity'
          ? isClose(quantity, entry.quantity)
          : isClose(amount, entry.original_amount)),
    )
}
