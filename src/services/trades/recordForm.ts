import type { Asset, DividendMode } from '@/api/assets'
import { daysBetween } from '@/api/days'
import { round } from '@/api/numbers'
import type { FeeDetail, SameDayParams, Transaction, TransactionType } from '@/api/trades'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import type { BuyEntryMode } from './buyEntryMode'
import { receivedProblem } from './dividend'
import type { MoneySource } from './moneySource'
import { noteDifference } from './trade'
import { buildTransactionPayload } from './transactionPayload'

/** The form for a trade or a dividend. Numbers are texts, typed or calculated. */
export interface RecordForm {
  /** Has no id until it has loaded. */
  asset: Asset
  type: TransactionType
  date: string
  /** The quantity that can be sold on that day, if it differs from the current one. */
  held?: number
  /** In the currency of the displayed amounts: CNY for Hong Kong Connect, otherwise the asset's. */
  originalAmount: string
  quantity: string
  fee: string
  remark: string
  /** In the asset's currency. */
  price: string
  /** CNY per unit of the asset's currency; null if unknown. */
  exchangeRate: number | null
  buyEntryMode: BuyEntryMode

  /** The id of a dividend passed on by another page. */
  dividendId?: string
  dividendType: DividendMode
  dividendCashMode: 'total' | 'unit'
  dividendUnitPrice: string
  dividendBaseQuantity: string
  taxInput: string
  actualInput: string
  /** The amount after tax; "" if no tax was deducted. */
  dividendActualAmount: string

  /** The contract note of a Hong Kong Connect trade, in CNY. */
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
/** Whether the user types the amount, and the quantity is calculated. */
const isAmountEntry = (form: RecordForm) =>
  form.type === 'buy' && !isHkConnect(form) && form.buyEntryMode === 'amount'

export const amountOf = (form: RecordForm) => numberOrZero(form.originalAmount)
export const holdingOf = (form: RecordForm) => form.held ?? numberOrZero(form.asset.quantity)

/** The maximum number of days between the sale of all units and the last dividend. */
const maxDaysUntilPaid = 30

/** Whether this is a dividend of a closed position, up to 30 days after the final sale. It can still be saved. */
export const isDividendOfClosedPosition = ({ type, date, asset: { cleared_date } }: RecordForm): boolean =>
  type === 'dividend' && Boolean(cleared_date) && daysBetween(cleared_date!, date) <= maxDaysUntilPaid

/**
 * The units held on a day that haven't been sold since; undefined if a later baseline makes that unknown. `entries`
 * are sorted newest first, and include that day.
 */
export function heldSince(day: string, quantity: number, entries: Transaction[]): number | undefined {
  let heldThen = quantity
  let lowestQuantity = quantity
  for (const entry of entries) {
    if (entry.date.slice(0, 10) <= day) return Math.max(0, round(lowestQuantity, 4))
    if (entry.type === 'initial' || entry.type === 'calibration') return undefined
    const units = entry.type === 'dividend' && entry.sub_type === 'cash' ? 0 : numberOrZero(entry.quantity)
    heldThen += entry.type === 'sell' ? units : -units
    lowestQuantity = Math.min(lowestQuantity, heldThen)
  }
  // Nothing was held before the first entry.
  return 0
}

export function isForeign({ asset }: RecordForm): boolean {
  return Boolean(asset.original_currency) && asset.original_currency !== 'CNY'
}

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
  // The button is enabled for invalid numbers, so that pressing it shows the error.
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

/** The label of the first visible field with an invalid number. */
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

/** By how much the total of a contract note differs from amount and fees; 0 while the total isn't typed. */
export function contractNoteGap(form: RecordForm): number {
  if (!isHkTrade(form)) return 0
  return noteDifference(
    { trade: form.hkTradeAmount, fee: form.hkFee, settle: form.hkSettleAmount },
    form.type,
  )
}

/**
 * By how much the sale exceeds the held quantity; 0 if it doesn't, or if it is dated before the last baseline.
 * Compared with four decimals, as many as can be typed.
 */
export function oversold(form: RecordForm): number {
  const held = holdingOf(form)
  if (form.type !== 'sell' || form.asset.is_custom || held <= 0) return 0
  const anchor = form.asset.position_anchor_price_date?.slice(0, 10)
  if (anchor && form.date.slice(0, 10) < anchor) return 0
  return Math.max(0, round(numberOrZero(form.quantity), 4) - round(held, 4))
}

/** The amount that the entry adds to the payment account or takes from it, in the displayed currency. */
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
    // Updates the direction, as the fees may have been typed before the type was changed.
    hkFeeDetail: fees && { ...fees, direction: type === 'sell' ? 'sell' : 'buy' },
    exchangeRate: form.exchangeRate ?? undefined,
    hkConnect: isHkConnect(form),
  })
}

/** The data by which the backend finds an equal trade on the same day. */
export function sameDayParams(form: RecordForm): SameDayParams {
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
