import { readCorrection } from '../../../src/records/corrections'
import { shiftDays } from '../../../src/records/days'
import { round } from '../../../src/records/numbers'
import {
  furthestAhead,
  type FeeDetail,
  type SameDayDuplicate,
  type TransactionPreviewResult,
} from '../../../src/records/trades'
import type { Account } from '../../accounts/account'
import { oneOf, readDate, readNumber, readRecords, readText, type Body } from '../../input/body'
import { fail } from '../../input/refusal'
import type { Holding } from '../../kept/assets'
import type { Entry } from '../../kept/trades'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import type { Book } from '../book'
import { bookCash, requireCashAccount } from '../cash/cash'
import { settledIn } from '../display'
import { isBeginning } from '../entryEffects'
import { requireHolding } from '../holding'
import { followValue } from '../ledger'
import type { Money } from '../position'
import { valueHolding, type Valuation } from '../valuation'

const types = ['buy', 'sell', 'dividend', 'adjustment'] as const

/** What a payload says, checked. The same entry is previewed and written; `before` is the one that it changes. */
export function readEntry(account: Account, body: Body, before?: Entry): Entry {
  const holding = requireHolding(account, body.asset_id)
  const type = oneOf(body.type, types, '交易类型')
  const instrument = findInstrument(holding.system_asset_id)
  const date = readDate(body.date)
  const quantity = readNumber(body.quantity, '份额') ?? 0
  const entry: Entry = {
    id: '',
    asset_id: holding.id,
    portfolio_id: holding.portfolio_id,
    date,
    type,
    sub_type: type === 'dividend' ? oneOf(body.sub_type, ['cash', 'reinvest'], '分红方式') : null,
    quantity: instrument ? quantity : 0,
    ...readMoney(holding, instrument ? body : withCorrection(account, holding, body, { date, before }), date),
    gross_amount: readNumber(body.gross_amount, '分红总额') ?? null,
    ...(type === 'dividend' && { dividend_id: readText(body.dividend_id, '分红') || null }),
    fee_detail: readFeeDetail(body.fee_detail),
    settlement_currency: holding.is_hk_connect ? 'CNY' : null,
    remark: readText(body.remark, '备注'),
    create_time: account.clock.now().toISOString(),
  }
  checkEntry(entry, holding, instrument !== undefined, account.today)
  return entry
}

/** The value that a correction states is that of its own day: what was moved since still counts. */
function withCorrection(
  { book }: Account,
  holding: Holding,
  body: Body,
  { date, before }: { date: string; before?: Entry },
): Body {
  const { total } = readCorrection(body.type === 'adjustment' ? readText(body.remark, '备注') : '')
  if (total === undefined || before?.date === date) return body
  // What the asset was added with was there before.
  const others = book
    .entries(holding.id)
    .filter((entry) => entry.id !== before?.id && (entry.date <= date || isBeginning(entry)))
  return { ...body, original_amount: round(total - followValue(others).value, 2), amount: undefined }
}

function readFeeDetail(value: unknown): FeeDetail | null {
  if (value === null || value === undefined) return null
  const [detail] = readRecords([value], '费用明细')
  for (const { amount } of readRecords(detail!.items, '费用明细')) readNumber(amount, '费用')
  return value as FeeDetail
}

/** Amounts in both currencies; where one is missing it follows from the other by the rate. */
function readMoney(holding: Holding, body: Body, date: string) {
  const foreign = holding.original_currency !== 'CNY'
  const sent = readNumber(body.exchange_rate, '汇率')
  if (sent !== undefined && sent < 0) fail(422, '汇率无效')
  if (foreign && sent === 1 && !holding.is_hk_connect) fail(422, '汇率还没有取到，请稍后再试')
  const rate = foreign ? sent || exchangeRate(holding.original_currency, date) : 1
  const pair = (own: unknown, cny: unknown, name: string) => {
    const inOwn = readNumber(own, name)
    const inCny = readNumber(cny, name)
    const known = inOwn ?? (inCny === undefined ? 0 : inCny / rate)
    if (!foreign) return { own: known, cny: known }
    return { own: known, cny: holding.is_hk_connect ? (inCny ?? known * rate) : inCny || known * rate }
  }
  const amount = pair(body.original_amount, body.amount, '金额')
  const fee = pair(body.original_fee, body.fee, '手续费')
  const price = pair(body.original_price, body.price, '价格')
  if (fee.own < 0 || fee.cny < 0) fail(422, '手续费不能小于 0')
  return {
    original_amount: amount.own,
    amount: amount.cny,
    original_fee: fee.own,
    fee: fee.cny,
    original_price: price.own > 0 ? price.own : null,
    price: price.own > 0 ? price.cny : null,
    original_currency: holding.original_currency,
    exchange_rate: rate,
  }
}

function checkEntry(entry: Entry, holding: Holding, listed: boolean, today: string) {
  const { type, sub_type, date } = entry
  const quantity = entry.quantity ?? 0
  const amount = entry.original_amount ?? 0
  const fee = entry.original_fee ?? 0
  if (listed && date > today) fail(422, '日期不能晚于今天，净值公布前可以提前录入')
  // It sets the value of now, which nobody knows for a later day.
  if (type === 'adjustment' && date > today) fail(422, '日期不能晚于今天')
  if (date > shiftDays(today, furthestAhead)) fail(422, '日期不能晚于十年后')
  if (type === 'adjustment') return
  if (amount < 0 || (entry.amount ?? 0) < 0) fail(422, '金额不能小于 0')
  if (!listed) {
    if (type === 'dividend') fail(422, '自定义资产不支持记录分红')
    if (amount <= 0) fail(422, '金额须大于 0')
    if (fee > amount) fail(422, '手续费不能大于金额')
    return
  }
  const cash = type === 'dividend' && sub_type === 'cash'
  if (!cash && quantity <= 0) fail(422, '份额须大于 0')
  if (cash && amount <= 0) fail(422, '分红金额须大于 0')
  if (type === 'buy' && amount <= 0) fail(422, '买入金额须大于 0')
  if (type === 'sell' && amount <= 0) fail(422, '卖出金额须大于 0')
  if (type === 'buy' && fee > amount) fail(422, '手续费不能大于买入金额')
  if (holding.is_hk_connect && amount > 0 && !entry.amount) fail(422, '请填写人民币成交金额')
}

const amountIn = (holding: Holding, entry: Entry) =>
  round((holding.is_hk_connect ? entry.amount : entry.original_amount) ?? 0, 2)

/** Paid for with money from elsewhere: a buy, or the holding that the user began with. */
const isPaidFor = (entry: Entry) => entry.type === 'buy' || isBeginning(entry)

/**
 * The money that a trade takes from its source or brings to it: what really moved, fees settled. A tiny sale may cost
 * more than it brings.
 */
export function moved(holding: Holding, entry: Entry): { direction: 'in' | 'out'; amount: number } {
  const fee = (holding.is_hk_connect ? entry.fee : entry.original_fee) ?? 0
  const amount = round(amountIn(holding, entry) - (isPaidFor(entry) ? 0 : fee), 2)
  return { direction: isPaidFor(entry) || amount < 0 ? 'out' : 'in', amount: Math.abs(amount) }
}

/** The entry put where its date belongs, after those of the same day. */
function withEntry(entries: Entry[], entry: Entry): Entry[] {
  const place = entries.findIndex(({ date }) => date > entry.date)
  return place < 0 ? [...entries, entry] : entries.toSpliced(place, 0, entry)
}

const movesMoney = ({ type, sub_type }: Entry) => type !== 'adjustment' && sub_type !== 'reinvest'

export function previewEntry(account: Account, entry: Entry, funding: Funding): TransactionPreviewResult {
  const { book, today } = account
  const holding = requireHolding(account, entry.asset_id)
  const entries = book.entries(holding.id)
  const before = book.valuation(holding)
  const entriesAfter = withEntry(entries, entry)
  const after = valueHolding(holding, entriesAfter, today)
  refuseOversold(book, holding, { before, after, entries: entriesAfter, date: entry.date })
  if (movesMoney(entry) && funding.linked_asset_id) {
    const half = linkedHalf(account, holding, entry, funding.linked_asset_id, '')
    const linked = requireHolding(account, half.asset_id)
    const paid = withEntry(book.entries(linked.id), half)
    refuseOversold(book, linked, {
      before: book.valuation(linked),
      after: valueHolding(linked, paid, today),
      entries: paid,
      date: half.date,
      pays: true,
    })
  }
  return {
    ...warning(holding, before, entry),
    date: entry.date,
    remark: entry.remark,
    need_calibration: [after.costStatus, after.cumulativeStatus].includes('need_calibration'),
    amount: round(entry.amount ?? 0, 2),
    original_amount: round(entry.original_amount ?? 0, 2),
    quantity: entry.quantity,
    fee: round(entry.fee ?? 0, 2),
    original_fee: round(entry.original_fee ?? 0, 2),
    before_qty: before.quantity,
    after_qty: after.quantity,
    delta_qty: round(after.quantity - before.quantity, 4),
    current_price: after.quote?.price ?? null,
    price_date: after.quote?.date ?? null,
    before_amount: before.value.cny,
    original_before_amount: before.value.own,
    after_amount: after.value.cny,
    original_after_amount: after.value.own,
    cost_status: after.costStatus ?? 'estimated',
    cumulative_pnl_status: after.cumulativeStatus ?? 'estimated',
    position_pnl: (holding.is_hk_connect ? after.position?.cny : after.position?.own) ?? null,
  }
}

function warning(
  holding: Holding,
  before: Valuation,
  { type, date }: Entry,
): Partial<TransactionPreviewResult> {
  const baseline = before.quantityBaselineDate
  if (baseline && date < baseline) {
    return {
      alert_type: 'anchor_lock',
      alert_title: '这笔交易早于校准日',
      alert_content: `当前份额以 ${baseline} 录入或校准的数据为准，已经包含在此之前的交易。这笔会留在交易记录里，不改变现在的份额。`,
    }
  }
  if (holding.system_asset_id && type === 'adjustment') {
    return {
      alert_type: 'adjustment',
      alert_title: '修正会触发待校准',
      alert_content:
        '修正（份额调整）无法可靠推导成本基数。提交后成本与持仓收益将显示为空，直到你重新校准最新状态。',
    }
  }
  if (baseline && date === baseline) {
    return {
      alert_type: 'same_day_anchor',
      alert_title: '当天已录入或校准过持仓',
      alert_content: '这笔会在当天的持仓之上继续计算。如果当天录入的份额已经包含这笔交易，请不要重复记录。',
    }
  }
  return { alert_type: '', alert_title: '', alert_content: '' }
}

/**
 * Nobody takes out more than there is; what was missing before holds nothing up. Whoever pays with a money fund misses
 * money, not units.
 */
function refuseOversold(
  book: Book,
  holding: Holding,
  change: { before: Valuation; after: Valuation; entries: Entry[]; date: string; pays?: boolean },
) {
  const { before, after, entries, date, pays } = change
  if (round(after.missing - before.missing, 4) <= 0) return
  if (pays || !holding.system_asset_id) fail(422, `「${book.nameOf(holding)}」的余额不足`)
  // An earlier trade that is entered late may take what a later one sold.
  const untilThen = entries.filter((entry) => entry.date <= date)
  const wasThere = round(valueHolding(holding, untilThen, date).missing - before.missing, 4) <= 0
  fail(422, wasThere ? '记上这笔后，之后卖出的份额会超过持有的份额' : '卖出份额超过当时持有的份额')
}

/**
 * What an edit did that nobody asked for: a sale now takes more than there was on its day, or a trade was moved over the
 * day from which the units are known.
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
  const why =
    unasked * unitsOf(entry) > 0
      ? `${baseline} 录入或校准的份额可能已经包含这笔，现在它又计入了一次`
      : `这笔移到了 ${baseline} 录入或校准之前，不再计入现在的份额`
  return `${why}：份额从 ${round(held.quantity, 4)} 变为 ${round(now.quantity, 4)}。如果不对，请重新校准。`
}

export interface Funding {
  linked_asset_id?: unknown
  cash_account_id?: unknown
}

/** Stores the entry with all that follows from it: the other half of a linked pair, or the cash it moves. */
export function recordEntry(account: Account, draft: Entry, funding: Funding): Entry {
  const holding = requireHolding(account, draft.asset_id)
  const entry = withMoney(account, holding, { ...draft, id: draft.id || account.newId() }, funding)
  saveChecked(account, entry)
  return entry
}

/** Books the money that an entry moves; it names from then on where that came from or went. */
export function withMoney(account: Account, holding: Holding, entry: Entry, funding: Funding): Entry {
  if (!movesMoney(entry)) return entry
  if (funding.linked_asset_id) {
    const half = linkedHalf(account, holding, entry, funding.linked_asset_id, account.newId())
    saveChecked(account, half)
    return {
      ...entry,
      linked_role: 'main',
      linked_asset_id: half.asset_id,
      linked_transaction_id: half.id,
    }
  }
  if (!funding.cash_account_id) return entry
  const cash = requireCashAccount(account, funding.cash_account_id, settledIn(holding))
  bookCash(account, cash, {
    ...moved(holding, entry),
    entry_date: entry.date,
    transaction_id: entry.id,
    transaction_type: entry.type,
    asset_id: holding.id,
    asset_name: account.book.nameOf(holding),
    portfolio_id: holding.portfolio_id,
  })
  return { ...entry, cash_account_id: cash.id }
}

export const saveChecked = (account: Account, entry: Entry) => saveAllChecked(account, [entry])

/** Entries of one holding, which are checked together. */
export function saveAllChecked(account: Account, entries: Entry[]): void {
  const { book, clock } = account
  const entry = entries.at(-1)
  if (!entry) return
  const holding = requireHolding(account, entry.asset_id)
  const before = book.valuation(holding)
  book.saveEntries(entries)
  const changed = { ...holding, changed_at: clock.now().getTime() }
  book.saveHolding(changed)
  refuseOversold(book, changed, {
    before,
    after: book.valuation(changed),
    entries: book.entries(changed.id),
    date: entry.date,
    pays: entry.linked_role === 'counterpart' || Boolean(entry.liability_id),
  })
}

/** An asset of the user's own whose money can pay in that currency. */
export function requirePayer(account: Account, id: unknown, currency: string): Holding {
  const payer = requireHolding(account, id)
  const instrument = findInstrument(payer.system_asset_id)
  if (instrument && !isMoneyMarketFund(instrument)) fail(422, '只能关联货币基金或自定义资产')
  if (settledIn(payer) !== currency) fail(422, '只能关联同币种的资产')
  return payer
}

/** The payer that somebody chose for a holding, as it is kept; null for none. */
export function readPayer(account: Account, holding: Holding, id: unknown): string | null {
  if (id === holding.id) fail(422, '不能关联资产自己')
  return id ? requirePayer(account, id, settledIn(holding)).id : null
}

const halfRemark = ({ book }: Account, holding: Holding, entry: Entry) =>
  `${book.nameOf(holding)}${isPaidFor(entry) ? '买入' : entry.type === 'sell' ? '卖出' : '分红'}`

/** What moved money for its trades names the holding as the user does. */
export function renameHalves(account: Account, holding: Holding): void {
  const { book } = account
  const halves = book.entries(holding.id).flatMap((entry) => {
    const half = book.entry(entry.linked_transaction_id ?? '')
    return half?.linked_role === 'counterpart' ? { ...half, remark: halfRemark(account, holding, entry) } : []
  })
  if (halves.length) book.saveEntries(halves)
}

/** The asset that pays a buy is sold for it; one that receives money is bought with it. */
export function linkedHalf(
  account: Account,
  holding: Holding,
  entry: Entry,
  linkedId: unknown,
  id: string,
): Entry {
  const linked = requireHolding(account, readPayer(account, holding, linkedId))
  const instrument = findInstrument(linked.system_asset_id)
  const { direction, amount } = moved(holding, entry)
  const cny = Math.abs((entry.amount ?? 0) - (isPaidFor(entry) ? 0 : (entry.fee ?? 0)))
  return {
    id,
    asset_id: linked.id,
    portfolio_id: linked.portfolio_id,
    date: entry.date,
    type: direction === 'out' ? 'sell' : 'buy',
    sub_type: null,
    quantity: instrument ? amount : 0,
    original_amount: amount,
    amount: round(cny, 2),
    original_fee: 0,
    fee: 0,
    original_price: instrument ? 1 : null,
    price: instrument ? 1 : null,
    original_currency: linked.original_currency,
    exchange_rate: entry.exchange_rate,
    remark: halfRemark(account, holding, entry),
    linked_role: 'counterpart',
    linked_asset_id: holding.id,
    linked_transaction_id: entry.id,
    create_time: entry.create_time,
  }
}

/**
 * What the user stated: of a dividend the amount before tax. That was noted in the currency which settled it then, whatever
 * settles the holding today.
 */
export function statedMoney(holding: Holding, entry: Entry): Money {
  const { gross_amount: gross, settlement_currency, exchange_rate, original_currency, date } = entry
  const { original_amount: own, amount: cny } = entry
  // All that was due went into the books: worked out anew, a cent could get lost.
  if (!gross && own && cny) return { own: round(own, 2), cny: round(cny, 2) }
  const rate = exchange_rate || exchangeRate(original_currency ?? holding.original_currency, date)
  const isCny = gross ? settlement_currency === 'CNY' : holding.is_hk_connect
  const stated = gross || amountIn(holding, entry)
  return isCny
    ? { own: round(stated / rate, 2), cny: round(stated, 2) }
    : { own: round(stated, 2), cny: round(stated * rate, 2) }
}

/** The same in the currency that settles the holding today. */
export const statedAmount = (holding: Holding, entry: Entry) =>
  statedMoney(holding, entry)[holding.is_hk_connect ? 'cny' : 'own']

/** An entry of the same day, direction and amount, and quantity where both have one. */
export function findDuplicate(account: Account, query: Body): SameDayDuplicate | null {
  const { book } = account
  const holding = requireHolding(account, query.asset_id)
  const date = readDate(query.date)
  const amount = readNumber(query.amount, '金额')
  const quantity = readNumber(query.quantity, '份额')
  if (!amount && !quantity) return null
  const close = (one: number, other: number) => Math.abs(one - other) < 0.005
  const found = book.entries(holding.id).find((entry) => {
    if (entry.date !== date || entry.type !== query.direction || entry.id === query.other_than) return false
    if (entry.linked_role === 'counterpart') return false
    if (query.sub_type && entry.sub_type !== query.sub_type) return false
    if (amount && !close(statedAmount(holding, entry), amount)) return false
    return !quantity || !entry.quantity || close(entry.quantity, quantity)
  })
  if (!found) return null
  return {
    matched_date: found.date,
    direction: found.type,
    existing_amount: statedAmount(holding, found),
    existing_quantity: found.quantity || null,
  }
}
