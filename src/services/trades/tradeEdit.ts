import type { DividendMode } from '@/api/assets'
import { round } from '@/api/numbers'
import type { FeeDetail, Transaction, TransactionDetail, TransactionPayload } from '@/api/trades'
import { getAssetDisplayCurrency, getOriginalCurrency } from '@/services/assets/holdingMoney'
import { formatAmount } from '@/utils/format'
import { applyVersions, mergeEdits } from '@/utils/mergeEdits'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { receivedProblem } from './dividend'
import { dayOfTrade, type DatedTrade } from './recordDates'
import { figureText, noteDifference, type ContractNote, type TypedTrade } from './trade'
import { grossAmountIn, tradeAmount, tradeAmountIn, tradeFee, unitPrice } from './tradeMoney'
import { getOriginalFee } from './transactionLabels'

/** The form for editing a stored transaction; numbers are texts. */
export interface TradeEdit {
  type: string
  isCustom: boolean
  isHkConnect: boolean
  dividendType: DividendMode
  date: string
  /** In the holding's display currency; for a cash dividend, before tax. */
  amount: string
  /** For a cash dividend, the amount after tax; "" if no tax was deducted. */
  received: string
  /** As typed; "" if the received amount was typed instead. */
  tax: string
  quantity: string
  price: string
  fee: string
  note: ContractNote
  noteItems: FeeDetail | null
  remark: string
}

const isTrade = ({ type }: Pick<TradeEdit, 'type'>) => type === 'buy' || type === 'sell'
const isCashDividend = ({ type, dividendType }: TradeEdit) => type === 'dividend' && dividendType === 'cash'
const isHkTrade = (edit: TradeEdit) => edit.isHkConnect && isTrade(edit)

/** Formats a number with all its decimals, but at least `decimals`. */
function exactText(value: number | null | undefined, decimals: number): string {
  const number = round(Number(value) || 0, 8)
  return (String(number).split('.')[1] ?? '').length > decimals ? String(number) : number.toFixed(decimals)
}

/** The initial form for a stored trade. */
export function storedTrade(entry: Transaction & DatedTrade, isCustom = false): Partial<TypedTrade> {
  const date = dayOfTrade(entry)
  const price = unitPrice(entry)
  const shown = tradeAmount(entry).value
  const amount = entry.is_hk_connect ? shown : Number(entry.original_amount) || shown
  const fee = entry.is_hk_connect ? tradeFee(entry).value : getOriginalFee(entry)
  const figures = { quantity: exactText(entry.quantity, 4), amount: figureText(amount, 2) }
  return {
    date,
    // Without a stored price, it is requested when needed.
    ...(price !== undefined && { price: exactText(price, 4), priceDay: date }),
    fee: figureText(fee, 2),
    ...(isCustom
      ? { leading: 'amount', size: figures.amount }
      : { leading: 'quantity', size: figures.quantity, kept: figures }),
    note: {
      trade: figureText(entry.type === 'buy' ? amount - fee : amount, 2),
      fee: figureText(fee, 2),
    },
    noteItems: entry.fee_detail ?? null,
  }
}

/** The first error in the form; empty if there is none. */
export function editProblem(edit: TradeEdit): string {
  const { amount, quantity, price, fee, note, received, tax } = edit
  const isReinvested = edit.type === 'dividend' && edit.dividendType === 'reinvest'
  const hasFigures = (isTrade(edit) && !edit.isCustom) || isReinvested
  const fields: [label: string, text: string, isShown: boolean, missing?: string][] = [
    ['成交金额', note.trade, isHkTrade(edit), '请输入成交金额'],
    ['费用', note.fee, isHkTrade(edit)],
    ['金额', amount, edit.type !== 'adjustment' && !isHkTrade(edit), '请输入交易金额'],
    ['份额', quantity, hasFigures, isReinvested ? '请输入再投份额' : '请输入份额'],
    ['价格/净值', price, hasFigures, isReinvested ? '请输入当日净值' : '请输入价格/净值'],
    ['手续费', fee, isTrade(edit) && !isHkTrade(edit)],
    ['红利税', tax, isCashDividend(edit)],
    ['实际到账', received, isCashDividend(edit)],
  ]
  for (const [label, text, isShown, missing] of fields) {
    if (!isShown) continue
    const number = readNumber(text)
    if (text.trim() && (number === undefined || number < 0)) return `${label}请只填写数字`
    if (missing && !number) return missing
  }
  const taxProblem = isCashDividend(edit) && receivedProblem(numberOrZero(amount), received, tax)
  if (taxProblem) return taxProblem
  const gap = isHkTrade(edit) ? noteDifference(note, edit.type) : 0
  return gap ? `三项金额对不上，相差 ¥${formatAmount(Math.abs(gap))}` : ''
}

/** The transaction's amount in the displayed currency: for a purchase with the fee, for a cash dividend after tax. */
export function editedAmount(edit: TradeEdit): number {
  const { trade, fee } = edit.note
  if (isHkTrade(edit)) return numberOrZero(trade) + (edit.type === 'buy' ? numberOrZero(fee) : 0)
  return (isCashDividend(edit) && numberOrZero(edit.received)) || numberOrZero(edit.amount)
}

/** The fields that the form can't change, or that the backend calculates from others. */
type UnsentField =
  | 'asset_id'
  | 'portfolio_id'
  | 'type'
  | 'as_of_date'
  | 'date_kind'
  | 'amount'
  | 'fee'
  | 'original_currency'
  | 'exchange_rate'

/** Contains all fields that the form can change. Those of an adjustment include neither quantity nor amount. */
type TradeChange = Partial<TransactionPayload> &
  Omit<TransactionPayload, UnsentField | 'quantity' | 'original_amount'>

/**
 * The changes to send, in the holding's currency. For Hong Kong Connect, amounts are typed in CNY and converted with
 * `rate`. The amount of a purchase includes the fee.
 */
export function toChange(edit: TradeEdit, rate: number): TradeChange {
  const { date, remark, type } = edit
  const common = { date: date.includes('T') ? date : `${date}T00:00:00`, remark }
  if (type === 'adjustment') return common
  const isCash = isCashDividend(edit)
  const fee = numberOrZero(isHkTrade(edit) ? edit.note.fee : edit.fee)
  const scale = edit.isHkConnect ? rate : 1
  return {
    ...common,
    original_amount: editedAmount(edit) / scale,
    original_fee: fee / scale,
    ...(isCash && { gross_amount: numberOrZero(edit.amount) }),
    quantity: isCash ? 0 : numberOrZero(edit.quantity),
    ...(!isCash && !edit.isCustom && { original_price: numberOrZero(edit.price) }),
    ...(type === 'dividend' && { sub_type: edit.dividendType }),
    ...(edit.isHkConnect && { settlement_currency: 'CNY' as const }),
    ...(isHkTrade(edit) && { fee_detail: edit.noteItems }),
  }
}

/** The stored values of the fields that the form can change. */
function storedChange(entry: TransactionDetail): TradeChange {
  const common = { date: `${dayOfTrade(entry)}T00:00:00`, remark: entry.remark ?? '' }
  if (entry.type === 'adjustment') return common
  const isCash = entry.type === 'dividend' && entry.sub_type !== 'reinvest'
  return {
    ...common,
    // The service may only state amounts in CNY.
    original_amount: entry.original_amount || tradeAmountIn(entry, getOriginalCurrency(entry)),
    original_fee: getOriginalFee(entry),
    gross_amount: grossAmountIn(entry, getAssetDisplayCurrency(entry)) || undefined,
    quantity: isCash ? 0 : (entry.quantity ?? undefined),
    original_price: entry.original_price ?? undefined,
    ...(entry.type === 'dividend' && { sub_type: entry.sub_type as DividendMode }),
    settlement_currency: entry.is_hk_connect ? 'CNY' : undefined,
    fee_detail: entry.fee_detail ?? undefined,
  }
}

/** Each depends on the others. */
const figures: (keyof TradeChange)[] = [
  'original_amount',
  'original_fee',
  'gross_amount',
  'quantity',
  'original_price',
  'sub_type',
  'settlement_currency',
  'fee_detail',
]

/**
 * The form's changes to send, with those that another device has made to the transaction since it was opened.
 * `versions`: see `applyVersions`.
 */
export function changeOf(
  { opened, latest }: Record<'opened' | 'latest', TransactionDetail>,
  versions: TradeEdit[],
  rate: number,
): TradeChange {
  const changes = versions.map((version) => toChange(version, rate))
  const current = mergeEdits(changes[0]!, storedChange(opened), storedChange(latest), [figures])
  return applyVersions(current, changes, [figures])
}

/**
 * `held`: the holding's quantity without this sale. `excess`: by how much the new quantity exceeds it, at least 0.
 */
export function oversoldBy(entry: TransactionDetail, quantity: number): { held: number; excess: number } {
  const held = round((Number(entry.asset_info.quantity) || 0) + (Number(entry.quantity) || 0), 4)
  const isSale = entry.type === 'sell' && !entry.asset_info.is_custom
  return { held, excess: isSale && held > 0 ? Math.max(0, round(quantity - held, 4)) : 0 }
}

/**
 * The error if quantity and price of a reinvested dividend don't result in its total. `rate` converts the price to
 * the total's currency.
 */
export function reinvestMismatch({ amount, quantity, price }: TradeEdit, rate: number): string {
  const total = numberOrZero(amount) / rate
  const units = numberOrZero(quantity)
  const each = numberOrZero(price)
  if (!(total > 0 && units > 0 && each > 0)) return ''
  const gap = units * each - total
  if (Math.abs(gap) < Math.max(total * 0.01, 0.01)) return ''
  return `按分红总额÷净值折算约 ${(total / each).toFixed(4)} 份，当前填写 ${units} 份（折算金额${gap > 0 ? '多于' : '少于'}分红总额 ${Math.abs(gap).toFixed(2)}），请核对`
}
