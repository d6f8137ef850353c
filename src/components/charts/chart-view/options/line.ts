import {
  formatAxisValue,
  getLineSmooth,
  type AxisChartData,
  type AxisSeries,
  type ChartOptions,
} from '@/services/charts/charts'
import { hiddenAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { gridLines } from './grid'

interface Range {
  lowest: number
  highest: number
}

/** If the values differ by less than this, the axis still spans as much, so that small changes look small. */
const flatSpan = 5000

export function buildLines(
  data: AxisChartData,
  options: ChartOptions,
  settings: DrawnOption,
  context: ChartContext,
  isArea: boolean,
): DrawnOption {
  const categories = data.categories ?? []
  const series = data.series ?? []
  const values = rangeOf(series.flatMap((item) => item.data ?? []))
  const axisOptions = options.yAxis ?? {}
  const bounds = axisOptions.scale ? fitMarksInto(values, marksOf(data)) : axisBounds(values, marksOf(data))
  const { min = bounds.min, max = bounds.max } = axisOptions
  const [from, to] = axisOptions.scale
    ? [values.lowest, values.highest]
    : [Math.min(0, values.lowest), Math.max(0, values.highest)]
  const { axisLine, axisLabel, splitLine } = context.colors
  const formatLabel = axisOptions.axisLabel?.formatter ?? ((value: number) => formatRange(value, values))

  return {
    ...settings,
    xAxis: {
      type: 'category',
      data: categories,
      boundaryGap: false,
      axisLine: { lineStyle: { color: axisLine } },
      axisTick: { show: false },
      axisLabel: {
        color: axisLabel,
        fontSize: 10,
        interval: labelInterval(categories.length),
        alignMinLabel: 'left',
        alignMaxLabel: 'right',
        showMinLabel: true,
        showMaxLabel: true,
        ...options.xAxis?.axisLabel,
      },
    },
    yAxis: {
      type: 'value',
      splitNumber: 3,
      scale: axisOptions.scale === true,
      min,
      max,
      // Explicit bounds rarely are round numbers, so the library chooses the grid lines.
      ...(min === undefined && max === undefined && gridLines(from, to)),
      axisLine: { show: false },
      axisTick: { show: false },
      // Explicit bounds rarely are round numbers, and their lines and labels would be too near to the next ones.
      splitLine: {
        showMaxLine: axisOptions.max === undefined,
        lineStyle: { color: splitLine, type: 'dashed' },
      },
      axisLabel: {
        color: axisLabel,
        fontSize: 10,
        ...(axisOptions.min !== undefined && { showMinLabel: false, showMaxLabel: false }),
        formatter: context.hideAssets ? () => hiddenAmount : formatLabel,
      },
    },
    series: series.map(({ itemStyles: _, ...item }) => ({
      type: 'line',
      smooth: getLineSmooth(item.data?.length ?? 0),
      symbol: 'none',
      lineStyle: { width: 2 },
      ...(isArea ? { areaStyle: { opacity: 0.2 } } : {}),
      ...item,
      ...(isLonePoint(item.data) ? dotOf(item) : {}),
    })),
  }
}

/** A single value needs a dot, as it makes no line. */
const isLonePoint = (values: unknown[] = []) => values.filter((value) => value != null).length === 1

/** Shows a dot without the marks for minimum and maximum, which would cover it. */
function dotOf({ markPoint }: AxisSeries) {
  const marks = markPoint as { data?: { type?: string }[] } | undefined
  const others = marks?.data?.filter(({ type }) => type !== 'max' && type !== 'min')
  return {
    symbol: 'circle',
    symbolSize: 8,
    showSymbol: true,
    ...(others && { markPoint: { ...marks, data: others } }),
  }
}

function formatRange(value: number, { lowest, highest }: Range): string {
  return formatAxisValue(value, lowest, highest)
}

/** Labels the first and last category, and on longer lines the middle one. */
function labelInterval(count: number): 'auto' | ((index: number) => boolean) {
  if (count < 2) return 'auto'
  const last = count - 1
  const labelled = count < 20 ? [0, last] : [0, Math.round(last / 2), last]
  return (index) => labelled.includes(index)
}

function rangeOf(values: unknown[]): Range {
  let lowest = Infinity
  let highest = -Infinity
  for (const value of values) {
    if (typeof value !== 'number' || !Number.isFinite(value)) continue
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return lowest <= highest ? { lowest, highest } : { lowest: 0, highest: 0 }
}

interface Mark {
  yAxis?: unknown
  coord?: unknown[]
}

/** The y values of all mark lines and mark points. */
function marksOf({ series = [] }: AxisChartData): number[] {
  const marks = series.flatMap(({ markLine, markPoint }) =>
    [markLine, markPoint].flatMap((group) => (group as { data?: (Mark | Mark[])[] } | undefined)?.data ?? []),
  )
  return marks.flat().flatMap((mark) => {
    const height = mark?.yAxis ?? mark?.coord?.[1]
    return typeof height === 'number' && Number.isFinite(height) ? [height] : []
  })
}

interface Bounds {
  min?: number
  max?: number
}

/** Only returns bounds for nearly flat lines and for marks beyond the data; otherwise the library chooses them. */
function axisBounds({ lowest, highest }: Range, marks: number[]): Bounds {
  const span = highest - lowest
  const bounds: Bounds = {}
  if (span > 0 && span < flatSpan) {
    const middle = (lowest + highest) / 2
    const floor = lowest < 0 ? -Infinity : 0
    bounds.min = Math.max(floor, middle - flatSpan / 2)
    bounds.max = middle + flatSpan / 2
  }
  // Without bounds, the library's axis includes 0 and all data.
  const top = Math.max(...marks)
  const bottom = Math.min(...marks)
  if (top > (bounds.max ?? Math.max(0, highest))) bounds.max = top + Math.abs(top) * 0.15
  if (bottom < (bounds.min ?? Math.min(0, lowest))) bounds.min = bottom - Math.abs(bottom) * 0.15
  return bounds
}

/** Bounds for an axis that is scaled to the data: extended only for marks beyond the data. */
function fitMarksInto({ lowest, highest }: Range, marks: number[]): Bounds {
  const top = Math.max(highest, ...marks)
  const bottom = Math.min(lowest, ...marks)
  const room = (top - bottom) * 0.05
  return {
    min: bottom < lowest ? bottom - room : undefined,
    max: top > highest ? top + room : undefined,
  }
}
