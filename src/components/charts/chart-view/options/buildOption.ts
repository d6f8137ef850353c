import type {
  AxisChartData,
  ChartOptions,
  ChartViewData,
  SankeyChartData,
  SliceChartData,
  SunburstChartData,
} from '@/services/charts/charts'
import { buildBars } from './bar'
import { isItemChart, type ChartContext, type DrawnOption } from './context'
import { buildLines } from './line'
import { buildPie } from './pie'
import { buildSankey } from './sankey'
import { buildSunburst } from './sunburst'
import { defaultTooltipText } from './tooltip'

const fontFamily = "'Inter', -apple-system, BlinkMacSystemFont, sans-serif"

/** Builds the chart library's option object from the chart type, its data and the page's options. */
export function buildChartOption(
  type: string,
  data: ChartViewData,
  options: ChartOptions,
  context: ChartContext,
): DrawnOption {
  const settings = mergeSettings(type, options, context)
  switch (type) {
    case 'line':
    case 'area':
      return buildLines(data as AxisChartData, options, settings, context, type === 'area')
    case 'bar':
      return buildBars(data as AxisChartData, options, settings, context)
    case 'pie':
    case 'ring':
      return buildPie(data as SliceChartData, settings, context, type === 'ring')
    case 'sunburst':
      return buildSunburst(data as SunburstChartData, options, settings, context)
    case 'sankey':
      return buildSankey(data as SankeyChartData, settings, context)
    default:
      return settings
  }
}

/** The settings that all charts share, overridden by the page's options. */
function mergeSettings(type: string, options: ChartOptions, context: ChartContext): DrawnOption {
  const isSlices = type === 'pie' || type === 'ring'
  const grid = { left: '2%', right: '1%', bottom: '3%', top: '10%', containLabel: true }
  return {
    textStyle: { fontFamily },
    backgroundColor: 'transparent',
    ...options,
    grid: fitLabels(options.grid ?? grid),
    tooltip: {
      trigger: isSlices ? 'item' : 'axis',
      backgroundColor: context.colors.tooltipBg,
      borderColor: 'transparent',
      textStyle: { color: context.colors.tooltipText, fontSize: 12 },
      ...options.tooltip,
      formatter: options.tooltip?.formatter ?? defaultTooltipText(isSlices, context),
      ...longPressRules(type, context),
    },
  }
}

/** Replaces the deprecated `containLabel` with the library's current options. */
function fitLabels(grid: unknown): unknown {
  if (!grid || typeof grid !== 'object' || !('containLabel' in grid)) return grid
  const { containLabel, ...rest } = grid
  return containLabel ? { ...rest, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' } : rest
}

function longPressRules(type: string, context: ChartContext): DrawnOption {
  if (!context.longPress) return {}
  const rules = { triggerOn: 'none', confine: true }
  if (!isItemChart(type)) return rules
  return { ...rules, hideDelay: context.interacting ? 2000 : 200, alwaysShowContent: context.interacting }
}
