import type {
  ChartAdvancedConfig,
  ChartData,
  ChartNode,
  ChartScenario,
  ChartSeries,
  ChartSlice,
} from '@/api/charts'
import { getChartTheme } from '@/services/charts/chartColors'
import {
  markAmount,
  normalizeDateKeys,
  shortName,
  type ChartOptions,
  type ChartViewData,
} from '@/services/charts/charts'

/** The display options of a custom chart. */
export interface ChartView {
  type: string
  scenario: ChartScenario | string
  /** The symbol of a foreign display currency; empty for CNY. */
  symbol: string
  hideAssets: boolean
  advancedConfig: ChartAdvancedConfig
}

function displayValue(value: number, displayAmount: number | null | undefined, isForeign: boolean): number {
  return isForeign && displayAmount != null ? displayAmount : value
}

/** Converts all amounts of a tree to the display currency. */
export function displayTree(nodes: ChartNode[] | undefined, isForeign: boolean): ChartNode[] {
  return (nodes ?? []).map((node) => {
    const shown = { ...node, value: displayValue(node.value, node.display_value, isForeign) }
    if (node.position_pnl != null) {
      shown.position_pnl = displayValue(node.position_pnl, node.display_position_pnl, isForeign)
    }
    if (node.cumulative_pnl != null) {
      shown.cumulative_pnl = displayValue(node.cumulative_pnl, node.display_cumulative_pnl, isForeign)
    }
    if (node.children) shown.children = displayTree(node.children, isForeign)
    return shown
  })
}

export function displayLinks(data: ChartData, isForeign: boolean) {
  return (data.links ?? []).map((link) => ({
    ...link,
    value: displayValue(link.value, link.display_value, isForeign),
  }))
}

export function displayTotal(data: ChartData, isForeign: boolean): number {
  return displayValue(data.total_value ?? 0, data.display_total_value, isForeign)
}

const noData = { categories: [], series: [] }

/** Converts the backend's data to the format of the chart type. */
export function shapeChartData(response: ChartData | ChartSlice[], view: ChartView): ChartViewData {
  const isForeign = Boolean(view.symbol)
  const data: ChartData = Array.isArray(response) ? { data: response } : response
  if (view.scenario === 'trend') return shapeTrend(data, view)
  if (view.type === 'sunburst') {
    return { data: displayTree(data.data, isForeign), style: view.advancedConfig.style ?? 'hollow' }
  }
  if (view.type === 'sankey') return { nodes: data.nodes ?? [], links: displayLinks(data, isForeign) }
  const slices = (data.data ?? []).map(({ name, value, display_value: displayAmount, color }) => ({
    name,
    value: displayValue(value, displayAmount, isForeign),
    color,
  }))
  if (view.type !== 'bar') return { data: slices }
  if (!slices.length) return noData
  return {
    categories: slices.map(({ name }) => name),
    series: [{ name: '数值', data: slices.map(({ value }) => value) }],
  }
}

function shapeTrend({ xAxis, series }: ChartData, view: ChartView): ChartViewData {
  if (!xAxis || !series) return noData
  const values = ({ data, display_data: displayAmounts }: ChartSeries) =>
    (view.symbol && Array.isArray(displayAmounts) ? displayAmounts : data) ?? []
  if (view.type === 'bar') {
    return {
      categories: xAxis,
      series: series.map((item) => ({
        name: item.name,
        data: values(item),
        ...(item.itemStyles?.length ? { itemStyles: item.itemStyles } : {}),
      })),
    }
  }
  return {
    categories: normalizeDateKeys(xAxis),
    series: series.map((item) => {
      const data = values(item)
      // Minimum and maximum are only marked on a single line: the marks of several lines would overlap.
      const hasMarks = !view.hideAssets && data.length > 0 && series.length === 1
      return {
        name: item.name,
        data,
        symbol: 'none',
        ...(hasMarks ? { markPoint: labelledExtremes(data, view.symbol) } : {}),
      }
    }),
  }
}

function labelledExtremes(values: (number | null)[], symbol: string) {
  const numbers = values.filter((value) => value !== null)
  /** Aligns the labels at both ends inwards, so that they don't cover the axis or leave the chart. */
  const align = (value: number) =>
    ({ 0: 'left', [values.length - 1]: 'right' })[values.indexOf(value)] ?? 'center'
  const mark = (type: 'max' | 'min', name: string, color: string) => ({
    type,
    name,
    itemStyle: { color },
    label: { align: align(Math[type](...numbers)) },
  })
  return {
    symbol: 'circle',
    symbolSize: 8,
    label: {
      position: 'top',
      distance: 5,
      fontSize: 10,
      color: '#666',
      backgroundColor: 'rgba(255,255,255,0.65)',
      padding: [1, 3],
      borderRadius: 2,
      formatter: ({ value }: { value: number }) => symbol + markAmount(value),
    },
    data: [mark('max', '最高值', '#FF7875'), mark('min', '最低值', '#52C41A')],
  }
}

/** The options that a custom chart needs beyond its data. */
export function chartOptions(
  view: ChartView,
  appearance: string,
  maskName: (name: string) => string,
): ChartOptions {
  const { axisLabel, secondaryLabel } = getChartTheme(appearance)
  const tooltip = (trigger: 'axis' | 'item') => ({ trigger, show: !view.hideAssets, confine: true })
  const legend = (bottom: number | string) => ({
    type: 'scroll',
    bottom,
    left: 'center',
    itemWidth: 10,
    itemHeight: 10,
    itemGap: 8,
    // With the default line height, a legend of several pages cuts off the upper and lower edges of the names.
    textStyle: { fontSize: 11, lineHeight: 16, color: secondaryLabel },
    formatter: (name: string) => shortName(maskName(name), 14),
  })

  if (view.scenario === 'trend') {
    if (view.type === 'bar') {
      return {
        color: ['#1890FF'],
        tooltip: tooltip('axis'),
        grid: { left: '3%', right: '4%', bottom: '10%', top: '8%', containLabel: true },
        xAxis: { type: 'category' },
      }
    }
    return {
      color: ['#1890FF', '#52C41A', '#FAAD14', '#F5222D', '#722ED1', '#13C2C2'],
      tooltip: tooltip('axis'),
      grid: { left: '2%', right: '4%', bottom: '15%', top: '8%', containLabel: true },
      // Otherwise, the library adds a piece of line on both sides of each dot.
      legend: { ...legend('2%'), icon: 'circle' },
      xAxis: { axisLabel: { color: axisLabel, fontSize: 10 } },
      yAxis: { scale: true },
    }
  }
  if (view.type === 'sunburst' || view.type === 'sankey') return { tooltip: tooltip('item') }
  if (view.type === 'bar') {
    return {
      tooltip: tooltip('axis'),
      grid: { left: '3%', right: '8%', bottom: '3%', top: '3%', containLabel: true },
      xAxis: { type: 'value' },
    }
  }
  return { tooltip: tooltip('item'), legend: legend(0) }
}
