import type { ChartData, ChartTemplate, HierarchyLevel } from '../../../src/api/charts'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { systemTypes, systemValueId } from '../tags/tagTypes'
import { addChart, type ChartContent } from './charts'
import { flowOf, groupParts, slicesOf } from './composition'
import type { ChartPart } from './parts'

interface Template {
  id: string
  name: string
  subtitle: string
  /** HTML. */
  description: string
  chart: Pick<ChartContent, 'chart_type' | 'scenario'> & Partial<ChartContent>
}

const levels = (...ids: string[]): HierarchyLevel[] =>
  ids.map((id, index) => ({
    level: index + 1,
    tag_type_id: id,
    name: systemTypes.find((type) => type.id === id)!.name,
  }))
const categories = ['股票类', '债券类', '混合类', '现金类', '黄金类']

const aboutAttributes =
  '<p>资产大类、投资市场和风险等级来自资产资料，可以在资产详情中修改。</p>' +
  '<p>想按自己的方式分组？先在<a href="/subpages/portfolio/tag-manager/tag-manager">标签管理</a>中建标签，再新建图表。</p>'

const templates: Template[] = [
  {
    id: 'category-pie',
    name: '资产大类构成',
    subtitle: '股票、债券、现金各占多少',
    description: `<p>一眼看清钱分布在哪几类资产里。</p>${aboutAttributes}`,
    chart: { chart_type: 'pie', scenario: 'composition', tag_type_id: 'asset_category' },
  },
  {
    id: 'allocation-details',
    name: '配置明细与目标',
    subtitle: '逐层展开占比，和自己的目标比较',
    description: `<p>创建后全屏打开，点右上角「<b>目标</b>」为每一类设置目标占比。</p>${aboutAttributes}`,
    chart: {
      chart_type: 'allocation_tree',
      scenario: 'composition',
      advanced_config: { hierarchy: levels('asset_category', 'invest_market') },
    },
  },
  {
    id: 'market-sunburst',
    name: '市场与大类',
    subtitle: '先看市场，再看每个市场里有什么',
    description: `<p>内圈是投资市场，外圈是其中的资产大类。</p>${aboutAttributes}`,
    chart: {
      chart_type: 'sunburst',
      scenario: 'composition',
      advanced_config: { style: 'hollow', hierarchy: levels('invest_market', 'asset_category') },
    },
  },
  {
    id: 'risk-flow',
    name: '风险流向',
    subtitle: '每一档风险由哪些资产承担',
    description: `<p>线越宽，金额越大。横屏全屏查看效果最好。</p>${aboutAttributes}`,
    chart: {
      chart_type: 'sankey',
      scenario: 'composition',
      advanced_config: { hierarchy: levels('risk_level', 'asset_category') },
    },
  },
  {
    id: 'category-trend',
    name: '大类走势',
    subtitle: '各类资产的市值怎样变化',
    description: `<p>每条线是一类资产的市值，包含期间的买入和卖出。</p>${aboutAttributes}`,
    chart: {
      chart_type: 'line',
      scenario: 'trend',
      tag_type_id: 'asset_category',
      selected_tag_value_ids: categories.map((name) => systemValueId('asset_category', name)),
    },
  },
  {
    id: 'monthly-profit',
    name: '每月收益',
    subtitle: '一年里哪几个月赚，哪几个月亏',
    description: '<p>按月汇总的收益，和收益日历一致。可以切换年份。</p>',
    chart: { chart_type: 'bar', scenario: 'trend', advanced_config: { aggregation: 'monthly' } },
  },
]

/** Sample holdings for the preview. */
const madeUp: ChartPart[] = (
  [
    ['股票类', 'A股', '中高风险', 186_000],
    ['股票类', '美股', '中高风险', 94_000],
    ['股票类', '港股', '高风险', 52_000],
    ['债券类', 'A股', '中低风险', 128_000],
    ['混合类', 'A股', '中风险', 66_000],
    ['现金类', 'A股', '低风险', 74_000],
    ['黄金类', '全球', '中风险', 38_000],
  ] as const
).map(([category, market, risk, amount]) => ({
  keys: [category + market],
  valueIds: [
    systemValueId('asset_category', category),
    systemValueId('invest_market', market),
    systemValueId('risk_level', risk),
  ],
  value: { cny: amount, display: amount },
}))

const months = Array.from({ length: 12 }, (_, index) => `${index + 1}月`)

function sampleOf({ scenario, chart_type, tag_type_id, advanced_config }: Template['chart']): ChartData {
  if (scenario === 'trend' && chart_type === 'bar') {
    const data = [2400, -1300, 3100, 5200, -900, 1800, 2600, -2100, 900, 4300, 1200, 2700]
    return { xAxis: months, series: [{ name: '收益', data }] }
  }
  if (scenario === 'trend') {
    const growth = [24, 9, 5, 6, 3]
    const series = categories.map((name, line) => ({
      name,
      data: months.map((_, index) => (growth[line]! * (10 + index) + ((index * 7 + line * 5) % 11)) * 1000),
    }))
    return { xAxis: months, series }
  }
  const ids = advanced_config?.hierarchy?.map((level) => level.tag_type_id) ?? [tag_type_id]
  const tree = groupParts(
    madeUp,
    ids.flatMap((id) => systemTypes.find((type) => type.id === id) ?? []),
  )
  if (chart_type === 'sankey') return flowOf(tree)
  return { data: chart_type === 'pie' || chart_type === 'bar' ? slicesOf(tree) : tree }
}

export const listTemplates = (): ChartTemplate[] =>
  templates.map(({ chart, ...words }) => {
    const { chart_type, scenario, advanced_config } = chart
    const sample = sampleOf(chart)
    return {
      ...words,
      chart_config: { chart_type, scenario },
      advanced_config,
      // An allocation tree needs its data one level deeper than other charts.
      preview_mock_data:
        chart_type === 'allocation_tree' ? { data: { tree: sample.data, total_value: 638_000 } } : sample,
    }
  })

export function applyTemplate(account: Account, id: string): string {
  const { name, chart } = templates.find((template) => template.id === id) ?? fail(404, '模板不存在')
  return addChart(account, {
    name,
    target_type: 'asset',
    selected_tag_value_ids: [],
    advanced_config: null,
    tag_type_id: chart.advanced_config?.hierarchy?.[0]?.tag_type_id ?? '',
    scope: { mode: 'all', portfolioIds: [] },
    ...chart,
  })
}
