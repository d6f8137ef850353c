import type { IndexCandidate } from '@/api/indexes'
import { shortIndexCode } from '@/services/allocation/contribution'
import { matching } from './indexList'

/** Which assets can be assigned to an index, and the questions before doing so. */

export interface AboutIndex {
  code: string
  name: string
}

const isElsewhere = ({ bound_index_code, status }: IndexCandidate, index: AboutIndex) =>
  Boolean(bound_index_code) && bound_index_code !== index.code && status !== 'included'
const boundName = ({ bound_index_name, bound_index_code }: IndexCandidate) =>
  bound_index_name || shortIndexCode(bound_index_code)

/** Groups the assets that match the search by their status. */
export function candidateGroups(candidates: IndexCandidate[], query: string) {
  const isFound = matching(query)
  const visible = candidates.filter(({ asset_name, code }) => isFound(asset_name, code))
  const group = (groupStatus: IndexCandidate['status']) =>
    visible.filter(({ status }) => status === groupStatus)
  return {
    isEmpty: !visible.length,
    included: group('included'),
    suggested: group('suggested_not_included'),
    other: group('other'),
  }
}

/** The initial selection: the current assets, or for a new index those known to track it. */
export const chosenAtFirst = (candidates: IndexCandidate[], isEdit: boolean): string[] =>
  candidates
    .filter(({ status, has_buy }) =>
      isEdit ? status === 'included' : status === 'suggested_not_included' && has_buy,
    )
    .map(({ asset_id }) => asset_id)

export const suggestedUnassigned = (suggested: IndexCandidate[], index: AboutIndex) =>
  suggested.filter((candidate) => !isElsewhere(candidate, index)).map(({ asset_id }) => asset_id)

export function candidateTag(candidate: IndexCandidate): string {
  if (candidate.bound_index_code && candidate.status !== 'included') return `已在${boundName(candidate)}`
  if (!candidate.has_buy) return '无买入记录'
  return candidate.possibly_incomplete ? '交易可能不完整' : ''
}

/** The question before selecting an asset that isn't known to track the index, or is assigned to another one. */
export function selectionQuestion(
  candidate: IndexCandidate,
  index: AboutIndex,
  shownName: string,
): { title: string; content: string } | undefined {
  const elsewhere = isElsewhere(candidate, index)
  const lines = [
    ...(candidate.status === 'other'
      ? [
          `系统没有识别出「${shownName}」跟踪「${index.name}」。`,
          '除非是我们的映射漏了，否则这多半是选错了 —— 请确认它确实跟踪这条指数。',
        ]
      : []),
    ...(elsewhere ? [`它当前纳入「${boundName(candidate)}」，继续加入会把它移动到本方案。`] : []),
  ]
  if (!lines.length) return undefined
  return { title: elsewhere ? '该资产已在其他指数' : '确认关联这个资产？', content: lines.join('\n') }
}
