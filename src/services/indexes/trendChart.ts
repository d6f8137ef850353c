import type { IndexAnalysis } from '@/api/indexes'
import { readFigure } from '@/api/numbers'
import {
  boundsAround,
  costLineAt,
  longLine,
  markColors,
  type DrawnChart,
} from '@/services/assets/historyChart'
import { verticalGradient } from '@/services/charts/chartColors'
import { getLineSmooth, normalizeDateKeys } from '@/services/charts/charts'
import { escapeHtml } from '@/utils/escapeHtml'
import { levelText } from './figures'

/** The colours mean purchase or sale, not gain or loss, so they don't depend on the user's settings. */
function tradeMarks({ quotes = [], timeline = [] }: Pick<IndexAnalysis, 'quotes' | 'timeline'>) {
  const positions = new Map(quotes.map(({ date }, index) => [date, index]))
  return timeline.flatMap(({ date, point_date, point, direction }) => {
    const position = positions.get(point_date ?? date)
    const height = readFigure(point)
    if (position === undefined || height === undefined) return []
    const color = direction === 'buy' ? markColors.buy : markColors.sell
    const itemStyle = { color, borderColor: '#FFFFFF', borderWidth: 1 }
    return [{ coord: [position, height], symbol: 'circle', symbolSize: 7, itemStyle }]
  })
}

type Analysed = Pick<IndexAnalysis, 'index_name' | 'quotes' | 'timeline' | 'has_position' | 'cost_point'>

/** The chart of an index, with the user's average purchase level and trades. */
export function indexTrendChart(
  { index_name, quotes = [], timeline = [], has_position, cost_point }: Analysed,
  shows: { cost: boolean; trades: boolean; isDark?: boolean },
): DrawnChart | undefined {
  if (!quotes.length) return undefined
  const closes = quotes.map(({ close }) => readFigure(close) ?? null)
  const closingLevels = closes.filter((close) => close !== null)
  const cost = shows.cost && has_position ? readFigure(cost_point) : undefined
  const color = shows.isDark ? '#4D8DFF' : '#0052D9'
  const marks = shows.trades ? tradeMarks({ quotes, timeline }) : []
  return {
    data: {
      categories: normalizeDateKeys(quotes),
      series: [
        {
          name: index_name || '指数',
          data: closes,
          symbol: 'none',
          smooth: getLineSmooth(quotes.length),
          ...longLine(quotes.length),
          lineStyle: { color, width: 2 },
          itemStyle: { color },
          areaStyle: {
            origin: 'start',
            color: verticalGradient('rgba(0, 82, 217, 0.12)', 'rgba(0, 82, 217, 0)'),
          },
          ...(marks.length && { markPoint: { animation: false, label: { show: false }, data: marks } }),
          ...(cost !== undefined && { markLine: costLineAt(cost, `${levelText(cost)} 点`) }),
        },
      ],
    },
    options: closingLevels.length
      ? {
          yAxis: {
            scale: true,
            ...boundsAround([...closingLevels, ...(cost === undefined ? [] : [cost])]),
            axisLabel: { formatter: levelText },
          },
          tooltip: {
            formatter(shown) {
              const entry = Array.isArray(shown) ? shown[0] : shown
              if (!entry) return ''
              const day = quotes[entry.dataIndex]?.date ?? entry.name
              return `${escapeHtml(day)}<br/>${entry.marker}${escapeHtml(entry.seriesName)}: ${levelText(entry.value)}`
            },
          },
        }
      : {},
  }
}
