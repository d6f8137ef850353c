import type { Asset, DividendMode } from '@/api/assets'
import { daysBetween } from '@/api/days'
import { round } from '@/api/numbers'
import type { FeeDetail, SameDayQuestion, Transaction, TransactionType } from '@/api/trades'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import type { BuyEntryMode } from './buyEntryMode'
import { receivedProblem } from './dividend'
import type { MoneySource } from './moneySource'
import { noteGap } from './trade'
import { buildTransactionPayload } from './transactionPayload'

/** A trade or dividend as it stands on the page; figures are texts, typed or worked out. */
export interface RecordForm {
  /** Without an id until it is known. */
  asset: Asset
  type: TransactionType
  date: string
  /** What can be sold on that day, where it isn't all that is held now. */
  held?: number
  /** In the currency that amounts are shown in: CNY through Hong Kong Connect, else the asset's own. */
  originalAmount: string
  quantity: string
  fee: string
  remark: string
  /** In the asset's own currency. */
  price: string
  /** CNY for one unit of the asset's own currency; null while it isn't known. */
  exchangeRate: number | null
  buyEntryMode: BuyEntryMode

  /** Of the dividend that another page found. */
  dividendId?: string
  dividendType: DividendMode
  dividendCashMode: 'total' | 'unit'
  dividendUnitPrice: string
  dividendBaseQuantity: string
  taxInput: string
  actualInput: string
  /** What arrived after tax, "" when the whole total did. */
  dividendActualAmount: string

  /** The contract note of a trade through Hong Kong Connect, in CNY. */
  hkTradeAmount: string
  hkFee: string
  hkSettleAmount: string
  hkFeeDetail: FeeDetail | null

  source: MoneySource
}

export const isHkConnect = (form: RecordForm) => form.asset.is_hk_connect === true
export const isHkTrade = (form: RecordForm) => isHkConnect(form) && form.type !== 'dividend'
const isCashDividend = (form: RecordForm) => form.type === 'dividend' && form.dividendType === 'cash'
const isReinvestment = (form: RecordForm) => form.type === 'dividend' && form.dividendType === 'reinvest'
/** A buy is typed as an amount, and the quantity follows. */
const isAmountEntry = (form: RecordForm) =>
  form.type === 'buy' && !isHkConnect(form) && form.buyEntryMode === 'amount'

export const amountOf = (form: RecordForm) => numberOrZero(form.originalAmount)
export const holdingOf = (form: RecordForm) => form.held ?? numberOrZero(form.asset.quantity)

/** So many days after a sale its last dividend may still be paid. */
const longestWay = 30

/** A dividend of what is all sold by now: what was held on its day counts. */
export const isPaidAfterSale = ({ type, date, asset: { cleared_date } }: RecordForm): boolean =>
  type === 'dividend' && Boolean(cleared_date) && daysBetween(cleared_date!, date) <= longestWay

/**
 * What was held on a day and hasn't been sold since; nothing when the holding was calibrated later, as then nobody
 * knows. `entries` are the newest first, and reach back to that day.
 */
export function heldSince(day: string, quantity: number, entries: Transaction[]): number | undefined {
  let then = quantity
  let least = quantity
  for (const entry of entries) {
    if (entry.date.slice(0, 10) <= day) return Math.max(0, round(least, 4))
    if (entry.type === 'initial' || entry.type === 'calibration') return undefined
    const units = entry.type === 'dividend' && entry.sub_type === 'cash' ? 0 : numberOrZero(entry.quantity)
    then += entry.type === 'sell' ? units : -units
    least = Math.min(least, then)
  }
  // Nothing was held before the first entry.
  return 0
}

export function isForeign({ asset }: RecordForm): boolean {
  return Boolean(asset.original_currency) && asset.original_currency !== 'CNY'
}

/** Which rows of the form the user sees; the others don't concern what is being recorded. */
export function shownRows(form: RecordForm) {
  const isDividend = form.type === 'dividend'
  const isCash = isCashDividend(form)
  const isHk = isHkConnect(form)
  const entersAmount = isAmountEntry(form)
  const isPlainTrade = !isDividend && !isHk
  return {
    dateChips: !isDividend && !form.asset.is_custom,
    dividendType: isDividend,
    dividendPreference: isDividend && !form.asset.is_custom && form.asset.id !== '',
    price: !isCash,
    quantity: !isCash && !entersAmount,
    amountEntry: entersAmount,
    hkAmounts: isHkTrade(form),
    fee: isPlainTrade,
    amount: isPlainTrade && !entersAmount,
    derivedQuantity: entersAmount,
    netAmount: isPlainTrade && amountOf(form) > 0,
    dividendTotal: isCash && form.dividendCashMode === 'total',
    dividendByUnit: isCash && form.dividendCashMode === 'unit',
    reinvestedTotal: isReinvestment(form),
    dividendTax: isCash,
    exchangeHint: isDividend && isForeign(form) && !isHk,
    fundSource: !isDividend || isCash,
    holdingRatios: form.type === 'sell' && !form.asset.is_custom && holdingOf(form) > 0,
  }
}

export function canPreview(form: RecordForm): boolean {
  const isFilled = (...texts: string[]) => texts.every((text) => text.trim() !== '')
  if (!form.date) return false
  // Nothing can be derived from what is no number; the press tells where it stands.
  if (findMalformedField(form)) return true
  if (isHkTrade(form)) return isFilled(form.hkTradeAmount, form.price, form.quantity)
  if (!isFilled(form.originalAmount)) return false
  if (isReinvestment(form)) return isFilled(form.quantity, form.price)
  if (isCashDividend(form)) {
    return form.dividendCashMode === 'total' || isFilled(form.dividendBaseQuantity, form.dividendUnitPrice)
  }
  return isFilled(form.quantity)
}

const plainNumber = /^(\d+\.?\d*|\.\d+)$/

/** The label of the first field in sight that holds something other than a plain number. */
export function findMalformedField(form: RecordForm): string | undefined {
  const rows = shownRows(form)
  const fields: [label: string, text: string, isShown: boolean][] = [
    ['价格/净值', form.price, rows.price],
    ['份额', form.quantity, rows.quantity || rows.derivedQuantity],
    ['手续费', form.fee, rows.fee],
    ['金额', form.originalAmount, !rows.hkAmounts],
    ['基数份额', form.dividendBaseQuantity, rows.dividendByUnit],
    ['每份分红', form.dividendUnitPrice, rows.dividendByUnit],
    ['成交金额', form.hkTradeAmount, rows.hkAmounts],
    ['费用', form.hkFee, rows.hkAmounts],
    [form.type === 'buy' ? '实际支出' : '实际到手', form.hkSettleAmount, rows.hkAmounts],
    ['红利税', form.taxInput, rows.dividendTax],
    ['实际到账', form.actualInput, rows.dividendTax],
  ]
  return fields.find(
    ([, text, isShown]) => isShown && text.trim() !== '' && !plainNumber.test(text.trim()),
  )?.[0]
}

export const dividendTaxProblem = (form: RecordForm): string | undefined =>
  isCashDividend(form) ? receivedProblem(amountOf(form), form.dividendActualAmount, form.taxInput) : undefined

/** The typed amounts of a contract note that don't add up, when all three were typed. */
export function contractNoteGap(form: RecordForm): number {
  if (!isHkTrade(form)) return 0
  return noteGap({ trade: form.hkTradeAmount, fee: form.hkFee, settle: form.hkSettleAmount }, form.type)
}

/**
 * How much more is sold than is held; 0 when it isn't, or when the sale lies before the day on which
 * the holding was calibrated. Both are compared with four decimals, as many as can be typed.
 */
export function oversold(form: RecordForm): number {
  const held = holdingOf(form)
  if (form.type !== 'sell' || form.asset.is_custom || held <= 0) return 0
  const anchor = form.asset.position_anchor_price_date?.slice(0, 10)
  if (anchor && form.date.slice(0, 10) < anchor) return 0
  return Math.max(0, round(numberOrZero(form.quantity), 4) - round(held, 4))
}

/** What the trade or dividend moves on the account that funds or receives it, in the shown currency. */
export function movedMoney(form: RecordForm): number {
  if (isHkTrade(form)) {
    const trade = numberOrZero(form.hkTradeAmount)
    const fee = numberOrZero(form.hkFee)
    return form.type === 'buy' ? trade + fee : trade - fee
  }
  if (isCashDividend(form)) return numberOrZero(form.dividendActualAmount) || amountOf(form)
  return form.type === 'sell' ? amountOf(form) - numberOrZero(form.fee) : amountOf(form)
}

export function toPayload(form: RecordForm) {
  const { hkFeeDetail: fees, type } = form
  return buildTransactionPayload({
    ...form,
    // The fees may have been typed before the tab was changed.
    hkFeeDetail: fees && { ...fees, direction: type === 'sell' ? 'sell' : 'buy' },
    exchangeRate: form.exchangeRate ?? undefined,
    hkConnect: isHkConnect(form),
  })
}

/** What the service compares to tell that a trade is in the books already. */
export function sameDayParams(form: RecordForm): SameDayQuestion {
  const isHk = isHkTrade(form)
  const positive = (value: number) => (value > 0 ? value : undefined)
  const fee = readNumber(isHk ? form.hkFee : form.fee)
  return {
    asset_id: form.asset.id,
    date: form.date,
    direction: form.type,
    amount: positive(isHk ? toPayload(form).amount : amountOf(form)),
    price: positive(numberOrZero(form.price)),
    quantity: positive(numberOrZero(form.quantity)),
    fee: fee !== undefined && fee >= 0 ? fee : undefined,
    sub_type: form.type === 'dividend' ? form.dividendType : undefined,
  }
}
