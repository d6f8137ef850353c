import type { ChartData, ChartNode } from '@/api/charts'
import { shiftDays } from '@/api/days'
import { round } from '@/api/numbers'

/** Realistic sample data for charts; the same on every start. */

function days(count: number): string[] {
  return Array.from({ length: count }, (_, index) => shiftDays('2025-06-30', index + 1 - count))
}

function marketCurve(count: number, start: number, end: number): number[] {
  return Array.from({ length: count }, (_, index) => {
    const growth = start + ((end - start) * index) / Math.max(1, count - 1)
    const swing = Math.sin(index / 9) * 0.02 + Math.sin(index / 31) * 0.035 + Math.sin(index * 2.3) * 0.006
    return round(growth * (1 + swing), 2)
  })
}

export const trend: ChartData = {
  xAxis: days(180),
  series: [
    { name: '总资产', data: marketCurve(180, 860_000, 1_234_000) },
    { name: '净资产', data: marketCurve(180, 510_000, 902_000) },
  ],
}

export const longTrend = {
  categories: days(3650),
  series: [{ name: '总资产', data: marketCurve(3650, 80_000, 1_234_000) }],
}

export const monthlyProfit: ChartData = {
  xAxis: Array.from({ length: 12 }, (_, index) => `${index + 1}月`),
  series: [
    {
      name: '收益',
      data: [12_400, -8_300, 5_100, 22_800, -3_900, 15_600, 9_200, -14_700, 6_600, 18_100, 2_300, 11_900],
    },
  ],
}

const slice = (name: string, value: number, children?: ChartNode[]): ChartNode => ({ name, value, children })

export const composition: ChartNode[] = [
  slice('A股指数基金', 482_300),
  slice('招商中证白酒指数(LOF)A', 186_500),
  slice('美股', 156_200),
  slice('债券基金', 142_800),
  slice('黄金', 68_900),
  slice('现金与货币基金', 41_300),
  slice('可转债', 12_600),
]

const layers: ChartNode[] = [
  slice('股票', 824_000, [
    slice('A股', 482_300, [
      slice('沪深300ETF', 252_100),
      slice('中证500ETF', 148_200),
      slice('招商银行', 82_000),
    ]),
    slice('港股', 185_500, [slice('腾讯控股', 121_000), slice('恒生科技ETF', 64_500)]),
    slice('美股', 156_200, [slice('标普500ETF', 156_200)]),
  ]),
  slice('债券', 254_800, [slice('利率债', 142_800), slice('信用债', 99_400), slice('可转债', 12_600)]),
  slice('商品', 68_900, [slice('黄金ETF', 68_900)]),
  slice('现金', 41_300),
]

export const sunburst: ChartData = { data: layers }

export const sankey: ChartData = {
  nodes: [
    { name: '0_总资产', original_name: '总资产', level: 0 },
    ...layers.flatMap(({ name, children = [] }) => [
      { name: `1_${name}`, original_name: name, level: 1 },
      ...children.map((child) => ({ name: `2_${child.name}`, original_name: child.name, level: 2 })),
    ]),
  ],
  links: layers.flatMap(({ name, value, children = [] }) => [
    { source: '0_总资产', target: `1_${name}`, value },
    ...children.map((child) => ({ source: `1_${name}`, target: `2_${child.name}`, value: child.value })),
  ]),
}

/** Edge cases: a single day, only zeros, negative values, and names that only differ at the end. */
export const loneValue = { categories: days(1), series: [{ name: '总资产', data: [320] }] }
export const allZero: ChartNode[] = [slice('新组合', 0), slice('另一个新组合', 0)]

const alike: ChartNode[] = [
  slice('澜石中证红利低波动100交易型开放式指数证券投资基金联接A', 182_300),
  slice('澜石中证红利低波动100交易型开放式指数证券投资基金联接C', 96_500),
  slice('透支的现金账户', -42_800),
  slice('零钱', 12),
]
const held = alike.filter(({ value }) => value > 0)

export const extremeData: Partial<Record<string, ChartData>> = {
  area: longTrend.series[0] && { xAxis: longTrend.categories, series: longTrend.series },
  pie: { data: alike },
  sunburst: { data: [slice('股票', 278_812, held)] },
  sankey: {
    nodes: [
      { name: '0', original_name: '总资产', level: 0 },
      ...held.map(({ name }) => ({ name, original_name: name, level: 1 })),
    ],
    links: held.map(({ name, value }) => ({ source: '0', target: name, value })),
  },
}

const total = layers.reduce((sum, { value }) => sum + value, 0)
const targets: Record<string, number> = { 股票: 65, A股: 40, 港股: 10, 美股: 15, 债券: 25, 商品: 5, 现金: 5 }

function withShares(nodes: ChartNode[]): ChartNode[] {
  return nodes.map((node, index) => ({
    ...node,
    ratio: (node.value / total) * 100,
    target_ratio: targets[node.name],
    target_derived: Boolean(node.children),
    position_pnl: index % 3 === 2 ? null : node.value * (index % 2 ? -0.06 : 0.12),
    cumulative_pnl: node.value * (index % 2 ? -0.02 : 0.23),
    children: node.children && withShares(node.children),
  }))
}

export const allocation: ChartData = {
  tree: withShares(layers),
  total_value: total,
  hierarchy: [{ tag_type_id: 'class' }, { tag_type_id: 'market' }, { tag_type_id: 'holding' }],
}
