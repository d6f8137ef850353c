import type { Asset, DividendMode } from '@/api/assets'
import { writeCorrection } from '@/api/corrections'
import type { FeeDetail, TransactionPayload, TransactionType } from '@/api/trades'
import { numberOrZero } from '@/utils/numberInput'
import { noSource, sourceIds, type MoneySource } from './moneySource'
import { dateKindOf } from './transactionLabels'

type TypedValue = string | number | null | undefined

/** The form's data for the preview and for saving. */
export interface TransactionForm {
  asset: Asset
  type: TransactionType
  date: string
  dividendType?: DividendMode
  /**
   * In the currency of the displayed amounts: CNY for Hong Kong Connect, otherwise the asset's. For a cash dividend,
   * before tax; for a correction of a custom asset, the new value.
   */
  originalAmount?: TypedValue
  quantity?: TypedValue
  fee?: TypedValue
  remark?: string
  /** From the asset's currency to CNY. */
  exchangeRate?: TypedValue
  source?: MoneySource
  /** In the asset's currency, i.e. HKD for Hong Kong Connect. */
  price?: TypedValue
  /** The id of the dividend in the market data; "own" if the user has said that this is a different dividend. */
  dividendId?: string
  /** The amount of a cash dividend after tax. */
  dividendActualAmount?: TypedValue
  hkConnect?: boolean
  /** In CNY, without fees. */
  hkTradeAmount?: TypedValue
  hkFee?: TypedValue
  hkFeeDetail?: FeeDetail | null
}

export function buildTransactionPayload(form: TransactionForm): TransactionPayload {
  const { asset, type, date, hkConnect = false } = form
  const common = {
    asset_id: asset.id,
    portfolio_id: asset.portfolio_id,
    type,
    date,
    as_of_date: date,
    date_kind: dateKindOf(asset).dateKind,
    original_currency: asset.original_currency || 'CNY',
    remark: form.remark ?? '',
  }
  if (hkConnect && (type === 'buy' || type === 'sell')) {
    return { ...common, ...hkConnectTrade(form), ...funding(form) }
  }
  if (type === 'adjustment') {
    return asset.is_custom
      ? { ...common, ...customCorrection(form), date_kind: 'entry' }
      : { ...common, ...quantityCorrection(form) }
  }
  const figures = hkConnect ? hkConnectDividend(form) : trade(form)
  const dividendLink = type === 'dividend' && form.dividendId ? { dividend_id: form.dividendId } : {}
  return { ...common, ...figures, ...funding(form), ...dividendLink }
}

function rateOf(form: TransactionForm): number {
  return numberOrZero(form.exchangeRate) || 1
}

function prices(price: TypedValue, rate: number): Pick<TransactionPayload, 'original_price' | 'price'> {
  const own = numberOrZero(price)
  return own > 0 ? { original_price: own, price: own * rate } : { original_price: null, price: null }
}

function funding({ source = noSource }: TransactionForm): Partial<TransactionPayload> {
  const { cash_account_id, ...ids } = sourceIds(source)
  return {
    client_supports_cash: source.kind === 'cash',
    ...ids,
    // In the preview, a cash account that doesn't exist yet has no id.
    cash_account_id: cash_account_id || undefined,
  }
}

/** Priced in HKD and paid in CNY, so the exchange rate is calculated from the trade. */
function hkConnectTrade(form: TransactionForm) {
  const [price, quantity, traded, fee] = [form.price, form.quantity, form.hkTradeAmount, form.hkFee].map(
    numberOrZero,
  ) as [number, number, number, number]
  const rate = price * quantity > 0 ? traded / (price * quantity) : 1
  const amount = form.type === 'buy' ? traded + fee : traded
  return {
    amount,
    quantity,
    fee,
    original_amount: rate ? amount / rate : amount,
    original_fee: rate ? fee / rate : fee,
    exchange_rate: rate,
    ...prices(price, rate),
    settlement_currency: 'CNY' as const,
    fee_detail: form.hkFeeDetail ?? null,
  }
}

/** The difference between the new and the current value. The new value is stored in the remark. */
function customCorrection(form: TransactionForm) {
  const { asset } = form
  const rate = rateOf(form)
  const value = numberOrZero(form.originalAmount)
  const fee = numberOrZero(form.fee)
  const change = value - (numberOrZero(asset.original_amount) || numberOrZero(asset.amount))
  return {
    amount: change * rate,
    quantity: 0,
    fee: fee * rate,
    original_amount: change,
    original_fee: fee,
    exchange_rate: rate,
    remark: writeCorrection(value, form.remark),
  }
}

function quantityCorrection(form: TransactionForm) {
  return {
    amount: 0,
    quantity: numberOrZero(form.quantity) - numberOrZero(form.asset.quantity),
    fee: 0,
    original_amount: 0,
    exchange_rate: rateOf(form),
  }
}

const isCashDividend = (form: TransactionForm) => form.type === 'dividend' && form.dividendType === 'cash'

/** The amount paid or received. For a cash dividend, the amount after tax if typed. */
function movedAmount(form: TransactionForm): number {
  const received = isCashDividend(form) ? numberOrZero(form.dividendActualAmount) : 0
  return received > 0 ? received : numberOrZero(form.originalAmount)
}

/** Amounts are typed in CNY, and converted with the exchange rate of the dividend's date. */
function hkConnectDividend(form: TransactionForm) {
  const rate = rateOf(form)
  const amount = movedAmount(form)
  const fee = numberOrZero(form.fee)
  const isCash = form.dividendType === 'cash'
  return {
    sub_type: form.dividendType,
    amount,
    quantity: isCash ? 0 : numberOrZero(form.quantity),
    fee,
    original_amount: amount / rate,
    original_fee: fee / rate,
    gross_amount: isCash ? numberOrZero(form.originalAmount) : null,
    exchange_rate: rate,
    settlement_currency: 'CNY' as const,
    ...prices(form.price, rate),
  }
}

function trade(form: TransactionForm) {
  const rate = rateOf(form)
  const amount = movedAmount(form)
  const fee = numberOrZero(form.fee)
  const isCash = isCashDividend(form)
  return {
    ...(form.type === 'dividend' && { sub_type: form.dividendType }),
    amount: amount * rate,
    quantity: form.asset.is_custom || isCash ? 0 : numberOrZero(form.quantity),
    fee: fee * rate,
    original_amount: amount,
    original_fee: fee,
    gross_amount: isCash ? numberOrZero(form.originalAmount) : null,
    exchange_rate: rate,
    ...prices(form.price, rate),
  }
}
