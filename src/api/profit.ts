import type { TimeRange } from './charts'
import { get, queryParams, record } from './endpoint'
import type { CoverageCounts, DailyProfitDetail } from './profitRanks'

/** Plain amounts are in CNY, `_original` ones in `currency`, `display_` ones in the user's; rates are fractions. */
type Figure = number | null

/** Profits of all holdings or of one portfolio: of what is held now, and since the beginning. */
export interface ProfitOverview {
  latest_date: string
  total_pnl: Figure
  total_pnl_original: Figure
  display_total_pnl: Figure
  return_rate: Figure
  cumulative_pnl: Figure
  cumulative_pnl_original: Figure
  display_cumulative_pnl: Figure
  /** How many holdings have a cost; unknown where none could have one. */
  cost_coverage: Figure
  maintained_assets: number
  total_assets: number
  currency: string
  /** Everything is in one foreign currency, and shown in it. */
  is_original_currency: boolean
  display_currency: string
  /** What exchange rates brought; only known in CNY. */
  total_fx_pnl: Figure
  cumulative_fx_pnl: Figure
  fx_pnl_by_currency: { currency: string; total_fx_pnl: Figure; cumulative_fx_pnl: Figure }[] | null
  /** The first stands for all of them. */
  portfolios: { id: string; name: string }[]
}

export type ProfitMetric = 'holding' | 'cumulative'

interface Line {
  name: string
  /** One for each category. */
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
  /** Only those with a figure. */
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
  /** All of them without one. */
  portfolio_id?: string
}
interface OfYear extends OfPortfolio {
  year: number
}

export const getProfitOverview = get(
  '/analysis/profit/overview',
  record<ProfitOverview>('latest_date'),
  queryParams<OfPortfolio>(),
)
export const getProfitTrend = get(
  '/analysis/profit/trend',
  record<ProfitTrend>('latest_date'),
  queryParams<OfPortfolio & { range: TimeRange; metric: ProfitMetric }>(),
)
export const getProfitCalendar = get(
  '/analysis/profit/calendar',
  record<ProfitMonth>('year'),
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
  record<ProfitYears>('years'),
  queryParams<OfPortfolio>(),
)
export const getProfitMaintenance = get(
  '/analysis/profit/maintenance',
  record<MaintenanceReport>('cost'),
  queryParams<OfPortfolio>(),
)
/** What every portfolio and every holding brought on one day. */
export const getDailyProfit = get(
  '/analysis/profit/daily-detail',
  record<DailyProfitDetail>('date'),
  queryParams<{ date: string }>(),
)
