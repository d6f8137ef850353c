import { computed, shallowRef } from 'vue'
import { deleteTransactions, maxDeletedAtOnce, type Transaction } from '@/api/trades'
import { showDialog, showToast } from '@/platform/dialogs'
import { onBackPress } from '@/platform/pageLifecycle'
import { canBeDeleted, countKinds, deletionQuestion } from '@/services/trades/batchDeletion'
import { analytics } from '@/utils/analytics'
import { call, isOutcomeUnknown } from '@/utils/call'
import { randomId } from '@/utils/randomId'
import { explain } from '@/utils/toast'

/** Selects transactions and deletes them in several requests, whose size the backend limits. */
export function useBatchDeletion(
  rows: () => Transaction[],
  { filter, reload }: { filter: () => string; reload: () => Promise<boolean> },
) {
  const isOn = shallowRef(false)
  const ticked = shallowRef(new Set<string>())
  const progress = shallowRef<{ done: number; total: number }>()

  const candidates = computed(() => rows().filter(canBeDeleted))
  /** The selected transactions, without those that have disappeared from the list. */
  const chosen = computed(() => candidates.value.filter(({ id }) => ticked.value.has(id)))
  const hasAll = computed(
    () => candidates.value.length > 0 && chosen.value.length === candidates.value.length,
  )

  function enter(source: 'filter-bar' | 'longpress', first?: Transaction) {
    if (isOn.value) return
    isOn.value = true
    ticked.value = new Set(first && canBeDeleted(first) ? [first.id] : [])
    analytics.track('transaction_batch_delete_enter', {
      source,
      filter_type: filter(),
      list_count: rows().length,
    })
  }
  function leave() {
    isOn.value = false
    clear()
  }
  const clear = () => void (ticked.value = new Set())
  onBackPress(() => {
    if (!isOn.value) return false
    if (!progress.value) leave()
    return true
  })

  function toggle(entry: Transaction) {
    if (progress.value) return
    if (!canBeDeleted(entry)) return showToast({ title: '初始持仓不能删除' })
    const next = new Set(ticked.value)
    if (!next.delete(entry.id)) next.add(entry.id)
    ticked.value = next
  }
  const toggleAll = () =>
    void (ticked.value = new Set(hasAll.value ? [] : candidates.value.map(({ id }) => id)))

  async function confirm() {
    const entries = chosen.value
    if (!entries.length || progress.value) return
    const kinds = countKinds(entries)
    analytics.track('transaction_batch_delete_confirm', {
      selected_count: entries.length,
      calib_count: kinds.baselines,
      simple_count: kinds.simple,
      pending_count: kinds.pending,
      is_select_all: hasAll.value,
    })
    const choice = await showDialog({ ...deletionQuestion(entries), confirmText: '删除', danger: true })
    if (choice.confirm && !progress.value) await remove(entries.map(({ id }) => id))
  }

  /** Stops at the first failed request. The remaining transactions stay selected. */
  async function remove(ids: string[]) {
    const total = ids.length
    let deleted = 0
    let skipped = 0
    let done = 0
    let isUncertain = false
    while (done < total) {
      progress.value = { done, total }
      const piece = ids.slice(done, done + maxDeletedAtOnce)
      const response = await call(
        deleteTransactions,
        { body: { ids: piece } },
        { errorDisplay: 'silent', key: randomId() },
      ).catch((failure: unknown) => {
        console.error('批量删除失败', failure)
        isUncertain = isOutcomeUnknown(failure)
      })
      if (!response) break
      deleted += (response.deleted ?? 0) + (response.simple_deleted ?? 0) + (response.pending_deleted ?? 0)
      skipped += response.skipped?.length ?? 0
      done += piece.length
    }
    // After a lost response, refetch the list to find out what was deleted.
    const requested = new Set(ids)
    const isKnown = done < total && (await reload())
    const remaining = isKnown ? rows().filter(({ id }) => requested.has(id)).length - skipped : total - done
    if (isKnown) deleted = total - skipped - remaining
    progress.value = undefined
    if (deleted) {
      showToast({ title: `已删除 ${deleted} 笔${skipped && !remaining ? `，${skipped} 笔未删` : ''}` })
    }
    if (isUncertain && !isKnown) {
      const content = `网络不稳，${remaining} 笔可能已经删除。请稍后刷新列表，核对后再继续。`
      return void explain('还没有等到结果', content)
    }
    if (remaining > 0) {
      const content = `已删除 ${deleted} 笔，剩余 ${remaining} 笔未删除，可再次点击删除继续。`
      return void explain('部分未删除', content)
    }
    leave()
    const chunks = Math.ceil(total / maxDeletedAtOnce)
    analytics.track('transaction_batch_delete_result', { deleted, skipped, chunks })
  }

  return { isOn, ticked, chosen, hasAll, progress, enter, leave, clear, toggle, toggleAll, confirm }
}
