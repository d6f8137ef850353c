import type { HistoryDay } from '@/api/assetHistory'
import type { Asset } from '@/api/assets'
import type { TimeRange } from '@/api/charts'
import { readFigure, round } from '@/api/numbers'
import { verticalGradient } from '@/services/charts/chartColors'
import {
  buildExtremeMarkPoint,
  getLineSmooth,
  normalizeDateKeys,
  type AxisChartData,
  type AxisSeries,
  type ChartOptions,
  type TooltipEntry,
} from '@/services/charts/charts'
import { getCurrencySymbol } from '@/utils/currency'
import { escapeHtml } from '@/utils/escapeHtml'
import { signClass, type SignClass } from '@/utils/figures'
import { formatAmount, formatSignedMoney, monthDayOf } from '@/utils/format'
import { amountOfTrade, assetTradeLabel, investedSteps, type Trade } from './assetTrades'
import { filterByRange } from './chartRange'
import { getAssetDisplayCurrency } from './holdingMoney'
import { formatYield7d } from './moneyMarketFund'
import { buildTradeMarkers, tradesByDay, type ChartDisplayPrefs, type TradeMarker } from './tradeMarkers'

/** The charts of a holding's value, profit and yield over time. */

export interface DrawnChart {
  data: AxisChartData
  options: ChartOptions
}

export interface ChartLook {
  isDark: boolean
  /** Masks the figure in a text if the user hides amounts. */
  mask: (text: string) => string
}

export const markColors = {
  buy: '#C62828',
  sell: '#2E7D32',
  dividend: '#E6A23C',
  calibration: (isDark: boolean) => (isDark ? '#9B8CFF' : '#7B61FF'),
  ground: (isDark: boolean) => (isDark ? '#1E1E1E' : '#FFFFFF'),
}

const mainLine = {
  lineStyle: { color: '#1A6DFF', width: 2 },
  itemStyle: { color: '#1A6DFF' },
  areaStyle: {
    origin: 'start',
    color: verticalGradient('rgba(26, 109, 255, 0.15)', 'rgba(26, 109, 255, 0)'),
  },
}
const costLine = {
  lineStyle: { color: '#8A8F99', width: 1.5, type: 'dashed' },
  itemStyle: { color: '#8A8F99' },
}
const investedLine = {
  lineStyle: { color: '#E6A23C', width: 1.5, type: 'dotted' },
  itemStyle: { color: '#E6A23C' },
}
export const lineKeys = { cost: costLine.itemStyle.color, invest: investedLine.itemStyle.color }

export const costLineAt = (height: number, text: string) => ({
  silent: true,
  animation: false,
  symbol: 'none',
  lineStyle: { color: '#FAAD14', width: 2, type: 'dashed' },
  label: {
    formatter: `成本 ${text}`,
    // Dark text on a yellow background: yellow text has too little contrast on a light card.
    color: '#3D2C0C',
    backgroundColor: '#FAAD14',
    borderRadius: 3,
    textBorderWidth: 0,
    padding: [2, 4],
    position: 'insideStartTop',
    fontSize: 10,
  },
  data: [{ yAxis: height }],
})

/** The bounds of an axis, with some space above and below the values. */
export function boundsAround(heights: number[]): { min: number; max: number } {
  const low = Math.min(...heights)
  const high = Math.max(...heights)
  const room = (high - low) * 0.08 || Math.max(Math.abs(low), Math.abs(high)) * 0.02 || 1
  return { min: low - room, max: high + room }
}

/** Draws only the extremes of a long line: ten years have more days than the chart has pixels. */
export const longLine = (count: number) => (count > 800 ? { sampling: 'minmax' } : {})

/** The tooltip of a chart: the date, followed by one line per value. */
export function readingTooltip(dates: string[], lines: (index: number, entries: TooltipEntry[]) => string[]) {
  return {
    trigger: 'axis',
    transitionDuration: 0,
    showDelay: 0,
    axisPointer: { animation: false },
    formatter(shown: TooltipEntry | TooltipEntry[]): string {
      const entries = Array.isArray(shown) ? shown : [shown]
      const index = entries[0]?.dataIndex ?? 0
      return [dates[index] ?? entries[0]?.name ?? '', ...lines(index, entries)].map(escapeHtml).join('<br/>')
    },
  }
}

/** The totals of a day's transactions by type. Baselines and adjustments have no amount, as they move no money. */
export function tradeNotes(trades: Trade[] | undefined, currency: string, mask: ChartLook['mask']): string[] {
  const sums = new Map<string, number>()
  for (const trade of trades ?? []) {
    const label = assetTradeLabel(trade)
    sums.set(label, (sums.get(label) ?? 0) + amountOfTrade(trade))
  }
  return [...sums].map(([label, sum]) => {
    if (['份额校准', '基准点', '调整'].includes(label)) return label
    return `${label} ${label === '卖出' ? '-' : ''}${mask(getCurrencySymbol(currency) + formatAmount(sum))}`
  })
}

/** The last day on which a closed position was held, and the day of the final sale. */
export function closingDays(
  asset: Asset | undefined,
  series: HistoryDay[],
): { held?: string; sold?: string } {
  if (!asset?.is_cleared || asset.is_custom) return {}
  let last = series.length - 1
  while (last >= 0 && !((readFigure(series[last]!.quantity) ?? 0) > 0)) last--
  return last < 0 ? {} : { held: series[last]!.date, sold: (series[last + 1] ?? series[last]!).date }
}

const isHeld = ({ quantity }: HistoryDay) => {
  const held = readFigure(quantity)
  return held === undefined || held > 0
}

export function marketValueOf(day: HistoryDay, isConnect = false): number | undefined {
  const quantity = readFigure(day.quantity)
  const price = readFigure(isConnect ? day.price_cny : day.price)
  return isHeld(day) && quantity !== undefined && price !== undefined ? quantity * price : undefined
}

function collapseSamePriceDate(rows: HistoryDay[]): HistoryDay[] {
  let last: string | undefined
  return rows.filter(({ price_date }) => {
    if (!price_date) return true
    if (price_date === last) return false
    last = price_date
    return true
  })
}

/** Omits the days before the first value. */
function rowsWith(rows: HistoryDay[], valueOf: (day: HistoryDay) => unknown): HistoryDay[] {
  const first = rows.findIndex((day) => valueOf(day) !== undefined)
  return first < 0 ? [] : collapseSamePriceDate(rows.slice(first))
}

const cents = (value: number | undefined) => (value === undefined ? null : round(value, 2))

/** Markers for trades, corrections and dividends on a line. */
function tradeMarks(markers: TradeMarker[], values: (number | null)[], isDark: boolean) {
  const border = { borderColor: markColors.ground(isDark), borderWidth: 1 }
  const styles = {
    calibration: { symbol: 'diamond', symbolSize: 9, color: markColors.calibration(isDark) },
    dividend: { symbol: 'rect', symbolSize: 8, color: markColors.dividend },
    buy: { symbol: 'circle', symbolSize: 7, color: markColors.buy },
    sell: { symbol: 'circle', symbolSize: 7, color: markColors.sell },
  }
  const data = markers.map(({ idx, kind, direction = 'buy' }) => {
    const { color, ...style } = styles[kind === 'trade' ? direction : kind]
    const offset = idx === values.length - 1 ? -5 : idx === 0 ? 5 : 0
    const itemStyle = { color, ...border, ...(kind === 'trade' && { borderColor: '#FFFFFF' }) }
    return { ...style, coord: [idx, values[idx]], symbolOffset: [offset, 0], itemStyle }
  })
  return data.length ? { animation: false, label: { show: false }, data } : undefined
}

export function marketValueChart(
  source: {
    asset: Asset
    series: HistoryDay[]
    trades: Trade[]
    range: TimeRange
    lines: { cost: boolean; invest: boolean }
    marks: ChartDisplayPrefs
  },
  { isDark, mask }: ChartLook,
): DrawnChart | undefined {
  const { asset, series, trades, lines, marks } = source
  const isConnect = asset.is_hk_connect === true
  const valueOf = (day: HistoryDay) => marketValueOf(day, isConnect)
  const end = closingDays(asset, series).held
  const rows = rowsWith(filterByRange(series, source.range, end), valueOf)
  if (!rows.length) return undefined
  const connectNulls = rows.every(isHeld)
  const line = { smooth: false, symbol: 'none', ...longLine(rows.length) }
  const values = rows.map((day) => cents(valueOf(day)))
  const markers = buildTradeMarkers({ rows, txs: trades, valueOf }).filter(({ kind }) =>
    kind === 'dividend' ? marks.mvDividend : marks.mvTrade,
  )
  const markPoint = tradeMarks(markers, values, isDark)
  const shown: AxisSeries[] = [
    { ...line, ...mainLine, name: '持仓市值', connectNulls, data: values, markPoint },
  ]
  if (lines.cost && asset.enable_cost_pnl) {
    const costOf = (day: HistoryDay) =>
      isHeld(day) ? readFigure(isConnect ? day.cost_amount : day.cost_amount_original) : undefined
    const data = rows.map((day) => cents(costOf(day)))
    shown.push({ ...line, ...costLine, name: '持仓成本', connectNulls, data })
  }
  if (lines.invest) {
    const steps = investedSteps(trades, series, isConnect)
    let next = 0
    let sum = 0
    const data = rows.map(({ date }) => {
      for (; steps[next] && steps[next]!.day <= date; next++) sum += steps[next]!.change
      return round(sum, 2)
    })
    shown.push({ ...line, ...investedLine, name: '累计投入', connectNulls: true, data })
  }
  const currency = getAssetDisplayCurrency(asset)
  const days = tradesByDay(trades)
  const dates = normalizeDateKeys(rows)
  return {
    data: { categories: dates, series: shown },
    options: {
      yAxis: { scale: true },
      tooltip: readingTooltip(dates, (index, entries) => [
        ...entries.flatMap(({ seriesName, value }) =>
          value == null ? [] : [`${seriesName} ${mask(getCurrencySymbol(currency) + formatAmount(value))}`],
        ),
        ...tradeNotes(days.get(dates[index] ?? ''), currency, mask),
      ]),
    },
  }
}

export type ProfitMetric = 'cumulative' | 'holding'
export const profitMetrics = { cumulative: '累计收益', holding: '持仓收益' }

/** "disabled": switched off in the settings; "uncomputable": no day has a value. */
export type TrendState = 'pending' | 'disabled' | 'uncomputable' | 'empty-range' | 'normal'

export interface Extreme {
  label: string
  date: string
  text: string
  tone: SignClass
}

export function profitTrend(
  source: { asset: Asset; series: HistoryDay[]; isPending: boolean; metric: ProfitMetric; range: TimeRange },
  { isDark, mask }: ChartLook,
): { state: TrendState; extremes: Extreme[]; chart?: DrawnChart } {
  const { asset, series, metric } = source
  const field = `${metric}_pnl${asset.is_hk_connect ? '' : '_original'}` as const
  const valueOf = (day: HistoryDay) => readFigure(day[field])
  // For a closed position, includes the day of the final sale.
  const rows = rowsWith(filterByRange(series, source.range, closingDays(asset, series).sold), valueOf)
  const symbol = getCurrencySymbol(getAssetDisplayCurrency(asset))
  const points = rows.flatMap((day) => {
    const value = valueOf(day)
    return value === undefined ? [] : [{ value, date: day.date.slice(0, 10) }]
  })
  const extremes = extremesOf(points).map(({ value, ...extreme }) => ({
    ...extreme,
    text: formatSignedMoney(value, symbol),
    tone: signClass(round(value, 2)),
  }))
  const isOn = metric === 'cumulative' ? asset.enable_cumulative_pnl : asset.enable_cost_pnl
  if (source.isPending) return { state: 'pending', extremes }
  if (!isOn) return { state: 'disabled', extremes }
  if (!rows.length) {
    const isAnywhere = series.some((day) => valueOf(day) !== undefined)
    return { state: isAnywhere ? 'empty-range' : 'uncomputable', extremes }
  }
  const dates = normalizeDateKeys(rows)
  const data = rows.map((day) => cents(valueOf(day)))
  const line = {
    smooth: getLineSmooth(rows.length),
    symbol: 'none',
    connectNulls: true,
    ...longLine(rows.length),
  }
  return {
    state: 'normal',
    extremes,
    chart: {
      data: {
        categories: dates,
        series: [
          {
            ...line,
            ...mainLine,
            name: profitMetrics[metric],
            data,
            markPoint: buildExtremeMarkPoint(isDark),
          },
        ],
      },
      options: {
        yAxis: { scale: true },
        tooltip: readingTooltip(dates, (index) => {
          const value = data[index]
          return [
            value == null
              ? '暂无数据'
              : mask((value < 0 ? '-' : '+') + symbol + formatAmount(Math.abs(value))),
          ]
        }),
      },
    },
  }
}

/** The maximum and the minimum; the first one if there are several. */
export function extremesOf(points: { value: number; date: string }[]) {
  const [first] = points
  if (!first) return []
  let high = first
  let low = first
  for (const one of points) {
    if (one.value > high.value) high = one
    if (one.value < low.value) low = one
  }
  return [
    { label: '▲ 最高', ...high },
    { label: '▼ 最低', ...low },
  ]
}

export function yieldTrend(series: HistoryDay[], range: TimeRange) {
  const withYield = series.filter(({ yield_7d }) => readFigure(yield_7d) !== undefined)
  const latest = withYield.at(-1)
  const rows = filterByRange(withYield, range)
  const values = rows.map(({ yield_7d }) => round(readFigure(yield_7d)!, 4))
  const dates = normalizeDateKeys(rows)
  const change = (values.at(-1) ?? 0) - (values[0] ?? 0)
  const percent = (value: number) => `${value.toFixed(4)}%`
  return {
    latest: latest && `最新 ${formatYield7d(latest.yield_7d)} · ${monthDayOf(latest.date)}`,
    insight: values.length
      ? {
          text: `区间最高 ${percent(Math.max(...values))} · 最低 ${percent(Math.min(...values))} · 变化 `,
          change: `${change < 0 ? '-' : '+'}${Math.abs(change).toFixed(4)}pp`,
          tone: signClass(round(change, 4)),
        }
      : undefined,
    chart: rows.length
      ? {
          data: {
            categories: dates,
            series: [
              {
                ...mainLine,
                name: '七日年化',
                data: values,
                connectNulls: true,
                symbol: 'none',
                smooth: getLineSmooth(rows.length),
                ...longLine(rows.length),
              },
            ],
          },
          options: {
            yAxis: {
              scale: true,
              axisLabel: { formatter: (value: number) => `${value.toFixed(2)}%` },
            },
            tooltip: readingTooltip(dates, (index) => [`七日年化 ${percent(values[index] ?? 0)}`]),
          },
        }
      : undefined,
  }
}
