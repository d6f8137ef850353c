import {
  formatAxisValue,
  shortName,
  type AxisChartData,
  type AxisSeries,
  type ChartOptions,
} from '@/services/charts/charts'
import { hiddenAmount } from './amounts'
import type { ChartContext, DrawnOption } from './context'
import { gridLines } from './grid'
import { maskCategory } from './tooltip'

/** Vertical bars if the options define a category x axis, else horizontal ones. */
export function buildBars(
  data: AxisChartData,
  options: ChartOptions,
  settings: DrawnOption,
  context: ChartContext,
): DrawnOption {
  const series = data.series ?? []
  const values = series.flatMap((item) => item.data ?? []).filter((value) => Number.isFinite(value))
  const lowest = values.reduce<number>((low, value) => Math.min(low, value ?? 0), 0)
  const highest = values.reduce<number>((high, value) => Math.max(high, value ?? 0), 0)
  const { axisLine, axisLabel, secondaryLabel, splitLine } = context.colors

  const valueAxis = {
    type: 'value',
    axisLine: { show: false },
    axisTick: { show: false },
    splitLine: { lineStyle: { color: splitLine, type: 'dashed' } },
    axisLabel: {
      color: axisLabel,
      fontSize: 10,
      formatter: (value: number) =>
        context.hideAssets ? hiddenAmount : formatAxisValue(value, lowest, highest),
    },
  }
  const categoryLabel = {
    color: secondaryLabel,
    fontSize: 11,
    formatter: (category: string) => maskCategory(category, context),
  }

  if (options.xAxis?.type === 'category') {
    return {
      ...settings,
      xAxis: {
        type: 'category',
        data: data.categories ?? [],
        axisLine: { lineStyle: { color: axisLine } },
        axisTick: { show: false },
        axisLabel: {
          ...categoryLabel,
          interval: 0,
          hideOverlap: true,
          // Breaks "12月" into two lines on cards, as all twelve months don't fit otherwise.
          formatter: (category: string) =>
            maskCategory(category, context).replace(/^(\d+)月$/, context.isFullscreen ? '$&' : '$1\n月'),
        },
      },
      yAxis: { ...valueAxis, ...gridLines(lowest, highest) },
      series: series.map((item) => ({
        type: 'bar',
        barWidth: '50%',
        itemStyle: { color: '#1890FF', borderRadius: [4, 4, 0, 0] },
        ...colorBars(item),
      })),
    }
  }
  return {
    ...settings,
    xAxis: { ...valueAxis, splitNumber: 3, axisLabel: { ...valueAxis.axisLabel, hideOverlap: true } },
    yAxis: {
      type: 'category',
      // The first category is at the top.
      inverse: true,
      data: data.categories ?? [],
      axisLine: { show: false },
      axisTick: { show: false },
      axisLabel: {
        ...categoryLabel,
        // Shorten names, to leave room for the bars.
        formatter: (category: string) => shortName(maskCategory(category, context), 9),
      },
    },
    series: series.map(({ itemStyles: _, ...item }) => ({
      type: 'bar',
      barWidth: '60%',
      itemStyle: { borderRadius: [0, 4, 4, 0] },
      ...item,
    })),
  }
}

function colorBars({ itemStyles, ...item }: AxisSeries) {
  if (!itemStyles?.length) return item
  const data = (item.data ?? []).map((value, index) => {
    const color = itemStyles[index]?.color
    return color ? { value, itemStyle: { color } } : value
  })
  return { ...item, data }
}
