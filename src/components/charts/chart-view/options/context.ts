import type { ChartTheme } from '@/services/charts/chartColors'

export interface LayerLabelConfig {
  showValue?: boolean
  showPercent?: boolean
}

export interface RingLabelConfig {
  showName?: boolean
  showAmount?: boolean
}

export interface RingCenterConfig {
  text?: string
  subtext?: string
  /** The sum of all items in place of the subtext. */
  showTotal?: boolean
  totalPrefix?: string
}

/** What the builders know beside the data: the user's appearance and masks, and how the chart is shown. */
export interface ChartContext {
  colors: ChartTheme
  /** The symbol of a foreign display currency; empty for CNY. */
  currencyPrefix: string
  maskName(name: string): string
  maskFormatted(text: string): string
  hideAssets: boolean
  sankeyLabelConfig: LayerLabelConfig
  sunburstLabelConfig: LayerLabelConfig
  pieLabelConfig: { showValue?: boolean }
  ringLabelConfig: RingLabelConfig
  ringCenterConfig: RingCenterConfig
  isFullscreen: boolean
  /** The shorter side of the canvas in pixels. */
  size: number
  /** The tooltip opens on a long press only. */
  longPress: boolean
  /** A finger holds the tooltip open. */
  interacting: boolean
}

/** An option object in the chart library's own words. */
export type DrawnOption = Record<string, unknown>

const itemCharts = ['pie', 'ring', 'sunburst', 'sankey']

/** Charts of items without axes: their tooltip belongs to one item. */
export function isItemChart(type: string): boolean {
  return itemCharts.includes(type)
}
