import type { TimeRange } from './charts'
import { get, queryParams, record } from './endpoint'
import { noContributions, type CoverageCounts, type DailyProfitDetail } from './profitRanks'

/**
 * A figure of this file: amounts are in CNY, those with `_original` in `currency`, those with `display_` in the
 * user's currency; rates are fractions.
 */
type Figure = number | null

/** Position and cumulative profit of all holdings or of one portfolio. */
export interface ProfitOverview {
  latest_date: string
  total_pnl: Figure
  total_pnl_original: Figure
  display_total_pnl: Figure
  return_rate: Figure
  cumulative_pnl: Figure
  cumulative_pnl_original: Figure
  display_cumulative_pnl: Figure
  /** The fraction of holdings with a position profit: `maintained_assets` / `total_assets`. Null if the total is 0. */
  cost_coverage: Figure
  maintained_assets: number
  total_assets: number
  currency: string
  /** All holdings have the same foreign currency, and amounts are shown in it. */
  is_original_currency: boolean
  display_currency: string
  /** The part of the profit caused by exchange rates, in CNY only. */
  total_fx_pnl: Figure
  cumulative_fx_pnl: Figure
  fx_pnl_by_currency: { currency: string; total_fx_pnl: Figure; cumulative_fx_pnl: Figure }[] | null
  /** The first entry stands for all portfolios. */
  portfolios: { id: string; name: string }[]
}

export type ProfitMetric = 'holding' | 'cumulative'

interface Line {
  name: string
  /** One value per category. */
  data: Figure[]
}

export interface ProfitTrend {
  latest_date: string
  categories: string[]
  series: Line[]
  display_series: Line[]
  currency: string
  display_currency: string
}

export interface ProfitOfPeriod {
  pnl: Figure
  display_pnl: Figure
  return_rate: Figure
}

export interface ProfitMonth {
  year: number
  month: number
  /** Only days with a profit or loss. */
  days: ({ date: string } & ProfitOfPeriod)[]
  month_total: Figure
  display_month_total: Figure
  month_return_rate: Figure
  currency: string
  display_currency: string
}

interface ProfitYear {
  year: number
  year_total: Figure
  display_year_total: Figure
  year_return_rate: Figure
  display_currency: string
}
export type ProfitMonths = ProfitYear & { months: ({ month: number } & ProfitOfPeriod)[] }
export type ProfitQuarters = ProfitYear & { quarters: ({ quarter: number } & ProfitOfPeriod)[] }

export interface ProfitYears {
  total: Figure
  display_total: Figure
  display_currency: string
  years: ({ year: number } & ProfitOfPeriod)[]
}

export interface MaintenanceReport {
  cost: CoverageCounts
  cum: CoverageCounts
}

interface OfPortfolio {
  /** If missing, all portfolios. */
  portfolio_id?: string
}
interface OfYear extends OfPortfolio {
  year: number
}

export const getProfitOverview = get(
  '/analysis/profit/overview',
  record<ProfitOverview>('latest_date', {
    latest_date: '',
    maintained_assets: 0,
    total_assets: 0,
    fx_pnl_by_currency: null,
  }),
  queryParams<OfPortfolio>(),
)
export const getProfitTrend = get(
  '/analysis/profit/trend',
  record<ProfitTrend>('latest_date', { latest_date: '', categories: [], series: [], display_series: [] }),
  queryParams<OfPortfolio & { range: TimeRange; metric: ProfitMetric }>(),
)
export const getProfitCalendar = get(
  '/analysis/profit/calendar',
  record<ProfitMonth>('year', { days: [] }),
  queryParams<OfYear & { month: number }>(),
)
export const getProfitMonths = get(
  '/analysis/profit/calendar/monthly',
  record<ProfitMonths>('year'),
  queryParams<OfYear>(),
)
export const getProfitQuarters = get(
  '/analysis/profit/calendar/quarterly',
  record<ProfitQuarters>('year'),
  queryParams<OfYear>(),
)
export const getProfitYears = get(
  '/analysis/profit/calendar/yearly',
  record<ProfitYears>('years', { years: [] }),
  queryParams<OfPortfolio>(),
)
const noCoverage = { total: 0, enabled: 0, disabled: 0, computed: 0, uncomputed: 0, cash: 0 }
export const getProfitMaintenance = get(
  '/analysis/profit/maintenance',
  record<MaintenanceReport>('cost', { cost: noCoverage, cum: noCoverage }),
  queryParams<OfPortfolio>(),
)
/** The profit of each portfolio and each holding on one day. */
export const getDailyProfit = get(
  '/analysis/profit/daily-detail',
  record<DailyProfitDetail>('date', {
    portfolio_breakdown: noContributions,
    asset_breakdown: noContributions,
  }),
  queryParams<{ date: string }>(),
)
