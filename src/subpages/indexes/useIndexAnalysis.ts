import type { TimeRange } from '@/api/charts'
import { getIndexAnalysis, getIndexPlan, type IndexAnalysis } from '@/api/indexes'
import { useQuery } from '@/composables/useQuery'
import { call, type CallOptions } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'

type Question = { range: TimeRange } & ({ code: string } | { id: string })

async function ask(asked: Question, options: CallOptions): Promise<IndexAnalysis> {
  if ('id' in asked) return call(getIndexPlan, asked, options)
  const found = await call(getIndexAnalysis, asked, options).catch((failure: { statusCode?: number }) => {
    throw failure.statusCode === 400 ? { ...failure, statusCode: 404 } : failure
  })
  if (!found.index_code || found.index_code === asked.code) return found
  console.warn('[index-detail] 接口返回的指数与请求不一致，已丢弃', asked.code, found.index_code)
  throw Object.assign(new Error('another index'), { statusCode: 404 })
}

/** The user's cost of an index over a time range. Old links identify the index by the id of a plan. */
export const useIndexAnalysis = (question: () => Question | undefined) =>
  useQuery(ask, question, {
    name: 'index analysis',
    about: getIndexAnalysis,
    persister: devicePersister<Question, IndexAnalysis>('index analysis', { most: 4 }),
  })
