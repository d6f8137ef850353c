import type { Asset, DividendMode } from '@/records/assets'
import type { FeeDetail, TransactionType } from '@/records/trades'
import { calcBuyAmount, calcBuyQuantity, type BuyEntryMode } from './buyEntryMode'
import { readNumber } from '@/utils/numberInput'
import { calcFeeFromAmount, calcFeeFromInclusiveAmount, isOffExchangeFund } from './feeMath'
import { toNumberOrZero } from './transactionLabels'
import { buildTransactionPayload } from './transactionPayload'

/** Everything that the page for recording a trade or a dividend holds; typed values are texts. */
export interface RecordForm {
  asset: Asset
  assetLoaded: boolean
  type: TransactionType
  date: string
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
  /** Which of the two follows the other. */
  derivedField: 'amount' | 'quantity'
  feeUserEdited: boolean

  dividendType: DividendMode
  dividendCashMode: 'total' | 'unit'
  dividendUnitPrice: string
  dividendBaseQuantity: string
  /** The total that was handed over, from which a reinvested quantity follows. */
  reinvestBaseAmount: string
  taxInput: string
  actualInput: string
  /** What arrived after tax, "" when the whole total did. */
  dividendActualAmount: string

  /** The contract note of a trade through Hong Kong Connect, in CNY. */
  hkTradeAmount: string
  hkFee: string
  hkSettleAmount: string
  hkFeeDetail: FeeDetail | null

  /** Null: nobody chose yet; "": the user wants none. */
  linkedAssetId: string | null
  cashAccountId: string | null
}

export const isHkConnect = (form: RecordForm) => form.asset.is_hk_connect === true
export const isHkTrade = (form: RecordForm) => isHkConnect(form) && form.type !== 'dividend'
export const isCashDividend = (form: RecordForm) => form.type === 'dividend' && form.dividendType === 'cash'
export const isReinvestment = (form: RecordForm) =>
  form.type === 'dividend' && form.dividendType === 'reinvest'
/** A buy is typed as an amount, and the quantity follows. */
export const isAmountEntry = (form: RecordForm) =>
  form.type === 'buy' && !isHkConnect(form) && form.buyEntryMode === 'amount'

export const amountOf = (form: RecordForm) => toNumberOrZero(form.originalAmount)
export const holdingOf = (form: RecordForm) => toNumberOrZero(form.asset.quantity)

export function isForeign({ asset }: RecordForm): boolean {
  return Boolean(asset.original_currency) && asset.original_currency !== 'CNY'
}

export function defaultFeeRateOf(asset: Asset): number | null {
  const rate = readNumber(String(asset.subscription_fee_rate ?? ''))
  return rate ?? null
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
    dividendPreference: isDividend && !form.asset.is_custom && form.assetLoaded,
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

const fixed = (value: number | null | undefined, decimals: number) => (value ? value.toFixed(decimals) : '')
const product = (a: number, b: number) => (a > 0 && b > 0 ? a * b : null)
const quotient = (a: number, b: number) => (a > 0 && b > 0 ? a / b : null)

/** The field that follows from the others, after any of them changed. */
export function derive(form: RecordForm): Partial<Pick<RecordForm, 'quantity' | 'originalAmount'>> {
  const [price, quantity, amount] = [form.price, form.quantity, form.originalAmount].map(toNumberOrZero) as [
    number,
    number,
    number,
  ]
  const followsAmount = form.derivedField === 'quantity'
  if (form.type === 'buy') {
    const fee = toNumberOrZero(form.fee)
    return followsAmount
      ? { quantity: fixed(calcBuyQuantity({ amount, price, fee })?.quantity, 4) }
      : { originalAmount: fixed(calcBuyAmount({ quantity, price, fee }), 2) }
  }
  if (form.type === 'sell') {
    return followsAmount
      ? { quantity: fixed(quotient(amount, price), 4) }
      : { originalAmount: fixed(product(quantity, price), 2) }
  }
  if (isReinvestment(form)) {
    const rate = isHkConnect(form) ? (form.exchangeRate ?? 0) : 1
    const total = product(quantity, price)
    if (total && rate > 0) return { originalAmount: fixed(total * rate, 2) }
    return form.reinvestBaseAmount ? {} : { originalAmount: '' }
  }
  if (isCashDividend(form) && form.dividendCashMode === 'unit') {
    const [units, each] = [toNumberOrZero(form.dividendBaseQuantity), toNumberOrZero(form.dividendUnitPrice)]
    return { originalAmount: fixed(product(units, each), 2) }
  }
  return {}
}

/** The quantity that a handed-over dividend buys at the price of its day. */
export function reinvestedQuantity(form: RecordForm): string {
  const total = toNumberOrZero(form.reinvestBaseAmount)
  const rate = isHkConnect(form) ? (form.exchangeRate ?? 0) : 1
  return fixed(quotient(rate > 0 ? total / rate : 0, toNumberOrZero(form.price)), 4)
}

/** The fee by the fund's default rate; null where no rate applies or the user typed a fee. */
export function defaultFee(form: RecordForm): string | null {
  const rate = defaultFeeRateOf(form.asset)
  const applies = form.type === 'buy' && !isHkConnect(form) && isOffExchangeFund(form.asset)
  if (!applies || rate === null || form.feeUserEdited) return null
  const net = toNumberOrZero(form.quantity) * toNumberOrZero(form.price)
  const fee =
    form.derivedField === 'quantity'
      ? calcFeeFromInclusiveAmount(amountOf(form), rate)
      : calcFeeFromAmount(net, rate)
  return fee === null ? '0' : fee.toFixed(2)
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

/** The typed amounts of a contract note that don't add up, when all three were typed. */
export function contractNoteGap(form: RecordForm): number {
  if (!isHkTrade(form) || form.hkSettleAmount.trim() === '') return 0
  const [trade, fee, settled] = [form.hkTradeAmount, form.hkFee, form.hkSettleAmount].map(toNumberOrZero) as [
    number,
    number,
    number,
  ]
  const gap = settled - (form.type === 'buy' ? trade + fee : trade - fee)
  return Math.abs(gap) < 0.005 ? 0 : gap
}

const round4 = (value: number) => Math.round(value * 10_000) / 10_000

/**
 * How much more is sold than is held; 0 when it isn't, or when the sale lies before the day on which
 * the holding was calibrated. Both are compared with four decimals, as many as can be typed.
 */
export function oversold(form: RecordForm): number {
  const held = holdingOf(form)
  if (form.type !== 'sell' || form.asset.is_custom || held <= 0) return 0
  const anchor = form.asset.position_anchor_price_date?.slice(0, 10)
  if (anchor && form.date.slice(0, 10) < anchor) return 0
  return Math.max(0, round4(toNumberOrZero(form.quantity)) - round4(held))
}

/** What the trade or dividend moves on the account that funds or receives it, in the shown currency. */
export function movedMoney(form: RecordForm): number {
  if (isHkTrade(form)) {
    const [trade, fee] = [toNumberOrZero(form.hkTradeAmount), toNumberOrZero(form.hkFee)]
    return form.type === 'buy' ? trade + fee : trade - fee
  }
  if (isCashDividend(form)) return toNumberOrZero(form.dividendActualAmount) || amountOf(form)
  return form.type === 'sell' ? amountOf(form) - toNumberOrZero(form.fee) : amountOf(form)
}

export function toPayload(form: RecordForm) {
  const { hkFeeDetail: fees, type } = form
  return buildTransactionPayload({
    ...form,
    // The fees may have been typed before the tab was changed.
    hkFeeDetail: fees && { ...fees, direction: type === 'sell' ? 'sell' : 'buy' },
    exchangeRate: form.exchangeRate ?? undefined,
    cashAccountId: form.cashAccountId || null,
    cashLinkEnabled: Boolean(form.cashAccountId),
    hkConnect: isHkConnect(form),
  })
}

/** What the service compares to tell that a trade is in the books already. */
export function sameDayParams(form: RecordForm, date: string) {
  const isHk = isHkTrade(form)
  const positive = (value: number) => (value > 0 ? value : undefined)
  const fee = readNumber(isHk ? form.hkFee : form.fee)
  return {
    asset_id: form.asset.id,
    date,
    direction: form.type,
    amount: positive(isHk ? toPayload(form).amount : amountOf(form)),
    price: positive(toNumberOrZero(form.price)),
    quantity: positive(toNumberOrZero(form.quantity)),
    fee: fee !== undefined && fee >= 0 ? fee : undefined,
    sub_type: form.type === 'dividend' ? form.dividendType : undefined,
  }
}
