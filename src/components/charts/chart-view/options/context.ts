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
  /** Shows the sum of all items instead of the subtext. */
  showTotal?: boolean
  totalPrefix?: string
}

/** What the option builders need besides the data: theme, masks and size. */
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
  /** Whether only a long press opens the tooltip. */
  longPress: boolean
  /** Whether a finger holds the tooltip open. */
  interacting: boolean
}

/** An option object of the chart library. */
export type DrawnOption = Record<string, unknown>

const itemCharts = ['pie', 'ring', 'sunburst', 'sankey']

/** Whether the chart has items, e.g. sectors, instead of axes. Its tooltip then shows one item. */
export function isItemChart(type: string): boolean {
  return itemCharts.includes(type)
}
