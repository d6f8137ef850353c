import type { ChartData } from '../../../src/api/charts'
import { withTargets } from '../../../src/api/chartTargets'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { mainCurrency } from '../display'
import { profitMonths } from '../profit/periods'
import { listTagTypes } from '../tags/tagTypes'
import type { ChartContent } from './charts'
import { flowOf, groupParts, slicesOf } from './composition'
import { chartParts } from './parts'
import { portfoliosIn, scopeOfToday } from './scope'
import { trendLines } from './trendLines'

const emptyChart = (hint: string): ChartData => ({ empty: true, hint })

export function chartData(
  account: Account,
  chart: ChartContent,
  params: { range: string; year: number },
): ChartData {
  const display_currency = mainCurrency(account)
  // Like in the chart's settings: if all excluded portfolios were deleted, the scope is everything, with cash.
  const scope = scopeOfToday(account, chart.scope)
  return { empty: false, ...drawnData(account, { ...chart, scope }, params), display_currency }
}

function drawnData(
  account: Account,
  chart: ChartContent,
  { range, year }: { range: string; year: number },
): ChartData {
  const { chart_type, scenario, scope, advanced_config: config } = chart
  if (config?.aggregation === 'monthly') return monthlyProfit(account, chart, year)

  const hierarchy = config?.hierarchy ?? []
  const tagTypes = listTagTypes(account)
  const isLayered = chart_type === 'sunburst' || chart_type === 'sankey' || chart_type === 'allocation_tree'
  const tagTypeIds = isLayered ? hierarchy.map(({ tag_type_id }) => tag_type_id) : [chart.tag_type_id]
  const types = tagTypeIds.flatMap((id) => tagTypes.find((type) => type.id === id) ?? [])
  if (!types.length || types.length < tagTypeIds.length)
    return emptyChart('分组用的标签已被删除，请编辑图表重新选择')

  const currency = mainCurrency(account)
  const parts = chartParts(account, { scope, by: chart.target_type, currency })
  if (scenario === 'trend') {
    const { values } = types[0]!
    const tags = chart.selected_tag_value_ids.flatMap((id) => values.find((tag) => tag.id === id) ?? [])
    if (!tags.length) return emptyChart('所选标签已被删除，请编辑图表重新选择')
    const lines = trendLines(account, parts, { tags, range, currency })
    return lines ?? emptyChart('所选标签在这段时间内没有资产')
  }
  const tree = groupParts(parts, types)
  if (!tree.length) return emptyChart('当前选择的范围内暂无资产')
  if (chart_type === 'sunburst') return { data: tree }
  if (chart_type === 'sankey') return flowOf(tree)
  if (chart_type !== 'allocation_tree') return { data: slicesOf(tree) }
  return {
    tree: withTargets(tree, config?.targets ?? {}),
    total_value: sum(tree.map(({ value }) => value)),
    display_total_value: sum(tree.map(({ display_value }) => display_value ?? 0)),
    // The app needs these fields to list the holdings in a group, which it can't do for groups of portfolios.
    ...(chart.target_type === 'asset' && { hierarchy, scope }),
  }
}

/** The profit of each month of a year, as on the profit page. */
function monthlyProfit(account: Account, { scope }: ChartContent, year: number): ChartData {
  const portfolios = scope.mode === 'all' ? [undefined] : portfoliosIn(account, scope).map(({ id }) => id)
  const years = portfolios.map((id) => profitMonths(account, year, id).months)
  const total = (index: number, figure: 'pnl' | 'display_pnl') => {
    const figures = years.flatMap((months) => months[index]?.[figure] ?? [])
    return figures.length ? sum(figures) : null
  }
  const months = Array.from({ length: 12 }, (_, index) => index)
  const data = months.map((index) => total(index, 'pnl'))
  if (data.every((pnl) => pnl === null)) return emptyChart(`${year}年没有收益记录`)
  return {
    xAxis: months.map((index) => `${index + 1}月`),
    series: [{ name: '收益', data, display_data: months.map((index) => total(index, 'display_pnl')) }],
  }
}
