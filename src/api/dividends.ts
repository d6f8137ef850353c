import type { DividendMode } from './assets'
import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/**
 * Dividends before tax: amount per unit times units held, paid in cash or in units. Their date is the ex-dividend
 * date. Amounts are in CNY, those with `display_` in the user's currency; ratios are percentages.
 */

/** The part of one portfolio in a dividend, or in all dividends of an asset. */
interface PortfolioPart {
  asset_id: string
  /** Empty for the default portfolio. */
  portfolio_name: string
  quantity: number
  earned: number
  display_earned: number
  /** A percentage of all portfolios' parts. */
  ratio: number
}

export interface DividendShare extends PortfolioPart {
  /** The id that connects the dividend with its transaction. */
  dividend_id?: string
  /** In the currency in which trades of the holding are paid, like the dividend's transaction. */
  settled_earned?: number
  has_recorded: boolean
}

/** One dividend of one asset in all portfolios. */
export interface DividendEvent {
  asset_id: string
  /** Empty for custom assets. */
  system_asset_id: string
  asset_name: string
  asset_code: string
  asset_type?: string | null
  ex_date: string
  /** Empty for dividends that the user entered. */
  record_date: string
  pay_date: string
  /** Before tax per unit, in `original_currency`. */
  cash_div_tax: number
  quantity: number
  amount: number
  display_amount: number
  /** Only in the calendar: the same as `amount`. */
  earned?: number | null
  display_earned?: number | null
  original_currency?: string
  /** Announced; paid but not recorded yet; recorded. */
  status: 'upcoming' | 'unrecorded' | 'recent' | (string & {})
  is_manual?: boolean
  sub_holdings: DividendShare[]
}

export interface DividendBrief {
  has_data: boolean
  events: DividendEvent[]
  unrecorded: DividendEvent[]
  unrecorded_count: number
  upcoming: DividendEvent[]
  recent: DividendEvent[]
  display_currency: string
}

/** The total dividends of one asset, and those of the current year. */
export interface RankedDividends {
  asset_id: string
  /** Empty for custom assets. */
  system_asset_id: string
  asset_name: string
  asset_code: string
  asset_type?: string | null
  total_earned: number
  display_total_earned: number
  /** Null if it equals the figure for all years. */
  this_year_earned: number | null
  display_this_year_earned: number | null
  ratio: number
  this_year_ratio: number | null
  sub_holdings: RankedShare[]
}

export interface RankedShare extends PortfolioPart {
  this_year_earned: number
  display_this_year_earned: number
  this_year_ratio: number
}

export interface DividendAnalysis {
  total_earned: number
  display_total_earned: number
  this_year_earned: number
  display_this_year_earned: number
  this_year_count: number
  /** The date of the earliest dividend; empty if there is none. */
  stats_start_date: string
  display_currency: string
  /** Newest first, including announced ones. Only the latest have `sub_holdings`. */
  timeline: DividendEvent[]
  asset_ranking: RankedDividends[]
}

export type DividendCalendarView = 'month' | 'quarter' | 'year'

/** One period of the calendar: a month, a quarter or a year. */
export interface DividendPeriod {
  month?: number
  quarter?: number
  year?: number
  has_dividend: boolean
  total: number
  display_total: number
  event_count: number
  /** Only for months and quarters. */
  records?: DividendEvent[]
}

/** Contains one of the lists, depending on the view. */
export interface DividendCalendar {
  months?: DividendPeriod[]
  quarters?: DividendPeriod[]
  year_total?: number
  display_year_total?: number
  year_event_count?: number
  years?: DividendPeriod[]
  total?: number
  display_total?: number
  total_event_count?: number
  display_currency?: string
}

export interface DividendCalendarParams {
  view_type: DividendCalendarView
  /** For the views by month and by quarter. */
  year?: number
  start_year?: number
  end_year?: number
}

export interface DividendTimelinePage {
  items: DividendEvent[]
  total: number
  /** How many of the `total` dividends have a future ex-dividend date. */
  announced: number
  display_currency: string
}

/** The expected dividends of one asset within a year. */
export interface ForecastDividend {
  asset_name: string
  asset_code: string
  original_currency?: string
  /** The average payment per unit, in `original_currency`. */
  avg_div_per_share: number
  forecast_amount: number
  display_forecast_amount: number
  annual_frequency: number
}

export interface DividendForecast {
  total_forecast: number
  display_total_forecast: number
  frequency_median: number
  /** The number of assets that paid a dividend within the last year, and of those that didn't. */
  holding_count: number
  no_dividend_count: number
  display_currency: string
  items: ForecastDividend[]
}

/** All dividends of one asset, the newest year first. */
export interface DividendHistory {
  system_asset_id: string
  asset_name: string
  asset_code: string
  asset_type?: string | null
  display_currency: string
  summary: DividendTotals
  yearly_groups: DividendYear[]
}

export interface DividendTotals {
  total_earned: number
  display_total_earned: number
  this_year_earned: number
  display_this_year_earned: number
  total_count: number
}

export interface DividendYear {
  year: number
  year_total: number
  display_year_total: number
  year_count: number
  records: PastDividend[]
}

export interface PastDividend {
  ex_date: string
  source: 'manual' | (string & {})
  /** Before tax per unit, in `original_currency`. */
  cash_div_tax: number
  original_currency?: string
  quantity: number
  amount: number
  display_amount: number
  sub_holdings: DividendShare[]
}

/** A stored dividend of one holding: from the market data, entered by the user, or still without a quantity. */
export interface DividendRecord {
  /** Missing while the quantity is unknown. */
  record_id?: string
  ex_date: string
  status: 'pending' | 'manual' | 'system' | (string & {})
  /** Before tax per unit, in `currency`. */
  cash_div_tax: number
  currency?: string
  quantity?: number
  asset_type?: string | null
  amount?: number
  /** The amount received, if it differs from the amount before tax. */
  actual_amount?: number | null
  /** The currency of `actual_amount`, if it differs from `currency`. */
  actual_currency?: string | null
  /** From `currency` to CNY. */
  exchange_rate?: number | null
  note?: string | null
  has_transaction: boolean
  sub_type?: DividendMode
  /** Only for dividends that were reinvested. */
  nav_price?: number | null
  reinvest_shares?: number | null
  /** The account or asset that received the money. */
  linked_asset_id?: string | null
  cash_account_id?: string | null
}

export interface DividendRecordPayload {
  asset_id: string
  ex_date: string
  cash_div_tax: number
  quantity: number
  currency: string
  note: string | null
  /** The amount received, only if the user typed it. Null deletes the stored one. */
  actual_amount?: number | null
  exchange_rate?: number
  actual_currency?: string
  /** False deletes the dividend's transaction. */
  sync_transaction?: boolean
  dividend_type?: DividendMode
  linked_asset_id?: string | null
  cash_account_id?: string | null
  nav_price?: number
  reinvest_shares?: number
  /** Save although there is a similar dividend: the user has confirmed it. */
  force_sync_transaction?: true
}

export interface DividendRecordCreated {
  /** "duplicate_suspected": nothing is stored until the user confirms. */
  sync_transaction_status?: 'created' | 'updated' | 'duplicate_suspected' | (string & {}) | null
  duplicate_detail?: { existing_date?: string | null; existing_cash_div_tax?: number | null } | null
}

export interface DividendExchangeRate {
  /** The exchange rate to CNY; missing if unknown. */
  rate?: number | null
  source_text?: string
}

const eventDefaults = [{ sub_holdings: [] }] as const
export const getDividendBrief = get(
  '/analysis/dividends/brief',
  record<DividendBrief>('events', {
    has_data: true,
    events: eventDefaults,
    unrecorded: eventDefaults,
    unrecorded_count: 0,
    upcoming: eventDefaults,
    recent: eventDefaults,
  }),
)
export const getDividendAnalysis = get(
  '/analysis/dividends/',
  record<DividendAnalysis>('total_earned', {
    total_earned: 0,
    this_year_count: 0,
    timeline: eventDefaults,
    asset_ranking: [{ sub_holdings: [] }],
  }),
)
export const getDividendCalendar = get(
  '/analysis/dividends/calendar',
  record<DividendCalendar>(),
  queryParams<DividendCalendarParams>(),
)
export const getDividendTimeline = get(
  '/analysis/dividends/timeline',
  record<DividendTimelinePage>('items', { items: eventDefaults }),
  queryParams<{ page: number; page_size: number; year?: number }>(),
)
export const getDividendForecast = get(
  '/analysis/dividends/forecast',
  record<DividendForecast>('total_forecast', {
    total_forecast: 0,
    frequency_median: 0,
    holding_count: 0,
    no_dividend_count: 0,
    items: [],
  }),
)
export const getDividendHistory = get(
  '/analysis/dividends/asset-history/:system_asset_id',
  record<DividendHistory>('yearly_groups', { yearly_groups: [{ records: [{ sub_holdings: [] }] }] }),
)
export const getDividendRecords = get(
  '/analysis/dividends/records/:asset_id/list',
  list<DividendRecord>('items', [{ has_transaction: false }]),
)
export const createDividendRecord = post(
  '/analysis/dividends/records',
  record<DividendRecordCreated>(),
  jsonBody<DividendRecordPayload>(),
)
export const updateDividendRecord = put(
  '/analysis/dividends/records/:record_id',
  noContent,
  jsonBody<DividendRecordPayload>(),
)
export const deleteDividendRecord = remove(
  '/analysis/dividends/records/:record_id',
  record<{ deleted_tx_count?: number }>(),
)
export const getDividendExchangeRate = get(
  '/analysis/dividends/exchange-rate',
  record<DividendExchangeRate>(),
  queryParams<{ currency: string; ex_date: string }>(),
)
