import type { AnalysisView } from '@/services/home/analysisTab'

export interface AnalysisTab {
  value: AnalysisView
  label: string
  name: string
}

/** The views of the analysis tab, in their default order. */
const analysisTabs: AnalysisTab[] = [
  { value: 'profit', label: '收益', name: '收益分析' },
  { value: 'industry', label: '配置', name: '配置分析' },
  { value: 'dividend', label: '分红', name: '分红分析' },
  { value: 'custom', label: '自定义', name: '自定义分析' },
]

export const readAnalysisView = (key: unknown): AnalysisView | undefined =>
  analysisTabs.find(({ value }) => value === key)?.value

/** Reads a stored order; undefined if there is none. */
export const readTabOrder = (order: unknown): string[] | undefined =>
  Array.isArray(order) && order.length ? order.map(String) : undefined

/** The views in the user's order, followed by the others. If a key occurs twice, the last position counts. */
export function arrangeTabs(order: readonly string[] = []): AnalysisTab[] {
  const positionOf = (tab: AnalysisTab) => {
    const position = order.lastIndexOf(tab.value)
    return position < 0 ? 1000 + analysisTabs.indexOf(tab) : position
  }
  return [...analysisTabs].sort((one, other) => positionOf(one) - positionOf(other))
}
