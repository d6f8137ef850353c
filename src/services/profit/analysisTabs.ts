import type { AnalysisView } from '@/services/home/analysisTab'

export interface AnalysisTab {
  value: AnalysisView
  label: string
  name: string
}

/** The views of the analysis tab in the order in which they stand until the user arranges them. */
const analysisTabs: AnalysisTab[] = [
  { value: 'profit', label: '收益', name: '收益分析' },
  { value: 'industry', label: '配置', name: '配置分析' },
  { value: 'dividend', label: '分红', name: '分红分析' },
  { value: 'custom', label: '自定义', name: '自定义分析' },
]

export const readAnalysisView = (key: unknown): AnalysisView | undefined =>
  analysisTabs.find(({ value }) => value === key)?.value

/** An order as it was kept; none where there is nothing to go by. */
export const readTabOrder = (order: unknown): string[] | undefined =>
  Array.isArray(order) && order.length ? order.map(String) : undefined

/** First those that the user arranged; of a key that stands there twice the last place counts. */
export function arrangeTabs(order: readonly string[] = []): AnalysisTab[] {
  const place = (tab: AnalysisTab) => {
    const own = order.lastIndexOf(tab.value)
    return own < 0 ? 1000 + analysisTabs.indexOf(tab) : own
  }
  return [...analysisTabs].sort((one, other) => place(one) - place(other))
}
