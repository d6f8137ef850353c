import { round } from '@/api/numbers'
import type { ProfitTrend } from '@/api/profit'
import { extremesOf, longLine, readingTooltip, type ChartLook } from '@/services/assets/historyChart'
import { verticalGradient } from '@/services/charts/chartColors'
import { buildExtremeMarkPoint, normalizeDateKeys, type ChartOptions } from '@/services/charts/charts'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, formatSignedMoney } from '@/utils/format'

/** The lines in the user's currency if available, otherwise in `currency`. */
function linesOf({ display_series = [], series = [], display_currency = 'CNY', currency }: ProfitTrend) {
  const isForeign = display_currency !== 'CNY' && display_series.length > 0
  return {
    lines: isForeign ? display_series : series,
    symbol: getCurrencySymbol(isForeign ? display_currency : currency),
  }
}

/** The chart of a profit, with its highest and lowest day. */
export function profitTrendChart(trend: ProfitTrend, { isDark, mask }: ChartLook) {
  const { lines, symbol } = linesOf(trend)
  const dates = normalizeDateKeys(trend.categories)
  const values = lines[0]?.data ?? []
  const points = values.flatMap((value, index) =>
    typeof value === 'number' ? [{ value, date: dates[index] ?? '' }] : [],
  )
  const options: ChartOptions = {
    color: ['#1A6DFF'],
    grid: { left: '2%', right: '1%', bottom: '8%', top: '12%', containLabel: true },
    yAxis: { scale: true },
    tooltip: readingTooltip(dates, (index) => {
      const value = values[index]
      if (value === null || value === undefined) return ['暂无数据']
      return [mask((value < 0 ? '-' : '+') + symbol + formatAmount(Math.abs(value)))]
    }),
  }
  return {
    extremes: extremesOf(points).map(({ label, date, value }) => ({
      label,
      date,
      text: formatSignedMoney(round(value, 2), symbol),
      tone: value < 0 ? ('down' as const) : ('up' as const),
    })),
    data: {
      categories: dates,
      series: lines.map(({ name, data }) => ({
        name,
        data,
        ...longLine(data.length),
        areaStyle: { color: verticalGradient('rgba(26, 109, 255, 0.15)', 'rgba(26, 109, 255, 0)') },
        markPoint: buildExtremeMarkPoint(isDark),
      })),
    },
    options,
  }
}
