import type { Transaction } from '@/api/trades'
import { isBaselineType } from './tradeRow'

/** The opening baseline of a holding can't be deleted. */
export const canBeDeleted = ({ type }: Transaction) => type !== 'initial'

export function countKinds(entries: Transaction[]) {
  const count = (belongs: (entry: Transaction) => unknown) => entries.filter(belongs).length
  return {
    baselines: count(({ type }) => isBaselineType(type)),
    simple: count((entry) => entry.is_simple),
    pending: count((entry) => entry.is_pending),
    linked: count((entry) => entry.linked_role),
  }
}

/** The confirmation before deleting several transactions. */
export function deletionQuestion(entries: Transaction[]): { title: string; content: string } {
  const { baselines, simple, pending, linked } = countKinds(entries)
  const parts = [
    baselines && `${baselines} 个基准点`,
    simple && `${simple} 笔简易补录`,
    pending && `${pending} 笔待补全`,
  ].filter(Boolean)
  const note = parts.length ? `其中含 ${parts.join('、')}。` : ''
  // The linked transactions belong to other holdings, so the user doesn't see them in this list.
  const others = linked ? `${linked} 笔已关联对手交易，删除将同时移除关联交易。` : ''
  return {
    title: `确认删除 ${entries.length} 笔交易？`,
    content: `${note}${others}删除后持仓、成本、累计收益、年化收益将按剩余记录重新计算。此操作无法恢复。`,
  }
}
