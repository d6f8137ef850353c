import type { TimeRange } from './charts'
import { get, jsonBody, noContent, post, queryParams, record } from './endpoint'
import type { CurrencySummary } from './portfolios'

type Figure = number | null

/** "live" until all prices of the day have been published. */
export type PnlMode = 'live' | 'settled'

export interface DistributionSlice {
  name: string
  /** In CNY. */
  value: number
  displayValue?: Figure
  /** A fraction. */
  percent: number
  color?: string
}

export interface RankedAsset {
  id: string
  _id?: string
  uniqueKey?: string
  name: string
  alias?: string | null
  display_name?: string | null
  code?: string | null
  type?: string | null
  market?: string | null
  invest_type?: string | null
  is_hk_connect?: boolean
  is_custom?: boolean
  isCustom?: boolean
  amount: number
  displayAmount?: Figure
  /** A percentage of total assets. */
  percentage: number | string
  portfolioNames?: string | string[]
}

/** Amounts are in CNY, those with `display` in `displayCurrency`. */
export interface HomeStats {
  totalAssets?: number
  displayCurrency?: string
  displayTotalAssets?: Figure
  net_worth?: Figure
  displayNetWorth?: Figure
  /** In percent. */
  debt_ratio?: Figure
  displayAssetGoal?: Figure
  assetGoalCurrency?: string | null
  currencySummaries?: CurrencySummary[]

  holdingPnl?: Figure
  holdingPnlOriginal?: Figure
  originalCurrency?: string | null
  displayHoldingPnl?: Figure
  dailyPnlRate?: Figure
  pnlMode?: PnlMode
  effectiveDate?: string
  systemEffectiveDate?: string
  updatedCount?: number
  totalCount?: number
  pendingNoBaselineCount?: number

  positionPnl?: Figure
  positionPnlOriginal?: Figure
  displayPositionPnl?: Figure
  positionPnlRate?: Figure
  positionCoveragePercent?: Figure
  cumulativePnl?: Figure
  cumulativePnlOriginal?: Figure
  displayCumulativePnl?: Figure
  cumulativeCoverage?: Figure
  cumulativeCoveragePercent?: Figure
  fxPnl?: Figure
  positionFxPnl?: Figure
  cumulativeFxPnl?: Figure

  hasDepositInterest?: boolean
  depositInterest?: Figure
  displayDepositInterest?: Figure
  depositInterestOriginal?: Figure
  depositInterestCurrency?: string | null
  depositInterestDate?: string
  depositInterestCalculated?: boolean

  distribution?: DistributionSlice[]
  allRankAssets?: RankedAsset[]
  topAssets?: RankedAsset[]
}

export interface TrendSeries {
  name?: string
  data: (number | null)[]
}

/** The backend's response, which the home page converts to `HomeTrendData`. */
export interface HomeTrendResponse {
  empty?: boolean
  accumulating?: boolean
  recorded_days?: number
  remaining_days?: number
  categories?: string[]
  series?: TrendSeries[]
  net_worth_series?: TrendSeries | null
  liability_series?: TrendSeries | null
  has_liability?: boolean
  display_currency?: string
  display_series?: TrendSeries[] | null
  display_net_worth_series?: TrendSeries | null
  display_liability_series?: TrendSeries | null
}

export interface HomeTrendData {
  empty?: boolean
  accumulating?: boolean
  recordedDays?: number
  remainingDays?: number
  categories?: string[]
  series?: TrendSeries[]
  rawSeries?: TrendSeries[]
  netWorthSeries?: TrendSeries | null
  liabilitySeries?: TrendSeries | null
  hasLiability?: boolean
  displayCurrency?: string
  displaySeries?: TrendSeries[] | null
  displayNetWorthSeries?: TrendSeries | null
  displayLiabilitySeries?: TrendSeries | null
}

export interface SurveyOption {
  id: string
  content: string
  sort_order?: number
  /** The user can add a text to this option. */
  allow_custom?: boolean
}

export interface SurveyQuestion {
  id: string
  title: string
  description?: string
  question_type: 'single_choice' | 'multi_choice' | 'text' | (string & {})
  required?: boolean
  sort_order?: number
  max_select?: number
  options?: SurveyOption[]
}

export interface Survey {
  id: string
  title: string
  description?: string
  questions?: SurveyQuestion[]
  show_feedback_link?: boolean
}

export interface SurveyAnswer {
  question_id: string
  option_ids?: string[]
  text_content?: string
}

export interface SurveyResponse {
  answers: SurveyAnswer[]
  device_info: { platform: string; app_version: string } | null
}

/** The concentration of the holdings, including the companies within funds. Ratios are percentages. */
export interface ConfigurationSummary {
  equity_ratio: number | null
  top3_industry_ratio: number | null
  top10_ratio: number | null
  industry_hhi: number | null
  concentration_level: 'very_low' | 'low' | 'mid' | 'high' | 'very_high' | (string & {})
  /** False if the holdings can't be split into individual companies. */
  has_penetrated: boolean
}

export const getHomeStats = get(
  '/assets/home-stats',
  record<HomeStats>('totalAssets', {
    totalAssets: 0,
    currencySummaries: [],
    distribution: [{ value: 0 }],
    topAssets: [],
  }),
)
export const getHomeTrend = get(
  '/assets/trend',
  record<HomeTrendResponse>(),
  queryParams<{ time_range: TimeRange }>(),
)
export const getActiveSurvey = get(
  '/surveys/active',
  record<{ survey: Survey | null }>('survey', { survey: null }),
)
export const dismissSurvey = post('/surveys/:id/dismiss', noContent)
export const answerSurvey = post('/surveys/:id/responses', noContent, jsonBody<SurveyResponse>())
export const getConfigurationSummary = get(
  '/analysis/configuration/home-summary',
  record<ConfigurationSummary>('has_penetrated', { has_penetrated: false }),
)
