import type { TimeRange } from '@/api/charts'
import { getIndexAnalysis, getIndexPlan, type IndexAnalysis } from '@/api/indexes'
import { useQuery } from '@/composables/useQuery'
import { call, type CallOptions } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'

type Params = { range: TimeRange } & ({ code: string } | { id: string })

async function fetchAnalysis(params: Params, options: CallOptions): Promise<IndexAnalysis> {
  if ('id' in params) return call(getIndexPlan, params, options)
  const analysis = await call(getIndexAnalysis, params, options).catch((failure: { statusCode?: number }) => {
    throw failure.statusCode === 400 ? { ...failure, statusCode: 404 } : failure
  })
  if (!analysis.index_code || analysis.index_code === params.code) return analysis
  console.warn('[index-detail] 接口返回的指数与请求不一致，已丢弃', params.code, analysis.index_code)
  throw Object.assign(new Error('another index'), { statusCode: 404 })
}

/** The user's cost of an index over a time range. Old links identify the index by the id of a plan. */
export const useIndexAnalysis = (getParams: () => Params | undefined) =>
  useQuery(fetchAnalysis, getParams, {
    name: 'index analysis',
    about: getIndexAnalysis,
    persister: devicePersister<Params, IndexAnalysis>('index analysis', { maxCopies: 4 }),
  })
