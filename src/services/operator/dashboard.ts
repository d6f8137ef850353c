import type { DashboardStats } from '@/api/operator'
import { readingTooltip } from '@/services/assets/historyChart'
import type { AxisChartData, ChartOptions } from '@/services/charts/charts'

export const dashboardRanges = [7, 14, 30, 90].map((days) => ({ value: days, label: `最近${days}天` }))

function formatUserCount(count = 0): string {
  return count >= 10_000 ? `${(count / 10_000).toFixed(1)}万` : count.toLocaleString('en-US')
}

export const todaysFigures = ({ today }: DashboardStats) =>
  (
    [
      ['totalUsers', '总用户数'],
      ['newUsers', '今日新注册'],
      ['dau', '今日DAU'],
      ['wau', '本周WAU'],
      ['mau', '本月MAU'],
    ] as const
  ).map(([name, label]) => ({ label, figure: formatUserCount(today[name]) }))

const lines = {
  dau: ['DAU', '#0052D9'],
  wau: ['WAU', '#52C41A'],
  mau: ['MAU', '#FA8C16'],
  newUsers: ['新注册用户', '#1890FF'],
} as const

/** Labels the latest value in the chart. */
function lastPointMark(dates: string[], values: number[], color: string) {
  const date = dates[values.length - 1]
  const value = values.at(-1)
  if (value === undefined) return undefined
  return {
    symbol: 'circle',
    symbolSize: 4,
    itemStyle: { color },
    label: {
      show: true,
      position: 'top',
      align: 'right',
      fontSize: 10,
      fontWeight: 'bold',
      color,
      formatter: formatUserCount(value),
    },
    data: [{ coord: [date, value] }],
  }
}

/** The axis labels of a user count: whole numbers only. */
const wholeNumber = (value: number) => (Number.isInteger(value) ? formatUserCount(value) : '')

function chart(
  { trends }: DashboardStats,
  names: (keyof typeof lines)[],
  style: object = {},
): { data: AxisChartData; options: ChartOptions } {
  const dates = trends?.dates ?? []
  const series = names.map((name) => {
    const [label, color] = lines[name]
    const values = trends?.[name] ?? []
    return {
      name: label,
      data: values,
      smooth: true,
      symbol: 'none',
      ...style,
      lineStyle: { width: 2, color },
      itemStyle: { color },
      markPoint: lastPointMark(dates, values, color),
    }
  })
  return {
    data: { categories: dates, series },
    options: {
      yAxis: { scale: true, axisLabel: { formatter: wholeNumber } },
      tooltip: readingTooltip(dates, (_, entries) =>
        entries.map(({ seriesName, value }) => `${seriesName} ${formatUserCount(value ?? 0)}`),
      ),
    },
  }
}

export function activeUsersChart(stats: DashboardStats) {
  const { data, options } = chart(stats, ['dau', 'wau', 'mau'])
  return {
    data,
    options: {
      ...options,
      legend: { show: true, bottom: 0, textStyle: { fontSize: 10 } },
      grid: { left: '3%', right: '4%', bottom: '18%', top: '10%', containLabel: true },
    },
  }
}

export const newUsersChart = (stats: DashboardStats) =>
  chart(stats, ['newUsers'], { areaStyle: { opacity: 0.1 } })
