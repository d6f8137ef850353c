/** A line or a set of bars; whatever else the chart library knows of a series may stand in it too. */
export interface AxisSeries {
  name: string
  data: (number | null)[]
  /** Colours of single bars, one entry per value. */
  itemStyles?: ({ color?: string } | null)[]
  [member: string]: unknown
}

/** What line, area and bar charts draw. */
export interface AxisChartData {
  categories: string[]
  series: AxisSeries[]
}

export interface Slice {
  name: string
  value: number
  color?: string
  /** In percent of more than the chart shows; it is told in place of the part of the circle. */
  share?: number
}

/** What pies and rings draw. */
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

/** One item under the finger, as tooltip texts get it. */
export interface TooltipEntry {
  /** HTML of the dot in the item's colour. */
  marker: string
  /** The category or the slice. */
  name: string
  seriesName: string
  seriesIndex: number
  dataIndex: number
  value: number | null
  color?: string
  percent?: number
  /** The item as the chart draws it. */
  data?: { share?: number }
  axisValue?: string
}

/**
 * What a screen may say about a chart beyond its data. The axes are built anew: of `xAxis` only its type and
 * its label settings count, of `yAxis` its scaling, bounds and label formatter.
 */
export interface ChartOptions {
  color?: string[]
  tooltip?: {
    show?: boolean
    /** Gives HTML: names go through `escapeHtml`. Charts with axes pass a list, others one entry. */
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

/** A label of a value axis that runs from `min` to `max`: as many decimals as tell its steps apart. */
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

/** An amount beside a marked point: in "万" once that says anything. */
export function markAmount(value: number): string {
  const text = (value / 10_000).toFixed(1)
  return Number(text) ? `${text}万` : String(Number(value.toFixed(0)) || 0)
}

/** Funds of one family differ at the end of their names: a long one loses its middle. */
export function shortName(name: string, most: number): string {
  const characters = [...name]
  if (characters.length <= most) return name
  const end = Math.floor(most / 3)
  return `${characters.slice(0, most - end).join('')}…${characters.slice(-end).join('')}`
}

function getAxisDecimals(span: number, lowest: number, highest: number, base = 10): number {
  const decimals = Math.ceil(-Math.log10(span / base))
  return Number.isFinite(decimals) ? Math.min(highest, Math.max(lowest, decimals)) : lowest
}

/** Long lines stay straight: smoothing costs time and shows nothing there. */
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

/** Triangles at the highest and the lowest point of a line, for its `markPoint`. */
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
