import type { DividendMode } from './assets'
import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/**
 * Dividends are amounts due: what one unit brings times the units held, whether it is paid in cash or in units. Each
 * belongs to its ex-dividend date. A plain amount is in CNY, its `display_` twin in the user's currency; ratios are
 * percentages.
 */

/** What one portfolio gets of a dividend, or of all dividends of an asset. */
interface PortfolioPart {
  asset_id: string
  /** Empty for the default portfolio. */
  portfolio_name: string
  quantity: number
  earned: number
  display_earned: number
  /** Of what all portfolios get. */
  ratio: number
}

export interface DividendShare extends PortfolioPart {
  /** By which its transaction names it. */
  dividend_id: string
  /** In the currency in which the holding is settled: what its record says. */
  settled_earned: number
  has_recorded: boolean
}

/** One dividend of one asset, for all portfolios that hold it. */
export interface DividendEvent {
  asset_id: string
  /** Empty for an asset that the catalogue doesn't have. */
  system_asset_id: string
  asset_name: string
  asset_code: string
  asset_type?: string | null
  ex_date: string
  /** Unknown of a dividend that was entered by hand. */
  record_date: string
  pay_date: string
  /** Per unit, in `original_currency`. */
  cash_div_tax: number
  quantity: number
  amount: number
  display_amount: number
  /** In the calendar; the same as the amount. */
  earned?: number | null
  display_earned?: number | null
  original_currency: string
  /** Announced, received and not recorded yet, or recorded. */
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

/** One asset of the ranking, with all that it ever brought and what it brought this year. */
export interface RankedDividends {
  asset_id: string
  /** Empty for an asset that the catalogue doesn't have. */
  system_asset_id: string
  asset_name: string
  asset_code: string
  asset_type?: string | null
  total_earned: number
  display_total_earned: number
  /** None where the figure of all years holds. */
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
  /** Of the earliest dividend; empty before the first one. */
  stats_start_date: string
  display_currency: string
  /** Newest first, announced ones among them. Only the latest say what each portfolio got. */
  timeline: DividendEvent[]
  asset_ranking: RankedDividends[]
}

export type DividendCalendarView = 'month' | 'quarter' | 'year'

/** One period of the calendar, with the number that fits the view. */
export interface DividendPeriod {
  month?: number
  quarter?: number
  year?: number
  has_dividend: boolean
  total: number
  display_total: number
  event_count: number
  /** Of months and quarters. */
  records?: DividendEvent[]
}

/** The list that fits the view, with its totals. */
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
}

export interface DividendCalendarQuestion {
  view_type: DividendCalendarView
  /** Of months and quarters. */
  year?: number
  start_year?: number
  end_year?: number
}

export interface DividendTimelinePage {
  items: DividendEvent[]
  total: number
  /** Those of them whose day is still to come. */
  announced: number
  display_currency: string
}

/** What one asset is expected to bring within a year. */
export interface ForecastDividend {
  asset_name: string
  asset_code: string
  original_currency: string
  /** Of one payment, in `original_currency`. */
  avg_div_per_share: number
  forecast_amount: number
  display_forecast_amount: number
  annual_frequency: number
}

export interface DividendForecast {
  total_forecast: number
  display_total_forecast: number
  frequency_median: number
  /** Assets that paid within the last year, and those that didn't. */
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
  /** Per unit, in `original_currency`. */
  cash_div_tax: number
  original_currency: string
  quantity: number
  amount: number
  display_amount: number
  sub_holdings: DividendShare[]
}

/** One dividend of one holding as it is kept: known to the market, entered by hand, or still without its units. */
export interface DividendRecord {
  /** Missing while the units are. */
  record_id?: string
  ex_date: string
  status: 'pending' | 'manual' | 'system' | (string & {})
  /** Per unit, in `currency`, as is the amount before tax. */
  cash_div_tax: number
  currency?: string
  quantity?: number
  asset_type?: string | null
  amount?: number
  /** What was received, where that isn't the amount before tax. */
  actual_amount?: number | null
  /** Of what was received, where it is another one. */
  actual_currency?: string | null
  /** To CNY. */
  exchange_rate?: number | null
  note?: string | null
  has_transaction: boolean
  sub_type?: DividendMode
  /** Of a dividend that was paid in units. */
  nav_price?: number | null
  reinvest_shares?: number | null
  /** Where the money of the transaction went. */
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
  /** Only what was typed; null takes away what a correction finds. */
  actual_amount?: number | null
  exchange_rate?: number
  actual_currency?: string
  /** False takes the transaction of a record out. */
  sync_transaction?: boolean
  dividend_type?: DividendMode
  linked_asset_id?: string | null
  cash_account_id?: string | null
  nav_price?: number
  reinvest_shares?: number
  /** The user knows of the similar dividend. */
  force_sync_transaction?: true
}

export interface DividendRecordCreated {
  /** "duplicate_suspected": nothing is stored until the user confirms it. */
  sync_transaction_status?: 'created' | 'updated' | 'duplicate_suspected' | (string & {}) | null
  duplicate_detail?: { existing_date: string; existing_cash_div_tax: number } | null
}

export interface DividendExchangeRate {
  /** To CNY; none where nobody knows it. */
  rate?: number | null
  source_text?: string
}

export const getDividendBrief = get('/analysis/dividends/brief', record<DividendBrief>('events'))
export const getDividendAnalysis = get('/analysis/dividends/', record<DividendAnalysis>('total_earned'))
export const getDividendCalendar = get(
  '/analysis/dividends/calendar',
  record<DividendCalendar>(),
  queryParams<DividendCalendarQuestion>(),
)
export const getDividendTimeline = get(
  '/analysis/dividends/timeline',
  record<DividendTimelinePage>('items'),
  queryParams<{ page: number; page_size: number; year?: number }>(),
)
export const getDividendForecast = get(
  '/analysis/dividends/forecast',
  record<DividendForecast>('total_forecast'),
)
export const getDividendHistory = get(
  '/analysis/dividends/asset-history/:system_asset_id',
  record<DividendHistory>('yearly_groups'),
)
export const getDividendRecords = get(
  '/analysis/dividends/records/:asset_id/list',
  list<DividendRecord>('items'),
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
