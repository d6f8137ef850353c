import { oldestFirst } from '../../../src/api/days'
import type {
  Liability,
  LiabilityPayload,
  LiabilityTransaction,
  LiabilityType,
} from '../../../src/api/liabilities'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readInteger, readNumber, readText, type Body } from '../../input/body'
import { exchangeRate, isCurrency } from '../../market/currencies'
import type { StoredLiability, StoredMovement } from '../../schema/liabilities'
import { mainCurrency, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { releasePayment, removePayment, renamePayment, savePayment } from './payment'

const types: LiabilityType[] = [
  'mortgage',
  'car_loan',
  'credit_card',
  'consumer_loan',
  'personal_loan',
  'other',
]

export const requireLiability = (account: Account, id: unknown): StoredLiability =>
  account.get('liabilities', id) ?? fail(404, '负债不存在或已删除')

export const movementsOf = (account: Account, id: string): StoredMovement[] =>
  account.list('liability_movements').filter(({ liability_id }) => liability_id === id)

export interface Debt {
  owed: number
  settled: boolean
  /**
   * Each change of the debt, e.g. a repayment, and the outstanding amount after it. Changes of one day are in the
   * order in which they were recorded.
   */
  steps: { movement: StoredMovement; amount: number; interest: number; owed: number }[]
  overpaid: boolean
}

export const monthlyInterest = (owed: number, annual_rate: number | null) =>
  round((owed * (annual_rate ?? 0)) / 12, 2)

function replayMovements(movements: StoredMovement[]): Debt {
  let owed = 0
  let settled = false
  let overpaid = false
  const byDate = movements.toSorted(oldestFirst(({ txn_date }) => txn_date))
  const steps = byDate.map((movement) => {
    const { txn_type, annual_rate } = movement
    const amount = txn_type === 'close' ? owed : movement.amount
    const interest = annual_rate ? monthlyInterest(owed, annual_rate) : movement.interest_amount
    const paidBack = txn_type === 'close' || txn_type === 'repayment'
    owed = round(paidBack ? owed - amount + interest : owed + amount, 2)
    if (owed < 0) overpaid = true
    settled = owed === 0 && (settled || paidBack)
    return { movement, amount, interest, owed }
  })
  return { owed, settled, steps, overpaid }
}

export const debtOf = (account: Account, id: string) => replayMovements(movementsOf(account, id))

/** All debts, including closed ones, in the order in which they were recorded. */
export function listDebts(account: Account): { liability: StoredLiability; debt: Debt }[] {
  const movements = groupBy(account.list('liability_movements'), ({ liability_id }) => liability_id)
  return account
    .list('liabilities')
    .map((liability) => ({ liability, debt: replayMovements(movements.get(liability.id) ?? []) }))
}

export function liabilityRecords(account: Account): Liability[] {
  const { today } = account
  const display = mainCurrency(account)
  const portfolio_id = listPortfolios(account)[0]?.id ?? ''
  return listDebts(account).map(({ liability, debt: { owed, settled } }) => {
    const { create_time: _time, ...rest } = liability
    const { original_currency } = rest
    const cny = round(owed * exchangeRate(original_currency, today), 2)
    return {
      ...rest,
      status: settled ? 'closed' : 'active',
      outstanding_amount: owed,
      cny_amount: cny,
      display_currency: display,
      display_outstanding_amount: toDisplayCurrency(display, { own: owed, cny }, liability, today),
      portfolio_id,
    }
  })
}

export const liabilityRecord = (account: Account, stored: StoredLiability): Liability =>
  liabilityRecords(account).find(({ id }) => id === stored.id)!

/** Newest first. */
export function movementRecords(account: Account, id: string): LiabilityTransaction[] {
  const { original_currency } = requireLiability(account, id)
  return debtOf(account, id)
    .steps.map(({ movement, amount, interest, owed }): LiabilityTransaction => {
      const { payment_id, liability_id: _liability, annual_rate: _rate, ...rest } = movement
      const payer = account.book.holding(account.book.entry(payment_id ?? '')?.asset_id ?? '')
      return {
        ...rest,
        amount,
        interest_amount: interest,
        original_currency,
        outstanding_after: owed,
        linked_counterpart: payer ? { asset_id: payer.id, asset_name: account.book.nameOf(payer) } : null,
      }
    })
    .reverse()
}

/** Validates a debt in a request. If rate, end date or description is missing, it stays unchanged. */
function readPayload(body: Body, before?: StoredLiability) {
  const name = readText(body.name, '名称', 50).trim()
  if (!name) fail(422, '请输入名称')
  const rate = 'annual_rate' in body ? readNumber(body.annual_rate, '年利率') : before?.annual_rate
  if (rate && (rate < 0 || rate > 10)) fail(422, '年利率无效')
  const end = 'end_date' in body ? body.end_date : before?.end_date
  return {
    name,
    liability_type: oneOf(body.liability_type, types, '负债类型'),
    repayment_day: readInteger(body.repayment_day, '还款日', 1, 31) ?? null,
    advance_days: readInteger(body.advance_days, '提前通知', -1, 7) ?? 1,
    annual_rate: rate || null,
    end_date: end ? readDate(end, '到期日期') : null,
    description:
      'description' in body ? readText(body.description, '备注').trim() : (before?.description ?? ''),
  } satisfies Record<keyof LiabilityPayload, unknown>
}

export function addLiability(account: Account, body: Body): StoredLiability {
  const principal = readNumber(body.principal, '贷款本金') ?? 0
  const owed = readNumber(body.outstanding_amount, '剩余应还本金') ?? principal
  if (principal <= 0) fail(422, '请输入有效的贷款本金')
  if (owed < 0) fail(422, '剩余应还本金不能为负')
  if (owed > principal) fail(422, '剩余应还本金不能大于贷款本金')
  const currency = body.original_currency ?? 'CNY'
  if (!isCurrency(currency)) fail(422, '不支持该币种')
  const start_date = readDate(body.start_date, '起始日期')
  if (start_date > account.today) fail(422, '起始日期不能晚于今天')
  const liability: StoredLiability = {
    id: account.newId(),
    ...readPayload(body),
    principal: round(principal, 2),
    original_currency: currency,
    start_date,
    create_time: account.clock.now().toISOString(),
  }
  account.put('liabilities', liability.id, liability)
  addMovement(account, liability.id, { txn_type: 'init', amount: round(owed, 2), txn_date: start_date })
  return liability
}

export function changeLiability(account: Account, id: string, body: Body): void {
  const before = requireLiability(account, id)
  const changed = { ...before, ...readPayload(body, before) }
  account.put('liabilities', id, changed)
  if (changed.name === before.name) return
  for (const { payment_id } of movementsOf(account, id)) {
    if (payment_id) renamePayment(account, payment_id, changed.name)
  }
}

export function removeLiability(account: Account, id: string): void {
  requireLiability(account, id)
  for (const { id: movement, payment_id } of movementsOf(account, id)) {
    if (payment_id) releasePayment(account, payment_id)
    account.remove('liability_movements', movement)
  }
  for (const plan of account.list('repayment_plans')) {
    if (plan.liability_id === id) account.remove('repayment_plans', plan.id)
  }
  account.remove('liabilities', id)
}

type MovementDraft = Pick<StoredMovement, 'txn_type' | 'amount' | 'txn_date'> & Partial<StoredMovement>

function addMovement(account: Account, liability_id: string, movement: MovementDraft): StoredMovement {
  const stored: StoredMovement = {
    id: account.newId(),
    liability_id,
    interest_amount: 0,
    create_time: account.clock.now().toISOString(),
    remark: '',
    payment_id: null,
    ...movement,
  }
  account.put('liability_movements', stored.id, stored)
  refuseOverpaid(account, liability_id)
  return stored
}

function refuseOverpaid(account: Account, liability_id: string) {
  if (debtOf(account, liability_id).overpaid) fail(422, '归还的本金超过剩余应还')
}

export interface Repayment {
  amount: number
  interest_amount: number
  annual_rate?: number | null
  txn_date: string
  remark: string
  linked_asset_id: string | null
}

export function readRepayment(account: Account, body: Body): Repayment {
  const amount = readNumber(body.amount, '还款金额') ?? 0
  const interest = readNumber(body.interest_amount, '利息') ?? 0
  const txn_date = readDate(body.txn_date, '还款日期')
  if (amount <= 0) fail(422, '请输入有效还款金额')
  if (interest < 0 || interest > amount) fail(422, '利息不能大于还款金额')
  if (txn_date > account.today) fail(422, '还款日期不能晚于今天')
  return {
    amount: round(amount, 2),
    interest_amount: round(interest, 2),
    txn_date,
    remark: readText(body.remark, '备注').trim(),
    linked_asset_id: body.linked_asset_id ? String(body.linked_asset_id) : null,
  }
}

/** Records a repayment, and the matching transfer from the asset that paid it. */
export function repay(account: Account, id: string, repayment: Repayment): StoredMovement {
  const liability = requireLiability(account, id)
  const { linked_asset_id, ...paid } = repayment
  if (debtOf(account, id).settled) fail(422, '该负债已结清')
  if (paid.txn_date < liability.start_date) fail(422, '还款日期不能早于起始日期')
  const payment_id = linked_asset_id
    ? savePayment(account, liability, linked_asset_id, { amount: paid.amount, date: paid.txn_date })
    : null
  return addMovement(account, id, { txn_type: 'repayment', ...paid, payment_id })
}

/**
 * Sets the outstanding amount and the principal. If both stay and there is no remark, nothing is added to the debt's
 * history.
 */
export function correctDebt(account: Account, id: string, body: Body): StoredMovement | undefined {
  const liability = requireLiability(account, id)
  const owed = readNumber(body.new_outstanding, '剩余应还') ?? -1
  const principal = readNumber(body.new_principal, '贷款本金') ?? liability.principal
  if (principal < 0) fail(422, '请输入有效的贷款本金金额')
  if (owed < 0) fail(422, '请输入有效的剩余应还金额')
  if (owed > principal) fail(422, '剩余应还不能大于贷款本金')
  const changed = { from: liability.principal, to: round(principal, 2) }
  const isChanged = changed.from !== changed.to
  account.put('liabilities', id, { ...liability, principal: changed.to })
  const amount = round(owed - debtOf(account, id).owed, 2)
  const remark = readText(body.remark, '备注').trim()
  if (!amount && !isChanged && !remark) return undefined
  return addMovement(account, id, {
    txn_type: 'adjust',
    amount,
    txn_date: account.today,
    remark,
    ...(isChanged && { principal: changed }),
  })
}

export function settleDebt(account: Account, id: string): void {
  requireLiability(account, id)
  if (debtOf(account, id).settled) fail(422, '该负债已结清')
  addMovement(account, id, { txn_type: 'close', amount: 0, txn_date: account.today })
}

const requireMovement = (account: Account, id: string): StoredMovement => {
  const movement = account.get('liability_movements', id) ?? fail(404, '记录不存在或已删除')
  return movement.txn_type === 'init' ? fail(422, '初始记录不能修改') : movement
}

export function changeMovement(account: Account, id: string, body: Body): void {
  const before = requireMovement(account, id)
  const liability = requireLiability(account, before.liability_id)
  const typed = readNumber(body.amount, '金额') ?? 0
  const txn_date = readDate(body.txn_date)
  // A correction that leaves the outstanding amount unchanged has an amount of 0.
  if (typed < 0 || (typed === 0 && before.amount !== 0)) fail(422, '请输入有效金额')
  // The calculated interest of an instalment may exceed its amount: the unpaid part was added to the debt.
  if (before.interest_amount > typed) fail(422, '金额不能小于其中的利息')
  if (txn_date > account.today) fail(422, '日期不能晚于今天')
  if (txn_date < liability.start_date) fail(422, '日期不能早于起始日期')
  // The user types the amount of a correction without its sign.
  const amount = round(before.amount < 0 ? -typed : typed, 2)
  const payment = account.book.entry(before.payment_id ?? '')
  if (payment) savePayment(account, liability, payment.asset_id, { amount, date: txn_date, before: payment })
  const remark = readText(body.remark, '备注').trim()
  account.put('liability_movements', id, { ...before, amount, txn_date, remark })
  refuseOverpaid(account, liability.id)
}

export function removeMovement(account: Account, id: string): void {
  const movement = requireMovement(account, id)
  const { payment_id, liability_id } = movement
  if (payment_id) removePayment(account, payment_id)
  restorePrincipal(account, movement)
  account.remove('liability_movements', id)
  refuseOverpaid(account, liability_id)
}

/**
 * Restores the principal when a correction is deleted. If a later correction changed it again, the principal stays;
 * deleting that correction, too, restores the value from before both.
 */
function restorePrincipal(account: Account, { id, liability_id, principal }: StoredMovement) {
  if (!principal) return
  const { from, to } = principal
  const liability = requireLiability(account, liability_id)
  const movements = movementsOf(account, liability_id)
  const index = movements.findIndex((movement) => movement.id === id)
  const next = movements.slice(index + 1).find((movement) => movement.principal)
  // Former versions also changed the principal without a movement. If one did so since, keep the principal.
  if ((next?.principal?.from ?? liability.principal) !== to) return
  if (next)
    account.put('liability_movements', next.id, { ...next, principal: { from, to: next.principal!.to } })
  else account.put('liabilities', liability_id, { ...liability, principal: from })
}
