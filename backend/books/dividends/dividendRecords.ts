import { toDay } from '../../../src/records/days'
import type { DividendRecord, DividendRecordCreated } from '../../../src/records/dividends'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../accounts/account'
import { oneOf, readDate, readNumber, readText, type Body } from '../../input/body'
import { fail } from '../../input/refusal'
import type { Holding } from '../../kept/assets'
import type { StoredDividend } from '../../kept/dividends'
import type { Entry } from '../../kept/trades'
import { isCurrency } from '../../market/currencies'
import { settledIn } from '../display'
import { requireHolding } from '../holding'
import type { Money } from '../ledger'
import { removeEntry } from '../trades/editing'
import { moved } from '../trades/recording'
import { bookDividend } from './booking'
import {
  dividendId,
  holdingDividends,
  moneyOn,
  openDividends,
  removeRecord,
  saveRecord,
  type HoldingDividend,
} from './holdingDividends'

/** The dividends of one holding, newest first, with those that still lack their units. */
export function dividendRecords(account: Account, holding: Holding): DividendRecord[] {
  const known = holdingDividends(account, holding).filter(
    ({ exDate, isManual }) => isManual || exDate <= account.today,
  )
  const open = openDividends(account, holding).map(({ exDate, perUnit }): DividendRecord => ({
    ex_date: exDate,
    status: 'pending',
    cash_div_tax: perUnit,
    has_transaction: false,
    currency: holding.original_currency,
    asset_type: holding.type,
  }))
  return [...known.map((dividend) => rowOf(account, dividend)), ...open].sort((one, other) =>
    other.ex_date.localeCompare(one.ex_date),
  )
}

/** An amount alone isn't a transaction that a record could keep in step. */
const transactionsOf = ({ entries }: HoldingDividend): Entry[] =>
  entries.filter(({ is_simple }) => !is_simple)

function rowOf(account: Account, dividend: HoldingDividend): DividendRecord {
  const { holding, exDate, perUnit, currency, quantity, record } = dividend
  const [entry] = transactionsOf(dividend)
  const isReinvested = entry?.sub_type === 'reinvest'
  return {
    record_id: dividendId(holding.id, exDate),
    ex_date: exDate,
    status: dividend.isManual ? 'manual' : 'system',
    cash_div_tax: perUnit,
    currency,
    quantity,
    asset_type: holding.type,
    amount: perUnit > 0 ? round(perUnit * quantity, 2) : dividend.due.own,
    ...receivedOf(account, dividend, isReinvested ? undefined : entry),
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

const isClose = (one: number, other: number) => Math.abs(one - other) < 0.005

/** What was typed for the record, unless its transaction was changed since; nothing where it is the amount before tax. */
function receivedOf(account: Account, dividend: HoldingDividend, entry: Entry | undefined): Received {
  const { holding, currency, record, due } = dividend
  const typed = {
    actual_amount: record?.actual_amount ?? null,
    actual_currency: record?.actual_currency ?? null,
  }
  const expected = record ? receivedMoney(account, holding, record) : due
  if (!entry || isClose(entry.original_amount ?? 0, expected.own)) return typed
  const settled = settledIn(holding)
  return {
    actual_amount: moved(holding, entry).amount,
    actual_currency: settled === currency ? null : settled,
  }
}

const dueMoney = (account: Account, holding: Holding, record: StoredDividend): Money =>
  moneyOn(account, holding, record.ex_date, {
    amount: round(record.cash_div_tax * record.quantity, 2),
    currency: record.currency,
    rate: record.exchange_rate,
  })

function receivedMoney(account: Account, holding: Holding, record: StoredDividend): Money {
  const { actual_amount: amount, actual_currency, currency, exchange_rate: rate } = record
  if (amount === null) return dueMoney(account, holding, record)
  return moneyOn(account, holding, record.ex_date, {
    amount,
    currency: actual_currency ?? currency,
    rate: actual_currency ? null : rate,
  })
}

function readDividend(holding: Holding, body: Body): StoredDividend {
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
  if (actual_amount && !isForeign && actual_amount > round(cash_div_tax * quantity, 2)) {
    fail(422, '实际到账不能大于应得分红')
  }
  return {
    id: dividendId(holding.id, ex_date),
    asset_id: holding.id,
    ex_date,
    cash_div_tax,
    currency,
    quantity,
    actual_amount,
    note: readText(body.note, '备注'),
    actual_currency: isForeign ? actual_currency : null,
    exchange_rate: body.exchange_rate ? above0(body.exchange_rate, '汇率') : null,
  }
}

/** Two dividends of one amount so close to each other are likely to be one. */
const nearby = 30

export function createDividend(account: Account, body: Body): DividendRecordCreated {
  const holding = requireHolding(account, body.asset_id)
  const record = readDividend(holding, body)
  const day = toDay(record.ex_date)
  const known = holdingDividends(account, holding)
  if (known.some(({ exDate }) => exDate === record.ex_date)) fail(409, '该日已有分红记录')
  const similar = known.find(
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
  return { sync_transaction_status: keepInStep(account, holding, record, body) }
}

function requireDividend(account: Account, id: string): HoldingDividend {
  const holding = account.book.holding(id.slice(0, id.lastIndexOf('_')))
  const found =
    holding && holdingDividends(account, holding).find(({ exDate }) => dividendId(holding.id, exDate) === id)
  return found ?? fail(404, '这条分红记录已不存在')
}

export function changeDividend(account: Account, id: string, body: Body): void {
  const { holding, exDate } = requireDividend(account, id)
  const record = readDividend(holding, { ...body, ex_date: exDate })
  saveRecord(account, holding, record)
  keepInStep(account, holding, record, body)
}

/** Writes the transaction of a record anew, or takes it out; without a word about it, it stays as it is. */
function keepInStep(
  account: Account,
  holding: Holding,
  record: StoredDividend,
  body: Body,
): DividendRecordCreated['sync_transaction_status'] {
  if (typeof body.sync_transaction !== 'boolean') return null
  const before = transactionsOf(requireDividend(account, record.id))
  for (const { id } of before) removeEntry(account, id)
  if (!body.sync_transaction) return null
  const mode = oneOf(body.dividend_type, ['cash', 'reinvest'], '分红方式')
  const due = dueMoney(account, holding, record)
  const price = readNumber(body.nav_price, '净值') ?? 0
  if (mode === 'reinvest' && price <= 0) fail(422, '请填写除息日净值')
  const quantity = readNumber(body.reinvest_shares, '再投份额') ?? round(due.own / price, 4)
  bookDividend(account, {
    holding,
    exDate: record.ex_date,
    mode,
    due,
    received: receivedMoney(account, holding, record),
    shares: mode === 'reinvest' ? { price, quantity } : undefined,
    rate: record.currency === holding.original_currency ? record.exchange_rate : null,
    remark: before[0]?.remark || record.note,
    funding: mode === 'cash' ? body : {},
  })
  return before.length ? 'updated' : 'created'
}

/** Takes out what was entered by hand, with its transactions; returns how many those were. */
export function removeDividend(account: Account, id: string): number {
  const dividend = requireDividend(account, id)
  if (!dividend.isManual) fail(422, '系统记录的分红不能删除')
  const entries = transactionsOf(dividend)
  for (const entry of entries) removeEntry(account, entry.id)
  removeRecord(account, dividend.holding, id)
  return entries.length
}
