import type { ChartAdvancedConfig, ChartDefinition, ChartScenario, ChartType } from '@/api/charts'

/** Chart types between which a saved chart can be switched. Its family never changes. */
export type ChartFamily = 'composition_flat' | 'composition_layered' | 'trend'

export interface ChartKind {
  chart_type: ChartType
  style?: ChartAdvancedConfig['style']
  label: string
}

const chartFamilies: Record<ChartFamily, ChartKind[]> = {
  composition_flat: [
    { chart_type: 'pie', label: '饼图' },
    { chart_type: 'bar', label: '条形图' },
  ],
  composition_layered: [
    { chart_type: 'sunburst', style: 'hollow', label: '旭日图（空心）' },
    { chart_type: 'sunburst', style: 'solid', label: '旭日图（实心）' },
    { chart_type: 'sankey', label: '桑基图' },
    { chart_type: 'allocation_tree', label: '构成明细' },
  ],
  trend: [
    { chart_type: 'line', label: '折线图' },
    { chart_type: 'area', label: '面积图' },
  ],
}

export const familyNames: Record<ChartFamily, string> = {
  composition_flat: '构成（扁平）',
  composition_layered: '构成（层级）',
  trend: '趋势',
}

type ChartContent = Pick<ChartDefinition, 'chart_type' | 'advanced_config'>

export const isKind = (
  { chart_type, style }: Pick<ChartKind, 'chart_type' | 'style'>,
  { chart_type: type, advanced_config }: ChartContent,
) => chart_type === type && style === (advanced_config?.style ?? undefined)

/** Undefined for unknown types, e.g. a sunburst chart without a style. */
export function getChartFamily(chart: ChartContent): ChartFamily | undefined {
  const families = Object.keys(chartFamilies) as ChartFamily[]
  return families.find((family) => chartFamilies[family].some((kind) => isKind(kind, chart)))
}

export const getFamilyChartTypes = (family: ChartFamily | undefined): ChartKind[] =>
  family ? chartFamilies[family] : []

export const chartLabel = (chart: ChartContent): string =>
  getFamilyChartTypes(getChartFamily(chart)).find((kind) => isKind(kind, chart))?.label ?? chart.chart_type

/** The types for new charts. */
export const offeredKinds: {
  scenario: ChartScenario
  title: string
  help: 'chart_step2_composition_intro' | 'chart_step2_trend_intro'
  kinds: ChartKind[]
}[] = [
  {
    scenario: 'composition',
    title: '看构成 / 分布',
    help: 'chart_step2_composition_intro',
    kinds: [
      { chart_type: 'pie', label: '饼图' },
      { chart_type: 'bar', label: '条形图' },
      { chart_type: 'sunburst', style: 'hollow', label: '旭日图' },
      { chart_type: 'sankey', label: '桑基图' },
      { chart_type: 'allocation_tree', label: '构成明细' },
    ],
  },
  {
    scenario: 'trend',
    title: '看变化趋势',
    help: 'chart_step2_trend_intro',
    kinds: [
      { chart_type: 'line', label: '折线图' },
      { chart_type: 'area', label: '面积图' },
    ],
  },
]

const maxLevels: Partial<Record<string, number>> = { sunburst: 3, sankey: 3, allocation_tree: 6 }

/** The maximum number of levels; 0 for charts without levels. */
export const levelsOf = (type: string): number => maxLevels[type] ?? 0

/** Levels start at 1. */
export const isLevelOptional = (type: string, level: number): boolean =>
  level > (type === 'allocation_tree' ? 1 : 2)

/** The height of a chart on its own page, in layout units. */
export function previewHeight(type: string): string {
  const heights: Partial<Record<string, number>> = {
    sunburst: 800,
    sankey: 800,
    allocation_tree: 900,
    line: 500,
    area: 500,
  }
  return `${heights[type] ?? 600}rpx`
}
