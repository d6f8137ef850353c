import type { Asset } from '@/api/assets'
import type { FirstBuyPayload, MarketPriceResponse, MarketPriceEntry, SnapshotPayload } from '@/api/catalogue'
import { readFigure, round } from '@/api/numbers'
import type { FeeDetail } from '@/api/trades'
import type { Query } from '@/platform/query'
import type { BuyEntryMode } from '@/services/trades/buyEntryMode'
import { sourceIds, type MoneySource } from '@/services/trades/moneySource'
import { figureText } from '@/services/trades/trade'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** The asset that the user is adding. */
export interface ChosenAsset {
  id: string
  name: string
  /** The asset's common name. */
  display_name?: string
  code: string
  type: string
  /** "A股", "港股" or "美股". */
  market: string
  currency: string
  is_exchange_traded: boolean
  is_dual_form: boolean
  is_hk_connect_target: boolean
  /** The user already holds the asset. */
  isAdded: boolean
}

export const chosenAsset = (query: Query): ChosenAsset => ({
  id: query.systemAssetId ?? '',
  name: query.name ?? '',
  display_name: query.displayName,
  code: query.code ?? '',
  type: query.type ?? '',
  market: query.market ?? '',
  currency: query.currency || 'CNY',
  is_exchange_traded: query.isExchangeTraded === 'true',
  is_dual_form: query.dualForm === 'true',
  is_hk_connect_target: query.hkConnectTarget === 'true',
  isAdded: query.isAdded === 'true',
})

/** The parameters for requests about the asset's prices. */
export const instrumentOf = ({ code, type, market, is_exchange_traded }: ChosenAsset) => ({
  code,
  type,
  market: toMarketCode(market),
  is_exchange_traded,
})
export type Instrument = ReturnType<typeof instrumentOf>

export function marketPriceOf(
  { code, type, market, is_exchange_traded: isTraded }: Instrument,
  response: MarketPriceResponse | undefined,
): MarketPriceEntry | undefined {
  return response?.success
    ? response.data?.[`${market}:${type || 'unknown'}:${code}:${isTraded ? 1 : 0}`]
    : undefined
}

export type AddMode = 'snapshot' | 'transaction'

/** The form for adding a holding with a market price. Typed values are texts. */
export interface NewHoldingForm {
  portfolioId: string
  asset: ChosenAsset
  mode: AddMode
  alias: string
  /** Bought through Hong Kong Connect: prices are in HKD, amounts and fees in CNY. */
  hkConnect: boolean
  quoteCurrency: string
  /** CNY per unit of the quote currency; null if unknown. */
  exchangeRate: number | null
  market: Partial<Pick<MarketPriceEntry, 'price' | 'original_price' | 'date'>>

  price: string
  quantity: string
  amount: string
  /** Which of quantity and amount is calculated from the other. */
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
  /** The total paid, including the fee. */
  hkSettleAmount: string
  hkFeeDetail: FeeDetail | null
  defaultFeeRate: number | null

  enableCost: boolean
  enableCumulative: boolean
  enableXirr: boolean
  source: MoneySource
}

export const isAbove = (value: number | null | undefined): value is number =>
  value !== undefined && value !== null && value > 0

/** A rate of exactly 1 for a foreign currency means that the backend has none. */
export function usableRate(currency: string, rate: unknown): number | null {
  if (currency === 'CNY') return 1
  const number = readFigure(rate)
  return isAbove(number) && number !== 1 ? number : null
}

/** The latest market price in the quote currency. */
export function resolveQuotePrice({
  market,
  exchangeRate,
}: Pick<NewHoldingForm, 'market' | 'exchangeRate'>): number | null {
  if (market.original_price !== undefined && market.original_price !== null)
    return readFigure(market.original_price) ?? null
  return market.price && exchangeRate ? market.price / exchangeRate : null
}

export function isOwnPrice(form: NewHoldingForm): boolean {
  const typed = readNumber(form.price)
  const quoted = resolveQuotePrice(form)
  return typed !== undefined && isAbove(quoted) && Math.abs(typed - quoted) > 1e-9
}

/** Converts prices to the currency of the amounts; null if the exchange rate is unknown. */
const amountFactor = (form: NewHoldingForm) => (form.hkConnect ? form.exchangeRate : 1)

/** Whether a typed price differs so much from the market price that it is probably wrong. */
export const isImplausible = (typed: number | undefined, market: number | null) =>
  isAbove(typed) && isAbove(market) && Math.max(typed / market, market / typed) > 1.5

/** Calculates quantity or amount from the other one and the price. */
export function deriveSnapshot(form: NewHoldingForm): Partial<NewHoldingForm> {
  const price = readNumber(form.price)
  const factor = amountFactor(form)
  if (!isAbove(price) || !factor) return {}
  if (form.derived === 'quantity') {
    const amount = readNumber(form.amount)
    return isAbove(amount) ? { quantity: figureText(amount / (price * factor), 4) } : {}
  }
  const quantity = readNumber(form.quantity)
  return isAbove(quantity) ? { amount: figureText(quantity * price * factor, 2) } : {}
}

/** The fee, if the form shows it. */
const visibleFee = (form: NewHoldingForm) => (form.hkConnect ? 0 : numberOrZero(form.buyFee))

/** Whether the user types the amount, and the quantity is calculated. */
export const buysByAmount = ({ entryMode, hkConnect }: NewHoldingForm) => entryMode === 'amount' && !hkConnect

/**
 * Switching Hong Kong Connect changes the currency of the amounts: they are converted, or cleared if the exchange
 * rate is unknown.
 */
export function switchHkConnect(form: NewHoldingForm, hkConnect: boolean): Partial<NewHoldingForm> {
  const { exchangeRate: rate } = form
  const convert = (text: string) => {
    const amount = readNumber(text)
    if (amount === undefined || !rate) return ''
    return figureText(hkConnect ? amount * rate : amount / rate, 2)
  }
  return { hkConnect, amount: convert(form.amount), cumulativePnl: convert(form.cumulativePnl) }
}

/** The exchange rate of this trade: CNY paid per unit of the quote currency. */
export function impliedRate(form: NewHoldingForm): number | null {
  const [price, quantity, trade] = [form.buyPrice, form.buyQuantity, form.hkTradeAmount].map(
    numberOrZero,
  ) as [number, number, number]
  return price > 0 && quantity > 0 && trade > 0 ? trade / (price * quantity) : null
}

function common(form: NewHoldingForm) {
  const { asset } = form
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
    ...sourceIds(form.source),
  }
}

const priceDate = (date: string | undefined) => (date?.includes('-') ? { price_date: date } : {})

export function firstBuyPayload(form: NewHoldingForm): FirstBuyPayload {
  const rate = form.hkConnect ? impliedRate(form) : null
  const { price, date } = form.market
  return {
    ...common(form),
    add_mode: 'transaction',
    first_tx_date: form.buyDate,
    first_tx_price: numberOrZero(form.buyPrice),
    first_tx_quantity: numberOrZero(form.buyQuantity),
    first_tx_fee: rate ? numberOrZero(form.hkFee) / rate : visibleFee(form),
    first_tx_rate: rate,
    first_tx_fee_detail: form.hkConnect ? form.hkFeeDetail : null,
    subscription_fee_rate: form.defaultFeeRate,
    ...(price && {
      price,
      ...priceDate(date),
      original_currency: form.quoteCurrency,
      ...(form.exchangeRate && { exchange_rate: form.exchangeRate }),
    }),
  }
}

/** The request for adding a holding with its current state. */
export function snapshotPayload(form: NewHoldingForm, today: string): SnapshotPayload {
  const rate = form.exchangeRate ?? 1
  const typed = numberOrZero(form.amount)
  const price = numberOrZero(form.price)
  const cost = numberOrZero(form.costPrice)
  const baseline = numberOrZero(form.cumulativePnl) * (form.isLoss ? -1 : 1)
  return {
    ...common(form),
    amount: form.hkConnect ? typed : typed * rate,
    original_amount: form.hkConnect ? round(typed / rate, 6) : typed,
    quantity: numberOrZero(form.quantity),
    ...(form.enableCost && {
      original_cost_price: cost,
      cost_price_source: 'manual' as const,
      cost_price_date: today,
      cost_price: form.quoteCurrency === 'CNY' ? cost : round(cost * rate, 6),
    }),
    ...(form.enableCumulative && {
      cumulative_pnl_original: form.hkConnect ? round(baseline / rate, 6) : baseline,
      cumulative_pnl_date: today,
    }),
    original_price: price,
    price: form.quoteCurrency === 'CNY' ? price : round(price * rate, 4),
    ...(isOwnPrice(form) ? {} : priceDate(form.market.date)),
    original_currency: form.quoteCurrency,
    exchange_rate: rate,
  }
}

/** Whether an existing holding is the one that was sent: same asset, quantity and date. */
export function isSameHolding(
  holding: Asset,
  sent: FirstBuyPayload | SnapshotPayload,
  today: string,
): boolean {
  const isBuy = 'add_mode' in sent
  const [quantity = 0, since] = isBuy ? [sent.first_tx_quantity, sent.first_tx_date] : [sent.quantity, today]
  return (
    holding.portfolio_id === sent.portfolio_id &&
    holding.system_asset_id === sent.system_asset_id &&
    round(holding.quantity ?? 0, 4) === round(quantity, 4) &&
    (holding.first_tx_date ?? since) === since
  )
}

/** The amount that the cash account pays, in its currency. */
export function spendingOf(form: NewHoldingForm): number {
  if (form.mode === 'snapshot') return numberOrZero(form.amount)
  if (form.hkConnect) return numberOrZero(form.hkTradeAmount) + numberOrZero(form.hkFee)
  return numberOrZero(form.buyPrice) * numberOrZero(form.buyQuantity) + numberOrZero(form.buyFee)
}

/** Which visible fields are filled in, for telemetry. */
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
