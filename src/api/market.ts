import type { RecentNavDates, SnapshotPrice } from './catalogue'
import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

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
  /** Null takes the anchor away; without one it stays, and only reminds as is said for its direction. */
  anchor_price?: number | null
  /** Left out it stays. */
  remark?: string | null
}

/** How a day on the stock exchange stands, as users read it. */
export const marketStatusTexts = {
  pre_market: '未开盘',
  intraday: '盘中',
  lunch_break: '午间休市',
  post_market: '已收盘',
  /** The day's net values are out, too. */
  disclosed: '已收盘',
  closed: '休市',
}
export type MarketStatus = keyof typeof marketStatusTexts

export interface MarketSession {
  market: string
  label: string
  /** One of the texts above. */
  text: string
  /** Of the quotes, as HH:MM; may be empty. */
  time: string
}

/** How far an estimate can be trusted. */
export interface QuoteConfidence {
  /** Dots that are filled; none means no grade. */
  score?: number
  max_score?: number
  grade?: 'high' | 'medium' | 'low'
  label?: string
  hint?: string
}

/** How one listed asset moves today, whichever portfolios hold it. */
export interface DailyQuoteHolding {
  system_asset_id: string
  name: string
  code: string
  type: AssetType
  market: string
  is_exchange_traded: boolean
  /** "none" when nothing tells yet what the day brings. */
  kind: string
  /** In percent. */
  change_pct?: number | null
  /** The sign of the change, where that isn't known. */
  direction?: number
  /** Change, price and gains are worked out ahead of the published ones. Only operators get such figures. */
  is_estimate?: boolean
  confidence?: QuoteConfidence | null
  price?: number | null
  currency?: string
  /** Of a fund: its newest published net value, and what that changed. */
  last_nav_price?: number | null
  last_nav_pct?: number | null
  data_date?: string
  /** Market value in CNY. */
  amount: number
  /** The same in the currency in which the asset is settled. */
  book_amount?: number | null
  book_currency?: string
  gain?: number | null
  gain_book?: number | null
  /** In the display currency; null where it has no part in the total of the day. */
  gain_display?: number | null
  /** The index that a fund tracks, with its level and change on the day of the row. */
  index_code?: string
  index_name?: string
  index_price?: number | null
  index_change_pct?: number | null
  portfolio_names?: string[]
  portfolio_count?: number
}

export interface DailyQuotes {
  /** False while the service has switched today's quotes off. */
  estimate_enabled?: boolean
  holdings?: DailyQuoteHolding[]
  /** In CNY, but for the gain. */
  summary?: {
    total_amount?: number
    /** The part of it whose change is known. */
    covered_amount?: number
    total_gain?: number
    total_pct?: number
  }
  /** Of the A-shares. */
  market_status?: MarketStatus | ''
  market_sessions?: MarketSession[]
  /** The day to which today's profit belongs. */
  ref_date?: string
  display_currency?: string
  /** Of the quotes, as YYYY-MM-DD HH:MM:SS. */
  data_time?: string
  has_estimate?: boolean
}

/** The newest rate, or that of an earlier day. */
export const getExchangeRate = get(
  '/exchange-rates/latest/:from/:to',
  record<ExchangeRateQuote>('rate'),
  queryParams<{ date?: string }>(),
)
export const checkTradingDay = get(
  '/utils/trading-day-check',
  record<TradingDayCheck>('is_trading_day'),
  queryParams<{ date: string; market: string }>(),
)
/** The days of a holding's newest published prices. */
export const getPriceDates = get(
  '/assets/:id/recent-net-value-dates',
  record<RecentNavDates>('dates'),
  queryParams<{ count?: number }>(),
)
export const getPriceOn = get(
  '/assets/:id/snapshot-price',
  record<SnapshotPrice>('has_price'),
  queryParams<{ date: string }>(),
)
export const getPriceAnchors = get('/assets/:id/price-anchors', list<PriceAnchor>())
export const getPriceAnchorMonitor = get(
  '/price-anchors/monitor',
  list<PriceAnchorMonitorItem>(),
  queryParams<{
    direction: 'all' | 'buy' | 'sell'
    status: 'all' | 'active' | 'triggered'
    limit?: number
  }>(),
)
export const createPriceAnchor = post('/assets/:id/price-anchors', noContent, jsonBody<PriceAnchorPayload>())
export const updatePriceAnchor = put('/price-anchors/:id', noContent, jsonBody<PriceAnchorPayload>())
export const deletePriceAnchor = remove('/price-anchors/:id', noContent)
export const getEditableAnchors = get('/price-anchors/portfolio/:id/editable', list<EditableAnchorAsset>())
export const savePriceAnchors = post('/price-anchors/batch', noContent, jsonBody<PriceAnchorBatch>())
export const getDailyQuotes = get(
  '/daily-quote/portfolio',
  record<DailyQuotes>(),
  queryParams<{ refresh?: 1 }>(),
)
/** Whether the operators offer today's quotes to this user. */
export const getDailyQuoteEntry = get('/daily-quote/entry', record<{ visible: boolean }>('visible'))
