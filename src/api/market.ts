import type { RecentNavDates, SnapshotPrice } from './catalogue'
import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/** The currency symbols, in the order of currency lists. */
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

/** Other values are possible, e.g. the categories of custom assets. */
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

/** A target price of one holding, in the holding's currency. */
export interface PriceAnchor {
  id: string
  asset_id?: string
  direction: 'buy' | 'sell'
  anchor_price: number | string | null
  remark?: string | null
  /** If missing, notifications are on. */
  notify_enabled?: boolean
  status: 'active' | 'triggered'
  triggered_at?: string | null
  current_price?: number | null
  price_date?: string | null
  /** How far the price is above the target price, in percent. */
  deviation_pct?: number | null
  original_currency?: string
}

/** A target price in the list of all target prices. */
export interface PriceAnchorMonitorItem extends PriceAnchor {
  asset_id: string
  asset_name: string
  code: string
  portfolio_id: string
  portfolio_name: string
}

/** The editable fields of a target price. */
export interface PriceAnchorPayload {
  direction?: PriceAnchor['direction']
  anchor_price?: number
  remark?: string
  notify_enabled?: boolean
  /** Monitors the target price again after it was reached. */
  status?: 'active'
}

/** A holding with a market price, and its target prices. */
export interface EditableAnchorAsset {
  asset_id: string
  asset_name: string
  code: string
  /** In the holding's own currency. */
  current_price: number | null
  price_date: string | null
  /** If missing, CNY. */
  original_currency?: string | null
  buy_anchor?: PriceAnchor | null
  sell_anchor?: PriceAnchor | null
}

/** Changes to target prices of one portfolio. */
export interface PriceAnchorBatch {
  portfolio_id: string
  /** Settings for the target prices in `items`. */
  buy_notify_enabled: boolean
  sell_notify_enabled: boolean
  items: PriceAnchorBatchItem[]
}
export interface PriceAnchorBatchItem {
  asset_id: string
  direction: PriceAnchor['direction']
  /** Null deletes the target price. */
  anchor_price: number | null
  remark: string | null
}

/** The phases of a trading day, as users read them. */
export const marketStatusTexts = {
  pre_market: '未开盘',
  intraday: '盘中',
  lunch_break: '午间休市',
  post_market: '已收盘',
  /** Net asset values of the day have been published, too. */
  disclosed: '已收盘',
  closed: '休市',
}
export type MarketStatus = keyof typeof marketStatusTexts

export interface MarketSession {
  market: string
  label: string
  /** One of `marketStatusTexts`. */
  text: string
  /** The time of the quotes as HH:MM; may be empty. */
  time: string
}

/** How reliable an estimate is. */
export interface QuoteConfidence {
  /** The number of filled dots; 0 hides the rating. */
  score?: number
  max_score?: number
  grade?: 'high' | 'medium' | 'low'
  label?: string
  hint?: string
}

/** An asset with a market price, which the user may hold in several portfolios, and its price change today. */
export interface DailyQuoteHolding {
  system_asset_id: string
  name: string
  code: string
  type: AssetType
  market: string
  is_exchange_traded: boolean
  /** "none" if there is no price or estimate for the day yet. */
  kind: string
  /** In percent. */
  change_pct?: number | null
  /** 1, 0 or -1, if only the sign of the change is known. */
  direction?: number
  /** Change, price and gain are estimates. Only operators get them. */
  is_estimate?: boolean
  confidence?: QuoteConfidence | null
  price?: number | null
  currency?: string
  /** For funds: the latest published net asset value, and its change. */
  last_nav_price?: number | null
  last_nav_pct?: number | null
  data_date?: string
  /** Market value in CNY. */
  amount: number
  /** Market value in the currency in which trades of the asset are paid. */
  book_amount?: number | null
  book_currency?: string
  gain?: number | null
  gain_book?: number | null
  /** In the display currency; null if the day's total excludes the asset. */
  gain_display?: number | null
  /** The index that a fund tracks, with its level and change on `data_date`. */
  index_code?: string
  index_name?: string
  index_price?: number | null
  index_change_pct?: number | null
  portfolio_names?: string[]
  portfolio_count?: number
}

export interface DailyQuotes {
  /** False if the operators have disabled today's quotes. */
  estimate_enabled?: boolean
  holdings?: DailyQuoteHolding[]
  /** Amounts are in CNY, only `total_gain` is in the display currency. */
  summary?: {
    total_amount?: number
    /** The value of the holdings whose change is known. */
    covered_amount?: number
    total_gain?: number
    total_pct?: number
  }
  /** The phase of the trading day on the Chinese stock exchanges. */
  market_status?: MarketStatus | ''
  market_sessions?: MarketSession[]
  /** The Chinese trading day whose profit is shown as today's. */
  ref_date?: string
  display_currency?: string
  /** The time of the quotes as YYYY-MM-DD HH:MM:SS. */
  data_time?: string
  has_estimate?: boolean
}

/** The latest rate, or the rate of an earlier day. */
export const getExchangeRate = get(
  '/exchange-rates/latest/:from/:to',
  record<ExchangeRateQuote>('rate'),
  queryParams<{ date?: string }>(),
)
export const checkTradingDay = get(
  '/utils/trading-day-check',
  record<TradingDayCheck>('is_trading_day', {
    is_trading_day: false,
    prev_trading_day: '',
    next_trading_day: '',
  }),
  queryParams<{ date: string; market: string }>(),
)
/** The dates of the latest published prices of a holding. */
export const getPriceDates = get(
  '/assets/:id/recent-net-value-dates',
  record<RecentNavDates>('dates', { dates: [] }),
  queryParams<{ count?: number }>(),
)
export const getPriceOn = get(
  '/assets/:id/snapshot-price',
  record<SnapshotPrice>('has_price', { has_price: false }),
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
  record<DailyQuotes>(undefined, { holdings: [] }),
  queryParams<{ refresh?: 1 }>(),
)
/** Whether today's quotes are available to this user. */
export const getDailyQuoteEntry = get('/daily-quote/entry', record<{ visible: boolean }>('visible'))
