import type { RecentNavDates, SnapshotPrice } from './catalogue'
import { asks, done, get, list, post, put, record, remove, sends } from './endpoint'

/** What stands before an amount, in the order of every currency list. */
export const currencySymbols = {
  CNY: '¥',
  USD: '$',
  HKD: 'HK$',
  EUR: '€',
  JPY: 'JP¥',
  GBP: '£',
  AUD: 'A$',
  CAD: 'C$',
  SGD: 'S$',
  CHF: 'CHF',
  MOP: 'MOP$',
}
export type Currency = keyof typeof currencySymbols

/** Further values occur, for example the categories of custom assets. */
export type AssetType =
  | 'stock'
  | 'fund'
  | 'etf'
  | 'reits'
  | 'bond'
  | 'bond_cb'
  | 'gold'
  | 'precious_metal'
  | 'fund_hk'
  | 'stock_hk'
  | 'stock_us'
  | 'etf_hk'
  | 'cash'
  | 'commodity'
  | 'real_estate'
  | 'other'
  | 'custom'
  | (string & {})

export type MarketCode = 'a' | 'hk' | 'us'

export interface ExchangeRateQuote {
  /** CNY per unit of the currency. */
  rate: number
}

export interface TradingDayCheck {
  is_trading_day: boolean
  prev_trading_day: string
  next_trading_day: string
}

/** A target price of one holding, in the holding's own currency. */
export interface PriceAnchor {
  id: string
  asset_id?: string
  direction: 'buy' | 'sell'
  anchor_price: number | string | null
  remark?: string | null
  /** Missing counts as on. */
  notify_enabled?: boolean
  status: 'active' | 'triggered'
  triggered_at?: string | null
  current_price?: number | null
  price_date?: string | null
  /** How far the price is above the anchor, in percent. */
  deviation_pct?: number | null
  original_currency?: string
}

/** An anchor in the list of all of them. */
export interface PriceAnchorMonitorItem extends PriceAnchor {
  asset_id: string
  asset_name: string
  code: string
  portfolio_id: string
  portfolio_name: string
}

/** What the user sets of a price anchor. */
export interface PriceAnchorPayload {
  direction?: PriceAnchor['direction']
  anchor_price?: number
  remark?: string
  notify_enabled?: boolean
  /** Waits for the price anew. */
  status?: 'active'
}

/** A listed holding with what it is watched for. */
export interface EditableAnchorAsset {
  asset_id: string
  asset_name: string
  code: string
  /** In the holding's own currency. */
  current_price: number | null
  price_date: string | null
  /** Missing means CNY. */
  original_currency?: string | null
  buy_anchor?: PriceAnchor | null
  sell_anchor?: PriceAnchor | null
}

/** What the user set of several anchors of one portfolio. */
export interface PriceAnchorBatch {
  portfolio_id: string
  /** Of the anchors that are set by this. */
  buy_notify_enabled: boolean
  sell_notify_enabled: boolean
  items: PriceAnchorBatchItem[]
}
export interface PriceAnchorBatchItem {
  asset_id: string
  direction: PriceAnchor['direction']
  /** Null takes the anchor away. */
  anchor_price: number | null
  remark: string | null
}

/** The newest rate, or that of an earlier day. */
export const getExchangeRate = get(
  '/exchange-rates/latest/:from/:to',
  record<ExchangeRateQuote>('rate'),
  asks<{ date?: string }>(),
)
export const checkTradingDay = get(
  '/utils/trading-day-check',
  record<TradingDayCheck>('is_trading_day'),
  asks<{ date: string; market: string }>(),
)
/** The days of a holding's newest published prices. */
export const getPriceDates = get(
  '/assets/:id/recent-net-value-dates',
  record<RecentNavDates>('dates'),
  asks<{ count?: number }>(),
)
export const getPriceOn = get(
  '/assets/:id/snapshot-price',
  record<SnapshotPrice>('has_price'),
  asks<{ date: string }>(),
)
export const getPriceAnchors = get('/assets/:id/price-anchors', list<PriceAnchor>())
export const getPriceAnchorMonitor = get(
  '/price-anchors/monitor',
  list<PriceAnchorMonitorItem>(),
  asks<{ direction: 'all' | 'buy' | 'sell'; status: 'all' | 'active' | 'triggered'; limit?: number }>(),
)
export const createPriceAnchor = post('/assets/:id/price-anchors', done, sends<PriceAnchorPayload>())
export const updatePriceAnchor = put('/price-anchors/:id', done, sends<PriceAnchorPayload>())
export const deletePriceAnchor = remove('/price-anchors/:id', done)
export const getEditableAnchors = get('/price-anchors/portfolio/:id/editable', list<EditableAnchorAsset>())
export const savePriceAnchors = post('/price-anchors/batch', done, sends<PriceAnchorBatch>())
/** Whether the operators offer today's quotes to this user. */
export const getDailyQuoteEntry = get('/daily-quote/entry', record<{ visible: boolean }>('visible'))
