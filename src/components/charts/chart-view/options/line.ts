import {
  formatAxisValue,
  getLineSmooth,
  type AxisChartData,
  type AxisSeries,
  type ChartOptions,
} from '@/services/charts/charts'
import { hiddenAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { linesAcross } from './grid'

interface Range {
  lowest: number
  highest: number
}

/** Nearly flat lines get this much room above and below their middle, so that small moves look small. */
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
  const asked = options.yAxis ?? {}
  const bounds = asked.scale ? fitMarksInto(values, marksOf(data)) : axisBounds(values, marksOf(data))
  const { min = bounds.min, max = bounds.max } = asked
  const [from, to] = asked.scale
    ? [values.lowest, values.highest]
    : [Math.min(0, values.lowest), Math.max(0, values.highest)]
  const { axisLine, axisLabel, splitLine } = context.colors
  const formatLabel = asked.axisLabel?.formatter ?? ((value: number) => formatRange(value, values))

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
      scale: asked.scale === true,
      min,
      max,
      // Bounds of their own are no round figures.
      ...(min === undefined && max === undefined && linesAcross(from, to)),
      axisLine: { show: false },
      axisTick: { show: false },
      splitLine: { lineStyle: { color: splitLine, type: 'dashed' } },
      axisLabel: {
        color: axisLabel,
        fontSize: 10,
        // Bounds that were asked for are no round figures, and lie close to one.
        ...(asked.min !== undefined && { showMinLabel: false, showMaxLabel: false }),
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

/** One value alone makes no line. */
const isLonePoint = (values: unknown[] = []) => values.filter((value) => value != null).length === 1

/** It is the highest and the lowest: their marks would only cover it. */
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

/** Which categories are labelled: the ends, and the middle of longer lines. */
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

/** The heights of all mark lines and mark points that name one. */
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

/** An axis that the library chooses, except around nearly flat lines and marks outside of the data. */
function axisBounds({ lowest, highest }: Range, marks: number[]): Bounds {
  const span = highest - lowest
  const bounds: Bounds = {}
  if (span > 0 && span < flatSpan) {
    const middle = (lowest + highest) / 2
    const floor = lowest < 0 ? -Infinity : 0
    bounds.min = Math.max(floor, middle - flatSpan / 2)
    bounds.max = middle + flatSpan / 2
  }
  // Without bounds the axis reaches from 0 to the data.
  const top = Math.max(...marks)
  const bottom = Math.min(...marks)
  if (top > (bounds.max ?? Math.max(0, highest))) bounds.max = top + Math.abs(top) * 0.15
  if (bottom < (bounds.min ?? Math.min(0, lowest))) bounds.min = bottom - Math.abs(bottom) * 0.15
  return bounds
}

/** An axis scaled to the data reaches further only for marks that it would lose. */
function fitMarksInto({ lowest, highest }: Range, marks: number[]): Bounds {
  const top = Math.max(highest, ...marks)
  const bottom = Math.min(lowest, ...marks)
  const room = (top - bottom) * 0.05
  return {
    min: bottom < lowest ? bottom - room : undefined,
    max: top > highest ? top + room : undefined,
  }
}
