import { daysBetween } from '../../../src/api/days'
import { isClose, round } from '../../../src/api/numbers'
import { maxDeletedAtOnce, type BatchDeleted } from '../../../src/api/trades'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readDate, type Body } from '../../input/body'
import { exchangeRate } from '../../market/currencies'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { settlementCurrency } from '../display'
import { correctRecord } from '../dividends/holdingDividends'
import { isOpeningBaseline } from '../entryEffects'
import { requireHolding, touch } from '../holding'
import { removeMovement } from '../liabilities/liabilities'
import type { Valuation } from '../valuation'
import { movedMoney, settledIn, statedAmount } from './amounts'
import { paymentEntries } from './latePayments'
import { readEntry } from './readEntry'
import { createCounterpart, saveAllChecked, saveChecked, withPayment, type Funding } from './recording'

/** The fields of an entry without a linked entry in another asset. */
const unlinked = { linked_role: null, linked_asset_id: null, linked_transaction_id: null }

export function requireEntry({ book }: Account, id: string): Entry {
  return book.entry(id) ?? fail(404, '交易不存在或已删除')
}

/**
 * Keeps both stored amounts if the user hasn't changed the money, as calculating them again could change them by a
 * cent. For Hong Kong Connect, the form shows CNY, even if the trade was paid in HKD.
 */
function unchangedMoney(
  before: Entry,
  body: Body,
  own: 'original_amount' | 'original_fee',
  cny: 'amount' | 'fee',
) {
  const { [own]: inOwn, [cny]: inCny, exchange_rate: rate } = before
  const sent = own in body ? Number(body[own]) : (inOwn ?? 0)
  const isSameInCny =
    rate && body.settlement_currency === 'CNY' && round(sent * rate, 2) === round(inCny ?? 0, 2)
  if (cny in body || !(isClose(sent, inOwn ?? 0) || isSameInCny)) return {}
  return { [own]: inOwn, [cny]: inCny }
}

/**
 * Converts the gross amount of a dividend from the currency in which the holding is settled now to the one at the
 * time of the dividend. Without a stored gross amount, the form shows the net amount; if the user doesn't change it,
 * no gross amount is stored.
 */
function notedGross(holding: Holding, before: Entry, { gross_amount: typed, original_amount }: Entry) {
  const { gross_amount, settlement_currency, exchange_rate: rate } = before
  const wasConnect = settlement_currency === 'CNY'
  const isAsShown = isClose(typed ?? 0, statedAmount(holding, before))
  const isGrossUnknown =
    before.sub_type === 'cash' && !gross_amount && original_amount === before.original_amount
  if (isGrossUnknown && isAsShown) return gross_amount
  if (!typed || !rate || wasConnect === holding.is_hk_connect) return typed
  if (gross_amount && isAsShown) return gross_amount
  return round(wasConnect ? typed * rate : typed / rate, 2)
}

/**
 * Whether the entry uses the official exchange rate of its day. If so, it gets a new rate when its date changes; a
 * broker's rate stays.
 */
function hasRateOfDay({
  date,
  exchange_rate,
  original_currency,
  settlement_currency,
  ...money
}: Entry): boolean {
  const rate = exchangeRate(original_currency ?? 'CNY', date)
  const value = (money.original_amount ?? 0) * rate
  return (
    settlement_currency !== 'CNY' && exchange_rate === rate && Math.abs((money.amount ?? 0) - value) < 0.01
  )
}

const maxDaysUntilPaid = 20

/** The account that received a cash dividend, even if the user has changed it to a reinvested one since. */
export const paidInto = ({ sub_type, linked_asset_id, cash_account_id, paid_into }: Entry) =>
  sub_type === 'cash' ? { linked_asset_id, cash_account_id } : paid_into

/** The account that received a cash dividend, if it still exists. */
export function formerAccount(account: Account, dividend: Entry): Funding {
  const { linked_asset_id, cash_account_id } = paidInto(dividend) ?? {}
  return {
    linked_asset_id: account.book.holding(linked_asset_id ?? '')?.id,
    cash_account_id: account.get('cash_accounts', cash_account_id)?.id,
  }
}

function withChange(account: Account, holding: Holding, before: Entry, body: Body) {
  const { asset_id, type, date } = before
  const {
    original_amount,
    original_fee,
    price,
    exchange_rate,
    amount: _amount,
    fee: _fee,
    ...others
  } = before
  // For Hong Kong Connect, the amount in CNY is what was paid, so it doesn't depend on the date.
  const hasOwnRate = holding.is_hk_connect || !hasRateOfDay(before)
  const needsNewRate = 'date' in body && readDate(body.date) !== date && !hasOwnRate
  const changed = {
    ...others,
    ...('original_price' in body || needsNewRate ? {} : { price }),
    ...(needsNewRate ? { original_amount, original_fee } : { exchange_rate }),
    ...body,
    ...(!needsNewRate && {
      ...unchangedMoney(before, body, 'original_amount', 'amount'),
      ...unchangedMoney(before, body, 'original_fee', 'fee'),
    }),
    asset_id,
    type,
  }
  const read = readEntry(account, changed, before)
  const isPaidInCny = before.settlement_currency === 'CNY' && body.settlement_currency === 'CNY'
  // If the date was moved by more days than a payment can take, the entry belongs to another dividend.
  const isMoved = Math.abs(daysBetween(date, read.date)) > maxDaysUntilPaid
  return {
    ...before,
    ...(isPaidInCny && type !== 'dividend' ? withRateOfTrade(before, read) : read),
    create_time: before.create_time,
    update_time: read.create_time,
    id: before.id,
    settlement_currency: before.settlement_currency ?? null,
    ...('gross_amount' in body && { gross_amount: notedGross(holding, before, read) }),
    ...(type === 'dividend' && { dividend_id: isMoved ? null : before.dividend_id }),
    is_automatic: read.date === date && hasSameFigures(before, read) ? before.is_automatic : undefined,
  }
}

const hasSameFigures = (before: Entry, entry: Entry) =>
  (['quantity', 'original_price', 'amount', 'fee', 'gross_amount'] as const).every(
    (key) => round((entry[key] ?? 0) - (before[key] ?? 0), 4) === 0,
  )

/**
 * The exchange rate of a Hong Kong Connect trade follows from its price, quantity and amount in CNY. If the user
 * corrects one of them, it must be calculated again, or the cost in HKD would keep the error.
 */
function withRateOfTrade(before: Entry, entry: Entry): Entry {
  const { type, quantity, original_price, amount, fee } = entry
  const traded = (amount ?? 0) - (type === 'buy' ? (fee ?? 0) : 0)
  const value = (quantity ?? 0) * (original_price ?? 0)
  if (hasSameFigures(before, entry) || traded <= 0 || value <= 0) return entry
  const rate = traded / value
  return {
    ...entry,
    exchange_rate: rate,
    original_amount: amount! / rate,
    original_fee: (fee ?? 0) / rate,
    price: original_price! * rate,
  }
}

/** Updates the payment of a trade: the linked entry in another asset, or the cash entry. */
function changeMoney(account: Account, holding: Holding, entry: ReturnType<typeof withChange>) {
  const { book } = account
  const counterpart = book.entry(entry.linked_transaction_id ?? '')
  if (counterpart) {
    const payer = requireHolding(account, counterpart.asset_id)
    const changed = createCounterpart(
      account,
      settledIn(holding, settlementCurrency(payer)),
      entry,
      payer.id,
      counterpart.id,
    )
    const { date, create_time } = counterpart
    const payment = { ...changed, create_time, update_time: entry.update_time }
    // The payment may have another date than the trade, e.g. for an order of a weekend.
    const isMoved = entry.date !== book.entry(entry.id)!.date
    saveAllChecked(account, isMoved ? paymentEntries(book, entry, payment) : [{ ...payment, date }])
  }
  for (const cash of book.cash.entriesOf(entry.id)) {
    const change = { ...movedMoney(settledIn(holding, cash.currency), entry), entry_date: entry.date }
    book.cash.saveEntry({ ...cash, ...change })
  }
}

/** Changes an entry and its payment. */
export function changeEntry(account: Account, id: string, body: Body): Entry {
  const { book } = account
  const before = requireEntry(account, id)
  if (before.type === 'initial' || before.type === 'calibration') fail(422, '基准点不能修改')
  if (before.linked_role === 'counterpart') fail(422, '这笔由关联交易生成，请修改对应的交易')
  if (before.liability_id) fail(422, '这笔由还款生成，请在负债详情里修改')
  const holding = requireHolding(account, before.asset_id)
  const entry = withChange(account, holding, before, body)
  const isSameDividend = entry.type === 'dividend' && entry.dividend_id === before.dividend_id
  if (isSameDividend) correctRecord(account, holding, before, entry)
  if (entry.sub_type === 'reinvest') {
    // A reinvested dividend moves no money.
    removeMoney(account, before)
    book.saveEntry({ ...entry, ...unlinked, cash_account_id: null, paid_into: paidInto(before) })
    touch(account, entry.asset_id)
    return entry
  }
  if (before.paid_into) {
    // A reinvested dividend that is changed back to cash returns to its former account.
    const { paid_into, ...dividend } = entry
    const paid = withPayment(account, holding, dividend, formerAccount(account, before), paid_into)
    book.saveEntry(paid)
    touch(account, paid.asset_id)
    return paid
  }
  changeMoney(account, holding, entry)
  // The app has asked the user before selling more units than held, so that is accepted. A negative balance isn't.
  if (holding.system_asset_id) {
    book.saveEntry(entry)
    touch(account, entry.asset_id)
  } else saveChecked(account, entry)
  return entry
}

/**
 * Warns about unintended effects of an edit: a sale exceeds the quantity held on its day, or the trade was moved
 * across a baseline of the quantity.
 */
export function anchorWarning(before: Entry, entry: Entry, held: Valuation, now: Valuation): string | null {
  const missing = round(now.missing - held.missing, 4)
  if (missing > 0)
    return `这样一来，卖出比当时持有的多 ${missing} 份，现在的份额可能不对。请核对买入和卖出的日期与份额，或重新校准。`
  const { quantityBaselineDate: baseline } = now
  if (!baseline || entry.type === 'adjustment' || held.quantity === now.quantity) return null
  const unitsOf = ({ type, quantity }: Entry) => (type === 'sell' ? -1 : 1) * (quantity ?? 0)
  const unasked = round(now.quantity - held.quantity - (unitsOf(entry) - unitsOf(before)), 4)
  if (!unasked) return null
  const reason =
    unasked * unitsOf(entry) > 0
      ? `${baseline} 录入或校准的份额可能已经包含这笔，现在它又计入了一次`
      : `这笔移到了 ${baseline} 录入或校准之前，不再计入现在的份额`
  return `${reason}：份额从 ${round(held.quantity, 4)} 变为 ${round(now.quantity, 4)}。如果不对，请重新校准。`
}

/** Deletes the payment of a trade: its cash entries, or the linked entry in another asset. */
export function removeMoney(account: Account, entry: Entry) {
  const { book } = account
  for (const cash of book.cash.entriesOf(entry.id)) book.cash.removeEntry(cash)
  const counterpart = book.entry(entry.linked_transaction_id ?? '')
  if (!counterpart) return
  book.removeEntry(counterpart.id)
  touch(account, counterpart.asset_id)
}

/** Makes the linked entry in another holding independent, so that it remains when this entry is deleted. */
export function releaseCounterpart({ book }: Account, { linked_transaction_id }: Entry): void {
  const counterpart = book.entry(linked_transaction_id ?? '')
  if (counterpart) book.saveEntry({ ...counterpart, ...unlinked })
}

const findRepayment = (account: Account, id: string) =>
  account.list('liability_movements').find(({ payment_id }) => payment_id === id)

/** Deletes an entry and everything that was created with it. */
export function removeEntry(account: Account, id: string): void {
  const { book } = account
  const entry = requireEntry(account, id)
  if (entry.type === 'initial') fail(422, '初始持仓交易是资产的初始记录，不允许删除')
  const repayment = entry.liability_id && findRepayment(account, id)
  if (repayment) return removeMovement(account, repayment.id)
  removeMoney(account, entry)
  book.removeEntry(entry.id)
  if (isOpeningBaseline(entry)) keepDividends(account, entry.asset_id)
  touch(account, entry.asset_id)
}

/**
 * Keeps the amounts of automatic dividends from now on. Called when a baseline makes it uncertain how many units were
 * held before.
 */
export function keepDividends({ book }: Account, holdingId: string) {
  const automatic = book.entries(holdingId).filter(({ is_automatic }) => is_automatic)
  book.saveEntries(automatic.map((entry) => ({ ...entry, is_automatic: undefined })))
}

/** Deletes many entries. Those that don't exist or can't be deleted are skipped and returned. */
export function removeMany(account: Account, ids: unknown): BatchDeleted {
  if (!Array.isArray(ids) || !ids.length || ids.length > maxDeletedAtOnce)
    fail(422, `一次最多删除 ${maxDeletedAtOnce} 笔`)
  const deletedCounts = { deleted: 0, simple_deleted: 0, pending_deleted: 0 }
  const skipped: unknown[] = []
  for (const id of new Set(ids.map(String))) {
    const entry = account.book.entry(id)
    if (entry && entry.type !== 'initial') {
      removeEntry(account, id)
      deletedCounts[entry.is_simple ? 'simple_deleted' : 'deleted'] += 1
    } else if (account.get('pending_transactions', id)) {
      account.remove('pending_transactions', id)
      deletedCounts.pending_deleted += 1
    } else skipped.push(id)
  }
  return { ...deletedCounts, skipped }
}

/** Deletes only the payment of a trade: the linked entry in another asset. */
export function removeCounterpart(account: Account, id: string): void {
  const { book } = account
  const entry = requireEntry(account, id)
  const counterpart = book.entry(entry.linked_transaction_id ?? '') ?? fail(404, '没有关联的交易')
  book.removeEntry(counterpart.id)
  book.saveEntry({ ...entry, ...unlinked })
  touch(account, counterpart.asset_id)
}
