import { BarChart, LineChart, PieChart, SankeyChart, SunburstChart } from 'echarts/charts'
import {
  GraphicComponent,
  GridComponent,
  LegendComponent,
  MarkLineComponent,
  MarkPointComponent,
  TitleComponent,
  TooltipComponent,
} from 'echarts/components'
import { helper, init, use, type ECharts } from 'echarts/core'
import { LabelLayout } from 'echarts/features'
import { CanvasRenderer } from 'echarts/renderers'
import { chartPalette, getChartTheme } from '@/services/charts/chartColors'
import { isInSector, type ChartItem, type SectorLayout } from './sectors'

/** The only module that imports the chart library. Import it lazily, when the first chart is shown. */

use([
  BarChart,
  LineChart,
  PieChart,
  SankeyChart,
  SunburstChart,
  GraphicComponent,
  GridComponent,
  LegendComponent,
  MarkLineComponent,
  MarkPointComponent,
  TitleComponent,
  TooltipComponent,
  LabelLayout,
  CanvasRenderer,
])

export type Chart = ECharts

export function createChart(element: HTMLElement, appearance: string): Chart {
  return init(element, chartDefaults(appearance))
}

/** The chart library's theme: defaults for settings that a chart's options don't contain. */
function chartDefaults(appearance: string) {
  const isDark = appearance === 'dark'
  const { axisLabel, labelText, axisLine, ground } = getChartTheme(appearance)
  return {
    color: chartPalette,
    animation: !matchMedia('(prefers-reduced-motion: reduce)').matches,
    animationDuration: 300,
    animationDurationUpdate: 200,
    legend: {
      itemStyle: { borderWidth: 0 },
      textStyle: { color: axisLabel },
      pageTextStyle: { color: axisLabel },
      pageIconColor: labelText,
      pageIconInactiveColor: axisLine,
    },
    // An outline keeps the labels of marks readable over the line.
    markLine: { label: { textBorderColor: ground, textBorderWidth: 4 } },
    tooltip: {
      backgroundColor: isDark ? '#282828' : '#ffffff',
      textStyle: { color: labelText, fontSize: 12 },
      borderWidth: 0,
      padding: [8, 12],
      transitionDuration: 0.1,
      position: tooltipPosition,
    },
  }
}

interface Sizes {
  contentSize: [number, number]
  viewSize: [number, number]
}

/**
 * Positions the tooltip away from the hand: on a line chart at the top, on the side opposite the finger; otherwise
 * above the item.
 */
function tooltipPosition(
  [x, y]: [number, number],
  shown: unknown,
  _element: unknown,
  _outline: unknown,
  { contentSize: [width, height], viewSize }: Sizes,
): [number, number] {
  const gap = 16
  if (Array.isArray(shown)) return [x < viewSize[0] / 2 ? x + gap : x - gap - width, 0]
  return [x - width / 2, y > height + gap ? y - height - gap : y + gap]
}

interface CanvasElement {
  parent?: CanvasElement
}

interface SeriesModel {
  seriesIndex: number
  getData(): { count(): number; getItemLayout(index: number): Partial<SectorLayout> | undefined }
}

interface GridModel {
  coordinateSystem: { getRect(): { x: number; y: number; width: number; height: number } }
}

/** Moves a point into the plot area, so that a finger beyond its edge still reads the last value. */
export function nearestInPlot(chart: Chart, x: number, y: number): { x: number; y: number } {
  const model = (
    chart as unknown as { getModel(): { getComponent(type: string): GridModel | undefined } }
  ).getModel()
  const plot = model.getComponent('grid')?.coordinateSystem.getRect()
  if (!plot) return { x, y }
  const clampInto = (value: number, start: number, length: number) =>
    Math.min(start + length, Math.max(start, value))
  return { x: clampInto(x, plot.x, plot.width), y: clampInto(y, plot.y, plot.height) }
}

/** Returns the item drawn at a point, or else the pie or ring sector that contains the point. */
export function findItemAt(chart: Chart, x: number, y: number): ChartItem | undefined {
  const { target, topTarget } = chart.getZr().handler.findHover(x, y)
  for (const start of [target, topTarget]) {
    for (let element = start as CanvasElement | undefined; element; element = element.parent) {
      const { seriesIndex, dataIndex, dataType } = helper.getECData(element as never)
      if (seriesIndex != null && dataIndex != null) return { seriesIndex, dataIndex, dataType }
    }
  }
  const model = (
    chart as unknown as { getModel(): { getSeriesByType(type: string): SeriesModel[] } }
  ).getModel()
  for (const series of model.getSeriesByType('pie')) {
    const data = series.getData()
    for (let dataIndex = 0; dataIndex < data.count(); dataIndex++) {
      if (isInSector(x, y, data.getItemLayout(dataIndex) ?? {})) {
        return { seriesIndex: series.seriesIndex, dataIndex }
      }
    }
  }
  return undefined
}
