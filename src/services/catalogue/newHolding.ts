import type { FirstBuyPayload, MarketPriceEntry, SnapshotPayload } from '@/records/catalogue'
import type { FeeDetail } from '@/records/trades'
import type { BuyEntryMode } from '@/services/trades/buyEntryMode'
import { readNumber } from '@/utils/numberInput'
import { toNumberOrZero } from '@/services/trades/transactionLabels'

/** The catalogue entry that is being added. */
export interface ChosenAsset {
  id: string
  name: string
  /** The name that it is commonly known by. */
  display_name?: string
  code: string
  type: string
  /** "A股", "港股" or "美股". */
  market: string
  currency: string
  is_exchange_traded: boolean
  is_dual_form: boolean
  is_hk_connect_target: boolean
  /** The user holds it already. */
  isAdded: boolean
}

export type AddMode = 'snapshot' | 'transaction'

/** Everything that the page for adding a listed holding takes; typed values are texts. */
export interface NewHoldingForm {
  portfolioId: string
  asset: ChosenAsset
  mode: AddMode
  alias: string
  /** Bought through Hong Kong Connect: prices in HKD, amounts and fees in CNY. */
  hkConnect: boolean
  /** Of the prices. */
  quoteCurrency: string
  /** CNY for one unit of the quote currency; null while it isn't known. */
  exchangeRate: number | null
  market: Partial<Pick<MarketPriceEntry, 'price' | 'original_price' | 'date'>>

  price: string
  quantity: string
  amount: string
  /** The one of quantity and amount that follows the other. */
  derived: 'amount' | 'quantity'
  costPrice: string
  cumulativePnl: string
  isLoss: boolean

  buyDate: string
  buyPrice: string
  buyQuantity: string
  buyAmount: string
  buyFee: string
  entryMode: BuyEntryMode
  hkTradeAmount: string
  hkFee: string
  /** What was paid in all. */
  hkSettleAmount: string
  hkFeeDetail: FeeDetail | null
  defaultFeeRate: number | null

  enableCost: boolean
  enableCumulative: boolean
  enableXirr: boolean
  linkedAssetId: string | null
  cashAccountId: string | null
}

export const isAbove = (value: number | null | undefined): value is number =>
  value !== undefined && value !== null && value > 0
const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals))

/** A rate of exactly 1 for a foreign currency is the answer of a service that has none. */
export function usableRate(currency: string, rate: unknown): number | null {
  if (currency === 'CNY') return 1
  const number = Number(rate)
  return Number.isFinite(number) && number > 0 && number !== 1 ? number : null
}

/** The market's latest price in the quote currency. */
export function resolveQuotePrice({ market, exchangeRate }: NewHoldingForm): number | null {
  if (market.original_price !== undefined && market.original_price !== null)
    return Number(market.original_price)
  return market.price && exchangeRate ? market.price / exchangeRate : null
}

export function isOwnPrice(form: NewHoldingForm): boolean {
  const [typed, quoted] = [readNumber(form.price), resolveQuotePrice(form)]
  return typed !== undefined && isAbove(quoted) && Math.abs(typed - quoted) > 1e-9
}

/** What one unit of price counts in the currency of the amounts; null while that can't be told. */
const amountFactor = (form: NewHoldingForm) => (form.hkConnect ? form.exchangeRate : 1)

/** No market moves this much in a day: a digit too many, or the price of something else. */
export const isFarOff = (typed: number | undefined, known: number | null) =>
  isAbove(typed) && isAbove(known) && Math.max(typed / known, known / typed) > 1.5

/** Keeps price, quantity and amount of a holding consistent: the one typed last decides. */
export function deriveSnapshot(form: NewHoldingForm): Partial<NewHoldingForm> {
  const price = readNumber(form.price)
  const factor = amountFactor(form)
  if (!isAbove(price) || !factor) return {}
  if (form.derived === 'quantity') {
    const amount = readNumber(form.amount)
    return isAbove(amount) ? { quantity: (amount / (price * factor)).toFixed(4) } : {}
  }
  const quantity = readNumber(form.quantity)
  return isAbove(quantity) ? { amount: (quantity * price * factor).toFixed(2) } : {}
}

/** The fee that counts: the one in sight. */
const feeInSight = (form: NewHoldingForm) => (form.hkConnect ? 0 : toNumberOrZero(form.buyFee))

export function deriveBuy(form: NewHoldingForm): Partial<NewHoldingForm> {
  const price = toNumberOrZero(form.buyPrice)
  const fee = feeInSight(form)
  if (form.entryMode === 'amount' && !form.hkConnect) {
    const net = toNumberOrZero(form.buyAmount) - fee
    return { buyQuantity: price > 0 && net > 0 ? (net / price).toFixed(4) : '' }
  }
  const quantity = toNumberOrZero(form.buyQuantity)
  return { buyAmount: quantity > 0 && price > 0 ? (quantity * price + fee).toFixed(2) : '' }
}

/**
 * Turning Hong Kong Connect on or off changes what typed amounts mean, HKD or CNY: they are converted,
 * and emptied while the rate isn't known.
 */
export function switchHkConnect(form: NewHoldingForm, hkConnect: boolean): Partial<NewHoldingForm> {
  const { exchangeRate: rate } = form
  const convert = (text: string) => {
    const amount = readNumber(text)
    if (amount === undefined || !rate) return ''
    return (hkConnect ? amount * rate : amount / rate).toFixed(2)
  }
  const switched = {
    hkConnect,
    amount: convert(form.amount),
    cumulativePnl: convert(form.cumulativePnl),
  }
  return { ...switched, ...deriveBuy({ ...form, ...switched }) }
}

/** CNY paid for one unit of the quote currency in this very trade. */
export function impliedRate(form: NewHoldingForm): number | null {
  const [price, quantity, trade] = [form.buyPrice, form.buyQuantity, form.hkTradeAmount].map(
    toNumberOrZero,
  ) as [number, number, number]
  return price > 0 && quantity > 0 && trade > 0 ? trade / (price * quantity) : null
}

function common(form: NewHoldingForm) {
  const { asset, linkedAssetId, cashAccountId } = form
  return {
    portfolio_id: form.portfolioId,
    system_asset_id: asset.id,
    name: asset.name,
    code: asset.code,
    type: asset.type,
    is_custom: false as const,
    is_exchange_traded: asset.is_exchange_traded,
    is_hk_connect: form.hkConnect,
    enable_cost_pnl: form.enableCost,
    enable_cumulative_pnl: form.enableCumulative,
    xirr_enabled: form.enableXirr,
    ...(form.alias.trim() && { alias: form.alias.trim() }),
    ...(linkedAssetId && { linked_asset_id: linkedAssetId }),
    ...(cashAccountId && !linkedAssetId && { cash_account_id: cashAccountId }),
  }
}

const dated = (date: string | undefined) => (date?.includes('-') ? { price_date: date } : {})

export function firstBuyPayload(form: NewHoldingForm): FirstBuyPayload {
  const rate = form.hkConnect ? impliedRate(form) : null
  const { price, date } = form.market
  return {
    ...common(form),
    add_mode: 'transaction',
    first_tx_date: form.buyDate,
    first_tx_price: toNumberOrZero(form.buyPrice),
    first_tx_quantity: toNumberOrZero(form.buyQuantity),
    first_tx_fee: rate ? toNumberOrZero(form.hkFee) / rate : feeInSight(form),
    first_tx_rate: rate,
    first_tx_fee_detail: form.hkConnect ? form.hkFeeDetail : null,
    subscription_fee_rate: form.defaultFeeRate,
    ...(price && {
      price,
      ...dated(date),
      original_currency: form.quoteCurrency,
      ...(form.exchangeRate && { exchange_rate: form.exchangeRate }),
    }),
  }
}

/** The holding as it stands on this day. */
export function snapshotPayload(form: NewHoldingForm, today: string): SnapshotPayload {
  const rate = form.exchangeRate ?? 1
  const typed = toNumberOrZero(form.amount)
  const price = toNumberOrZero(form.price)
  const cost = toNumberOrZero(form.costPrice)
  const baseline = toNumberOrZero(form.cumulativePnl) * (form.isLoss ? -1 : 1)
  return {
    ...common(form),
    amount: form.hkConnect ? typed : typed * rate,
    original_amount: form.hkConnect ? rounded(typed / rate, 6) : typed,
    quantity: toNumberOrZero(form.quantity),
    ...(form.enableCost && {
      original_cost_price: cost,
      cost_price_source: 'manual' as const,
      cost_price_date: today,
      cost_price: form.quoteCurrency === 'CNY' ? cost : rounded(cost * rate, 6),
    }),
    ...(form.enableCumulative && {
      cumulative_pnl_original: form.hkConnect ? rounded(baseline / rate, 6) : baseline,
      cumulative_pnl_date: today,
    }),
    original_price: price,
    price: form.quoteCurrency === 'CNY' ? price : rounded(price * rate, 4),
    ...(isOwnPrice(form) ? {} : dated(form.market.date)),
    original_currency: form.quoteCurrency,
    exchange_rate: rate,
  }
}

/** Which fields of the form in sight are filled in, for telemetry. */
export function collectFilledFields(form: NewHoldingForm): {
  filled_fields: string[]
  empty_fields: string[]
} {
  const fields: [string, string][] =
    form.mode === 'transaction'
      ? [
          ['tx_date', form.buyDate],
          ['tx_price', form.buyPrice],
          ['tx_quantity', form.buyQuantity],
          ['tx_amount', form.buyAmount],
        ]
      : [
          ['price', form.price],
          ['quantity', form.quantity],
          ['amount', form.amount],
          ...(form.enableCost ? [['cost_price', form.costPrice] as [string, string]] : []),
          ...(form.enableCumulative ? [['cumulative_pnl', form.cumulativePnl] as [string, string]] : []),
        ]
  const names = (isFilled: boolean) =>
    fields.filter(([, text]) => (text.trim() !== '') === isFilled).map(([name]) => name)
  return { filled_fields: names(true), empty_fields: names(false) }
}
