import type { IndexAnalysis, IndexOverview } from '@/records/indexes'
import type { TimeRange } from '@/records/charts'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

/** What the device remembers of the indexes: shown at once, and always asked for anew. */

const read = <Copy>(key: string) => readSwrCache<Copy>(key, useUserStore().userInfo)?.data
const write = (key: string, copy: unknown) => writeSwrCache(key, useUserStore().userInfo, copy)

const overviewKey = 'index_analysis_overview_cache'

export const overviewCopy = {
  read() {
    const data = read<IndexOverview>(overviewKey)
    return Array.isArray(data?.indexes) ? { data, timestamp: 0 } : undefined
  },
  keep(_question: object, { indexes, empty_reason, supported_index_count }: IndexOverview) {
    write(overviewKey, {
      indexes: Array.isArray(indexes) ? indexes : [],
      empty_reason: empty_reason ?? null,
      supported_index_count: supported_index_count ?? 0,
    })
  },
}

const analysisKeys = { code: 'index_analysis_detail_cache', plan: 'index_cost_detail_cache' }
const mostAnalyses = 4

type Analyses = [id: string, analysis: IndexAnalysis][]

const readAnalyses = (kind: keyof typeof analysisKeys): Analyses => {
  const kept: unknown = read(analysisKeys[kind])
  return Array.isArray(kept) ? (kept as Analyses) : []
}

/**
 * The last analyses in the order in which each was first kept, the oldest of which gives way. They are pairs, as an
 * object would put a code of digits before all others.
 */
export const analysisCopy = (kind: keyof typeof analysisKeys) => ({
  read(id: string) {
    const data = readAnalyses(kind).find(([known]) => known === id)?.[1]
    return data && { data, timestamp: 0 }
  },
  keep(id: string, analysis: IndexAnalysis) {
    const kept = new Map(readAnalyses(kind)).set(id, analysis)
    write(analysisKeys[kind], [...kept].slice(-mostAnalyses))
  },
  drop(id: string) {
    const kept = readAnalyses(kind)
    const left = kept.filter(([known]) => known !== id)
    if (left.length < kept.length) write(analysisKeys[kind], left)
  },
})

/** Only a year is remembered, and only while it is what the user looks at. */
export const yearCopy = (chosen: () => TimeRange) => {
  const copy = analysisCopy('code')
  return {
    read: ({ code, range }: { code: string; range: TimeRange }) =>
      range === '1y' ? copy.read(code) : undefined,
    keep({ code, range }: { code: string; range: TimeRange }, analysis: IndexAnalysis) {
      if (range === '1y' && chosen() === range) copy.keep(code, analysis)
    },
  }
}
