import type { ChartDefinition } from '@/records/charts'
import { request } from '@/utils/request'

interface Wrapped {
  list?: ChartDefinition[]
  data?: ChartDefinition[] | { list?: ChartDefinition[] }
}

/** All charts that the user made or was given. */
export async function getAnalysisCharts(): Promise<ChartDefinition[]> {
  const answer = await request<ChartDefinition[] | Wrapped | null>({
    url: '/analysis/charts',
    params: { filter_type: 'all' },
  })
  if (Array.isArray(answer)) return answer
  const inner = answer?.data ?? answer
  return ((Array.isArray(inner) ? inner : inner?.list) as ChartDefinition[] | undefined) ?? []
}
