import type { HomeTrendData, TrendSeries } from '@/api/home'
import { readFigure } from '@/api/numbers'
import {
  buildExtremeMarkPoint,
  markAmount,
  normalizeDateKey,
  normalizeDateKeys,
  type AxisSeries,
} from '@/services/charts/charts'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, shortenAmount } from '@/utils/format'
import { readWealthKind, wealthName, type WealthKind } from './wealthKinds'

/** The data and texts of the trend card. */

export interface TrendLineConfig {
  showAsset: boolean
  showNetWorth: boolean
  showLiability: boolean
  /** Whether maximum and minimum are shown above the chart instead of in it. */
  showExtremeCards: boolean
}

export const defaultTrendLines: TrendLineConfig = {
  showAsset: true,
  showNetWorth: false,
  showLiability: false,
  showExtremeCards: true,
}

/** The user's savings goal, in its own currency; 0 without a goal. */
export interface AssetGoal {
  amount: number
  currency: string
  type: WealthKind
}

export function readAssetGoal(settings: Record<string, unknown> = {}): AssetGoal {
  return {
    amount: readFigure(settings.asset_goal_amount) ?? 0,
    currency: String(settings.asset_goal_currency || 'CNY').toUpperCase(),
    type: readWealthKind(settings.asset_goal_type),
  }
}

type Values = (number | null)[]

interface TrendLine {
  name: string
  color: string
  values: Values
}

const hasLine = (series: TrendSeries | null | undefined) => Boolean(series)

/**
 * All lines of a chart have the same currency: the display currency if every line could be converted, otherwise CNY.
 */
function linesIn(trend: HomeTrendData) {
  const isForeign = (trend.displayCurrency || 'CNY') !== 'CNY'
  const displayValues = [
    trend.displaySeries?.[0],
    ...(hasLine(trend.netWorthSeries) ? [trend.displayNetWorthSeries] : []),
    ...(hasLine(trend.liabilitySeries) ? [trend.displayLiabilitySeries] : []),
  ]
  const inDisplay = isForeign && displayValues.every((series) => series?.data)
  return {
    currency: inDisplay ? (trend.displayCurrency ?? 'CNY') : 'CNY',
    total: (inDisplay ? trend.displaySeries?.[0] : trend.series?.[0])?.data ?? [],
    netWorth: (inDisplay ? trend.displayNetWorthSeries : trend.netWorthSeries)?.data,
    liability: (inDisplay ? trend.displayLiabilitySeries : trend.liabilitySeries)?.data,
  }
}

export const hasChart = (trend: HomeTrendData | undefined) =>
  Boolean(trend?.categories?.length && trend.series?.length)

/** The currency symbol before the chart's amounts; empty for CNY. */
export const trendPrefix = (trend: HomeTrendData) => {
  const { currency } = linesIn(trend)
  return currency === 'CNY' ? '' : getCurrencySymbol(currency)
}

const totalColor = '#1890FF'
const netWorthColor = '#52C41A'
const liabilityColor = '#FA8C16'

/** The lines to draw. Only users with debts can choose them. */
export function trendLines(trend: HomeTrendData, config: TrendLineConfig): TrendLine[] {
  const { total, netWorth, liability } = linesIn(trend)
  const asset = { name: '总资产', color: totalColor, values: total }
  if (!trend.hasLiability) return [asset]
  return [
    ...(config.showAsset ? [asset] : []),
    ...(config.showNetWorth && netWorth ? [{ name: '净资产', color: netWorthColor, values: netWorth }] : []),
    ...(config.showLiability && liability
      ? [{ name: '总负债', color: liabilityColor, values: liability }]
      : []),
  ]
}

export interface Extremes {
  highest: { value: number; index: number }
  lowest: { value: number; index: number }
}

/** The highest and the lowest point: the first one if several are equal. Undefined without any value. */
export function findExtremes(values: Values): Extremes | undefined {
  let extremes: Extremes | undefined
  values.forEach((value, index) => {
    if (value === null || !Number.isFinite(value)) return
    const point = { value, index }
    extremes ??= { highest: point, lowest: point }
    if (value > extremes.highest.value) extremes.highest = point
    if (value < extremes.lowest.value) extremes.lowest = point
  })
  return extremes
}

/** The format for two extremes, with enough decimals to distinguish them if they differ by less than 0.1 万. */
function writerOf({ highest, lowest }: Extremes): (value: number) => string {
  const inWan = (decimals: number) => (value: number) => `${(value / 10_000).toFixed(decimals)}万`
  return (
    [markAmount, inWan(2), inWan(3), inWan(4)].find(
      (write) => write(highest.value) !== write(lowest.value),
    ) ?? markAmount
  )
}

export interface DrawOptions {
  config: TrendLineConfig
  dark: boolean
  areaGradient: object
  mask(text: string): string
}

export function trendChartData(trend: HomeTrendData | undefined, options: DrawOptions) {
  if (!trend || !hasChart(trend)) return { categories: [], series: [] }
  const { config, dark } = options
  const series = trendLines(trend, config).map(({ name, color, values }): AxisSeries => ({
    name,
    data: values,
    markPoint: config.showExtremeCards ? buildExtremeMarkPoint(dark) : labelledMarks(values, options.mask),
    ...(trend.hasLiability ? lineOptions(color, options.areaGradient) : {}),
  }))
  return { categories: normalizeDateKeys(trend.categories), series }
}

function lineOptions(color: string, areaGradient: object) {
  return {
    lineStyle: { width: 2, color, type: color === liabilityColor ? 'dashed' : 'solid' },
    itemStyle: { color },
    areaStyle: color === totalColor ? { color: areaGradient } : { opacity: 0 },
  }
}

function labelledMarks(values: Values, mask: DrawOptions['mask']) {
  const extremes = findExtremes(values)
  if (!extremes) return undefined
  const write = writerOf(extremes)
  const mark = (name: string, color: string, { value, index }: Extremes['highest']) => ({
    name,
    coord: [index, value],
    symbol: 'circle',
    symbolSize: 8,
    itemStyle: { color },
    label: {
      show: true,
      formatter: mask(write(value)),
      position: index === 0 ? 'right' : index === values.length - 1 ? 'left' : 'top',
      fontSize: 10,
      color: '#666666',
      backgroundColor: 'rgba(255, 255, 255, 0.85)',
      padding: [2, 4],
      borderRadius: 3,
    },
  })
  return {
    data: [mark('最高值', '#FF7875', extremes.highest), mark('最低值', '#52C41A', extremes.lowest)],
  }
}

export interface ExtremeRow {
  name: string
  color: string
  highest: { date: string; value: string }
  lowest: { date: string; value: string }
}

export function extremeRows(trend: HomeTrendData | undefined, config: TrendLineConfig): ExtremeRow[] {
  if (!trend || !hasChart(trend) || !config.showExtremeCards) return []
  const prefix = trendPrefix(trend)
  const categories = trend.categories ?? []
  return trendLines(trend, config).flatMap(({ name, color, values }) => {
    const extremes = color === liabilityColor ? undefined : findExtremes(values)
    if (!extremes) return []
    const write = writerOf(extremes)
    const describe = ({ value, index }: Extremes['highest']) => ({
      date: normalizeDateKey(categories[index]),
      value: prefix + write(value),
    })
    return [{ name, color, highest: describe(extremes.highest), lowest: describe(extremes.lowest) }]
  })
}

export interface GoalProgress {
  text: string
  percent: number
  achieved: boolean
}

/** The values to compare with a goal, even if the chart doesn't show their line. */
function goalValues(trend: HomeTrendData, type: WealthKind): Values {
  const { total, netWorth } = linesIn(trend)
  return type === 'net' && netWorth ? netWorth : total
}

/** The progress of the latest value towards the goal, which is in the display currency. */
export function goalProgress(
  trend: HomeTrendData | undefined,
  goal: number,
  type: WealthKind,
): GoalProgress | undefined {
  if (!trend || !hasChart(trend) || goal <= 0) return undefined
  const { currency } = linesIn(trend)
  // The goal has another currency than the trend, e.g. because the trend couldn't be converted.
  if (currency !== (trend.displayCurrency || 'CNY')) return undefined
  const latest = goalValues(trend, type).at(-1) ?? 0
  const kind = trend.hasLiability ? `（${wealthName(type)}）` : ''
  return {
    text: `🎯 目标 ${getCurrencySymbol(currency)}${shortenAmount(goal, { wan: 2, plain: String })}${kind}`,
    percent: latest > 0 ? Math.min(100, Math.round((latest / goal) * 100)) : 0,
    achieved: latest >= goal,
  }
}

/** The line about the goal in the tooltip of a day; empty on a day without a value. */
export function goalDistance(trend: HomeTrendData, goal: number, type: WealthKind, index: number): string {
  const value = goalValues(trend, type)[index]
  if (typeof value !== 'number') return ''
  const remaining = Math.round(goal - Math.round(value))
  return remaining > 0 ? `距离目标: ${trendPrefix(trend)}${formatAmount(remaining, 0)}` : '🎉 已达成目标!'
}
