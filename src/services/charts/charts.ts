import { charactersOf } from '@/api/characters'

/** A line or a set of bars. It may contain any other options of the chart library. */
export interface AxisSeries {
  name: string
  data: (number | null)[]
  /** The colours of single bars, one entry per value. */
  itemStyles?: ({ color?: string } | null)[]
  [member: string]: unknown
}

/** The data of line, area and bar charts. */
export interface AxisChartData {
  categories: string[]
  series: AxisSeries[]
}

export interface Slice {
  name: string
  value: number
  color?: string
  /**
   * The percentage to show if the chart contains only a part of the total. By default, the slice's part of the circle
   * is shown.
   */
  share?: number
}

/** The data of pie and ring charts. */
export interface SliceChartData {
  data?: Slice[]
  series?: Slice[]
}

export interface SunburstItem {
  name: string
  value?: number
  children?: SunburstItem[]
}

export interface SunburstChartData {
  data?: SunburstItem[]
  style?: 'hollow' | 'solid'
}

export interface SankeyChartData {
  nodes?: { name: string; original_name?: string }[]
  links?: { source: string; target: string; value: number }[]
}

export type ChartViewData = AxisChartData | SliceChartData | SunburstChartData | SankeyChartData

/** The item under the finger, passed to tooltip formatters. */
export interface TooltipEntry {
  /** The HTML of the dot in the item's colour. */
  marker: string
  /** The name of the category or slice. */
  name: string
  seriesName: string
  seriesIndex: number
  dataIndex: number
  value: number | null
  color?: string
  percent?: number
  data?: { share?: number }
  axisValue?: string
}

/**
 * Options of a single chart. The axes are created by the component: of `xAxis`, only the type and the label settings
 * are used, of `yAxis`, its scale, bounds and label formatter.
 */
export interface ChartOptions {
  color?: string[]
  tooltip?: {
    show?: boolean
    /** Returns HTML: escape names with `escapeHtml`. Charts with axes pass a list, others a single entry. */
    formatter?(entries: TooltipEntry | TooltipEntry[]): string
    [member: string]: unknown
  }
  xAxis?: { type?: string; axisLabel?: object; [member: string]: unknown }
  yAxis?: {
    scale?: boolean
    min?: number
    max?: number
    axisLabel?: { formatter?(value: number): string; [member: string]: unknown }
    [member: string]: unknown
  }
  [member: string]: unknown
}

const tenThousand = 10_000
const hundredMillion = 100_000_000

/** Formats a label of a value axis from `min` to `max`, with enough decimals to distinguish the steps. */
export function formatAxisValue(value: unknown, min?: number, max?: number): string {
  if (value == null || value === '') return ''
  const number = Number(value)
  if (!Number.isFinite(number)) return ''
  const isRange = Number.isFinite(min) && Number.isFinite(max) && Number(max) >= Number(min)
  const span = isRange ? Number(max) - Number(min) : 0
  const size = (bound?: number) => Math.abs(Number.isFinite(bound) ? Number(bound) : number)
  const magnitude = Math.max(size(min), size(max))
  const inUnit = (unit: number, flat: number, lowest: number, highest: number, base: number) => {
    const decimals = span > 0 ? getAxisDecimals(span / unit, lowest, highest, base) : flat
    return (number / unit).toFixed(decimals)
  }
  if (number === 0 && magnitude >= tenThousand) return '0'
  if (magnitude >= hundredMillion) return `${inUnit(hundredMillion, 2, 1, 2, 5)}亿`
  if (magnitude >= tenThousand) return `${inUnit(tenThousand, 1, 1, 2, 5)}万`
  return inUnit(1, 2, 0, 4, 10)
}

/** An amount beside a marked point; in 万 unless it rounds to 0. */
export function markAmount(value: number): string {
  const text = (value / 10_000).toFixed(1)
  return Number(text) ? `${text}万` : String(Number(value.toFixed(0)) || 0)
}

/** Shortens a long name in its middle, as similar funds differ at the end. */
export function shortName(name: string, maxLength: number): string {
  const characters = charactersOf(name)
  if (characters.length <= maxLength) return name
  const end = Math.floor(maxLength / 3)
  return `${characters.slice(0, maxLength - end).join('')}…${characters.slice(-end).join('')}`
}

function getAxisDecimals(span: number, lowest: number, highest: number, base = 10): number {
  const decimals = Math.ceil(-Math.log10(span / base))
  return Number.isFinite(decimals) ? Math.min(highest, Math.max(lowest, decimals)) : lowest
}

/** Smoothing is only used for short lines: it is slow for long ones, and not visible. */
export function getLineSmooth(pointCount: number): number | false {
  const count = Number(pointCount) || 0
  return count > 0 && count <= 300 ? 0.3 : false
}

export function normalizeDateKeys(list: unknown): string[] {
  if (!Array.isArray(list)) return []
  return list.map((entry: unknown) => {
    if (typeof entry === 'string') return cutToDate(entry)
    const date = (entry as { date?: unknown } | null)?.date
    return cutToDate(date == null ? '' : String(date))
  })
}

export function normalizeDateKey(text: unknown): string {
  return typeof text === 'string' ? cutToDate(text) : ''
}

function cutToDate(text: string): string {
  return /^\d{4}-\d{2}-\d{2}/.test(text) ? text.slice(0, 10) : text
}

/** Markers at the maximum and the minimum of a line, for `markPoint`. */
export function buildExtremeMarkPoint(dark = false) {
  const border = { borderColor: dark ? '#1E1E1E' : '#FFFFFF', borderWidth: 1.5 }
  return {
    symbolSize: 7,
    label: { show: false },
    data: [
      {
        type: 'max' as const,
        symbol: 'triangle',
        itemStyle: { color: dark ? '#FF9C4A' : '#ED7B2F', ...border },
      },
      {
        type: 'min' as const,
        symbol: 'triangle',
        symbolRotate: 180,
        itemStyle: { color: dark ? '#26D6D6' : '#13C2C2', ...border },
      },
    ],
  }
}
