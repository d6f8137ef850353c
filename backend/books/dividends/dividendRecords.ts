import { newestFirst, toDay } from '../../../src/api/days'
import type { DividendRecord, DividendRecordCreated } from '../../../src/api/dividends'
import { isClose, round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readNumber, readText, type Body } from '../../input/body'
import { exchangeRate, isCurrency } from '../../market/currencies'
import type { Holding } from '../../schema/assets'
import type { EnteredDividend, EnteredFigures } from '../../schema/dividends'
import type { Entry } from '../../schema/trades'
import { settlementCurrency } from '../display'
import { requireHolding } from '../holding'
import { movedMoney, statedAmount, statedMoney } from '../trades/amounts'
import { removeEntry } from '../trades/editing'
import { bookDividend } from './booking'
import {
  dividendId,
  holdingDividends,
  fromRecord,
  openDividends,
  receivedOf,
  removeRecord,
  saveRecord,
} from './holdingDividends'
import type { HoldingDividend } from './matching'

/** The dividends of one holding, newest first, including those for which the held quantity is unknown. */
export function dividendRecords(account: Account, holding: Holding): DividendRecord[] {
  const open = openDividends(account, holding).map(({ exDate, perUnit }): DividendRecord => ({
    ex_date: exDate,
    status: 'pending',
    cash_div_tax: perUnit,
    has_transaction: false,
    currency: holding.original_currency,
    asset_type: holding.type,
  }))
  const recorded = holdingDividends(account, holding).map((each) => rowOf(account, each))
  return [...recorded, ...open].sort(newestFirst(({ ex_date }) => ex_date))
}

/** Ignores entries with only an amount, as they can't be updated from a dividend's record. */
const transactionOf = ({ entry }: HoldingDividend) => (entry?.is_simple ? undefined : entry)

function rowOf(account: Account, dividend: HoldingDividend): DividendRecord {
  const { id, holding, exDate, perUnit, currency, quantity, record } = dividend
  const entry = transactionOf(dividend)
  const isReinvested = entry?.sub_type === 'reinvest'
  return {
    record_id: id,
    ex_date: exDate,
    status: dividend.isManual ? 'manual' : 'system',
    cash_div_tax: perUnit,
    currency,
    quantity,
    asset_type: holding.type,
    amount: perUnit > 0 ? round(perUnit * quantity, 2) : dividend.due.own,
    ...(isReinvested
      ? { actual_amount: null, actual_currency: null }
      : receivedAmounts(account, dividend, entry)),
    exchange_rate: record?.exchange_rate ?? null,
    note: record?.note ?? '',
    has_transaction: entry !== undefined,
    sub_type: isReinvested ? 'reinvest' : 'cash',
    nav_price: isReinvested ? entry.original_price : null,
    reinvest_shares: isReinvested ? entry.quantity : null,
    linked_asset_id: entry?.linked_asset_id ?? null,
    cash_account_id: entry?.cash_account_id ?? null,
  }
}

type Received = Pick<DividendRecord, 'actual_amount' | 'actual_currency'>

/** The amount received, as typed, unless the transaction contains another one. Empty if no tax was deducted. */
function receivedAmounts(account: Account, dividend: HoldingDividend, entry: Entry | undefined): Received {
  const { holding, currency, record } = dividend
  const typed = {
    actual_amount: record?.actual_amount ?? null,
    actual_currency: record?.actual_currency ?? null,
  }
  if (!entry || isClose(entry.original_amount ?? 0, receivedOf(account, dividend).own)) return typed
  const settled = settlementCurrency(holding)
  const { amount } = movedMoney(holding, entry)
  return isClose(amount, statedAmount(holding, entry))
    ? { actual_amount: null, actual_currency: null }
    : { actual_amount: amount, actual_currency: settled === currency ? null : settled }
}

function readDividend(
  { today }: Account,
  id: string,
  holding: Holding,
  body: Body,
  received?: number | null,
): EnteredDividend {
  const ex_date = readDate(body.ex_date, '除息日')
  const above0 = (value: unknown, name: string) => {
    const number = readNumber(value, name) ?? 0
    return number > 0 ? number : fail(422, `${name}须大于 0`)
  }
  const currency = isCurrency(body.currency) ? body.currency : fail(422, '不支持该币种')
  const actual_currency = isCurrency(body.actual_currency) ? body.actual_currency : null
  const cash_div_tax = above0(body.cash_div_tax, '每份分红')
  const quantity = above0(body.quantity, '份额')
  const actual_amount = body.actual_amount ? above0(body.actual_amount, '实际到账') : null
  const isForeign = actual_currency !== null && actual_currency !== currency
  // Only check a new amount: an existing one may exceed the market data.
  const isNew = actual_amount !== received
  if (actual_amount && isNew && !isForeign && actual_amount > round(cash_div_tax * quantity, 2)) {
    fail(422, '实际到账不能大于应得分红')
  }
  const rate = body.exchange_rate ? above0(body.exchange_rate, '汇率') : null
  return {
    id,
    asset_id: holding.id,
    ex_date,
    cash_div_tax,
    currency,
    quantity,
    actual_amount,
    note: readText(body.note, '备注'),
    actual_currency: isForeign ? actual_currency : null,
    // Null for the official rate.
    exchange_rate: rate === exchangeRate(currency, ex_date < today ? ex_date : today) ? null : rate,
  }
}

/** In days. Two equal dividends within this time are probably the same one. */
const nearby = 30

export function createDividend(account: Account, body: Body): DividendRecordCreated {
  const holding = requireHolding(account, body.asset_id)
  const id = dividendId(holding.id, readDate(body.ex_date, '除息日'))
  const record = readDividend(account, id, holding, body)
  const day = toDay(record.ex_date)
  const existing = holdingDividends(account, holding)
  if (existing.some(({ exDate }) => exDate === record.ex_date)) fail(409, '该日已有分红记录')
  const similar = existing.find(
    ({ exDate, perUnit, currency }) =>
      Math.abs(toDay(exDate) - day) <= nearby &&
      perUnit === record.cash_div_tax &&
      currency === record.currency,
  )
  if (similar && body.force_sync_transaction !== true) {
    const detail = { existing_date: similar.exDate, existing_cash_div_tax: similar.perUnit }
    return { sync_transaction_status: 'duplicate_suspected', duplicate_detail: detail }
  }
  saveRecord(account, holding, record)
  const dividend = requireDividend(account, id)
  // The user may have recorded the transaction before the dividend was known.
  if (body.sync_transaction !== true || transactionOf(dividend)) return { sync_transaction_status: null }
  writeTransaction(account, dividend, body)
  return { sync_transaction_status: 'created' }
}

function requireDividend(account: Account, id: string): HoldingDividend {
  const { book } = account
  const named = account.get('dividend_records', id) ?? book.entry(id)
  const holding = book.holding(named?.asset_id ?? id.slice(0, id.lastIndexOf('_')))
  const found = holding && holdingDividends(account, holding).find((dividend) => dividend.id === id)
  return found ?? fail(404, '这条分红记录已不存在')
}

/** Stores only changed fields; the others still follow the market data and the transaction. */
export function changeDividend(account: Account, id: string, body: Body): void {
  const dividend = requireDividend(account, id)
  const { holding, exDate, record } = dividend
  const shown = rowOf(account, dividend)
  // The app omits the rate for CNY, and while the payment is in another currency. The stored rate then stays, unless the
  // user has corrected the dividend's currency.
  const rate = body.currency === shown.currency ? shown.exchange_rate : null
  const entered = readDividend(
    account,
    id,
    holding,
    { exchange_rate: rate, ...body, ex_date: exDate },
    shown.actual_amount,
  )
  const isSame = (...fields: (keyof EnteredFigures)[]) =>
    fields.every((field) => entered[field] === shown[field])
  const isDueSame = isSame('cash_div_tax', 'quantity', 'currency', 'exchange_rate')
  const isReceivedSame = isSame('actual_amount', 'actual_currency')
  const isUnlinked = body.sync_transaction === false && shown.has_transaction
  // The dividend's id was that of its transaction, which is deleted now.
  if (isUnlinked && id === dividend.entry?.id) entered.id = unusedId(account, dividend)
  if (!isDueSame || !isReceivedSame || isUnlinked) saveRecord(account, holding, entered)
  else if (entered.note !== shown.note) {
    saveRecord(account, holding, { id, asset_id: holding.id, ex_date: exDate, ...record, note: entered.note })
  }
  if (isUnlinked) removeEntry(account, transactionOf(dividend)!.id)
  if (body.sync_transaction !== true) return
  const entry = syncRemark(account, dividend, entered.note)
  const unchanged = { due: isDueSame, received: isDueSame && isReceivedSame }
  if (unchanged.received && isUnchanged(shown, body)) return
  const changed = { ...(unchanged.received ? dividend : fromRecord(account, holding, entered)), entry }
  writeTransaction(account, changed, body, unchanged)
}

/** If the transaction's remark is the same as the dividend's note, updates both. */
function syncRemark({ book }: Account, { entry, record }: HoldingDividend, note: string): Entry | undefined {
  if (!entry || !record?.note || entry.remark !== record.note || note === record.note) return entry
  const changed = { ...entry, remark: note }
  book.saveEntry(changed)
  return changed
}

function unusedId(account: Account, { holding, exDate }: HoldingDividend): string {
  const takenIds = new Set(holdingDividends(account, holding).map(({ id }) => id))
  let id = dividendId(holding.id, exDate)
  while (takenIds.has(id)) id += '_'
  return id
}

function isUnchanged(shown: DividendRecord, body: Body): boolean {
  if (!shown.has_transaction || body.dividend_type !== shown.sub_type) return false
  const names =
    shown.sub_type === 'cash'
      ? (['linked_asset_id', 'cash_account_id'] as const)
      : (['nav_price', 'reinvest_shares'] as const)
  return names.every((name) => (body[name] || null) === (shown[name] || null))
}

/** Creates or replaces the transaction of a dividend. An existing one keeps its payment account. */
function writeTransaction(
  account: Account,
  dividend: HoldingDividend,
  body: Body,
  keeps = { due: false, received: false },
): void {
  const { holding, record } = dividend
  const before = transactionOf(dividend)
  const mode = oneOf(body.dividend_type, ['cash', 'reinvest'], '分红方式')
  const due = before && keeps.due ? statedMoney(holding, before) : dividend.due
  const keepsEntry = before && keeps.received && before.sub_type === 'cash'
  const received = keepsEntry
    ? { own: before.original_amount ?? 0, cny: before.amount ?? 0 }
    : record?.actual_amount
      ? receivedOf(account, dividend)
      : due
  const price = readNumber(body.nav_price, '净值') ?? 0
  if (mode === 'reinvest' && price <= 0) fail(422, '请填写除息日净值')
  const quantity = readNumber(body.reinvest_shares, '再投份额') ?? round(due.own / price, 4)
  bookDividend(account, {
    dividend,
    before,
    mode,
    due,
    received,
    shares: mode === 'reinvest' ? { price, quantity } : undefined,
    rate:
      (keeps.due && before?.exchange_rate) ||
      (record?.currency === holding.original_currency && record.exchange_rate) ||
      null,
    remark: before ? before.remark : readText(body.note, '备注'),
    funding: mode === 'cash' ? body : {},
  })
}

/** Deletes a dividend that the user entered, with its transaction. Returns the number of deleted transactions. */
export function removeDividend(account: Account, id: string): number {
  const dividend = requireDividend(account, id)
  if (!dividend.isManual) fail(422, '系统记录的分红不能删除')
  const entry = transactionOf(dividend)
  removeRecord(account, dividend.holding, id)
  if (entry) removeEntry(account, entry.id)
  return entry ? 1 : 0
}
