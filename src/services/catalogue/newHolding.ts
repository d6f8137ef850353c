import type { Asset } from '@/api/assets'
import type { FirstBuyPayload, MarketPriceAnswer, MarketPriceEntry, SnapshotPayload } from '@/api/catalogue'
import { readFigure, round } from '@/api/numbers'
import type { FeeDetail } from '@/api/trades'
import type { Query } from '@/platform/query'
import type { BuyEntryMode } from '@/services/trades/buyEntryMode'
import { sourceIds, type MoneySource } from '@/services/trades/moneySource'
import { figureText } from '@/services/trades/trade'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { numberOrZero, readNumber } from '@/utils/numberInput'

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

/** As the page for adding it is told of it. */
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

/** As the market knows it. */
export const instrumentOf = ({ code, type, market, is_exchange_traded }: ChosenAsset) => ({
  code,
  type,
  market: toMarketCode(market),
  is_exchange_traded,
})
export type Instrument = ReturnType<typeof instrumentOf>

export function marketPriceOf(
  { code, type, market, is_exchange_traded: isTraded }: Instrument,
  answer: MarketPriceAnswer | undefined,
): MarketPriceEntry | undefined {
  return answer?.success
    ? answer.data?.[`${market}:${type || 'unknown'}:${code}:${isTraded ? 1 : 0}`]
    : undefined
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
  source: MoneySource
}

export const isAbove = (value: number | null | undefined): value is number =>
  value !== undefined && value !== null && value > 0

/** Nothing counts as 0. */

/** A rate of exactly 1 for a foreign currency is the answer of a service that has none. */
export function usableRate(currency: string, rate: unknown): number | null {
  if (currency === 'CNY') return 1
  const number = readFigure(rate)
  return isAbove(number) && number !== 1 ? number : null
}

/** The market's latest price in the quote currency. */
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
    return isAbove(amount) ? { quantity: figureText(amount / (price * factor), 4) } : {}
  }
  const quantity = readNumber(form.quantity)
  return isAbove(quantity) ? { amount: figureText(quantity * price * factor, 2) } : {}
}

/** The fee that counts: the one in sight. */
const feeInSight = (form: NewHoldingForm) => (form.hkConnect ? 0 : numberOrZero(form.buyFee))

/** The user says what was paid; the quantity follows. */
export const buysByAmount = ({ entryMode, hkConnect }: NewHoldingForm) => entryMode === 'amount' && !hkConnect

/**
 * Turning Hong Kong Connect on or off changes what typed amounts mean, HKD or CNY: they are converted,
 * and emptied while the rate isn't known.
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

/** CNY paid for one unit of the quote currency in this very trade. */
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

const dated = (date: string | undefined) => (date?.includes('-') ? { price_date: date } : {})

export function firstBuyPayload(form: NewHoldingForm): FirstBuyPayload {
  const rate = form.hkConnect ? impliedRate(form) : null
  const { price, date } = form.market
  return {
    ...common(form),
    add_mode: 'transaction',
    first_tx_date: form.buyDate,
    first_tx_price: numberOrZero(form.buyPrice),
    first_tx_quantity: numberOrZero(form.buyQuantity),
    first_tx_fee: rate ? numberOrZero(form.hkFee) / rate : feeInSight(form),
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
    ...(isOwnPrice(form) ? {} : dated(form.market.date)),
    original_currency: form.quoteCurrency,
    exchange_rate: rate,
  }
}

/** Whether a holding of the books is what was sent: the same instrument, quantity and first day. */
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

/** What the chosen cash account pays, in its own currency. */
export function spendingOf(form: NewHoldingForm): number {
  if (form.mode === 'snapshot') return numberOrZero(form.amount)
  if (form.hkConnect) return numberOrZero(form.hkTradeAmount) + numberOrZero(form.hkFee)
  return numberOrZero(form.buyPrice) * numberOrZero(form.buyQuantity) + numberOrZero(form.buyFee)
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
