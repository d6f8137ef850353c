import { computed, effectScope, nextTick, shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import { createSimpleTransactions, type SimpleBatchResult, type SkippedItem } from '@/api/simpleTransactions'
import { useDesensitize } from '@/composables/useDesensitize'
import { useFieldLock } from '@/composables/useFieldLock'
import { useMutation } from '@/composables/useMutation'
import {
  canSelectAll,
  importItem,
  importMoney,
  importProblem,
  omitAmount,
  type ImportRow,
} from '@/services/bulk/importRows'
import { bulkTimeout, call, isOutcomeUnknown } from '@/utils/call'
import { formatMoney, getTodayString } from '@/utils/format'
import { serverReason, showInfo } from '@/utils/toast'
import { undoBatch } from './undoBatch'

export interface SavedGroup {
  assetId: string
  name: string
  created: number
  skipped: SkippedItem[]
  failure: string
}

const errorText = '提交失败，请重试'

type Mutate = ReturnType<typeof useMutation>['mutate']

/** Imported transactions that the user selects, corrects and saves, in one request per holding. */
export function useImportRows(assetOf: (row?: ImportRow) => Partial<Asset>) {
  const rows = shallowRef<ImportRow[]>([])
  /** Why a selected row can't be saved, by row key. */
  const problems = shallowRef(new Map<number, string>())
  /** The key of the expanded row. */
  const openRow = shallowRef<number>()
  const selected = computed(() => rows.value.filter(({ isSelected }) => isSelected))
  const selectable = computed(() => rows.value.filter((row) => canSelectAll(row, assetOf(row))))
  const allSelected = computed(
    () => selectable.value.length > 0 && selectable.value.every(({ isSelected }) => isSelected),
  )
  const { maskFormatted } = useDesensitize()
  /** One sum per currency, e.g. "¥1,200.00 + HK$300.00". */
  function sumOf(list: ImportRow[]): string {
    const sums = new Map<string, number>()
    for (const row of list) {
      const { value, currency } = importMoney(row, assetOf(row))
      sums.set(currency, (sums.get(currency) ?? 0) + value)
    }
    const texts = [...sums].map(([currency, sum]) => maskFormatted(formatMoney(sum, currency)))
    return texts.join(' + ') || maskFormatted(formatMoney(0, 'CNY'))
  }

  /** A selected row stays selected while it is incomplete: the user may be replacing one of its figures. */
  function change(row: ImportRow) {
    rows.value = rows.value.map((other) => (other.key === row.key ? row : other))
    problems.value = new Map([...problems.value].filter(([key]) => key !== row.key))
  }

  function toggleAll() {
    const isSelected = !allSelected.value
    const touched = new Set(selectable.value.map(({ key }) => key))
    rows.value = rows.value.map((row) => (touched.has(row.key) ? { ...row, isSelected } : row))
  }

  // One `useMutation` per holding: each remembers an attempt without a response, to retry it safely.
  const scope = effectScope()
  const writes = new Map<string, Mutate>()
  function mutateFor(assetId: string): Mutate {
    const write = writes.get(assetId) ?? scope.run(() => useMutation().mutate)!
    writes.set(assetId, write)
    return write
  }
  const lockFields = useFieldLock()
  const isSaving = shallowRef(false)

  async function save(options: {
    /** The holding of all rows; without it, each row names its own. */
    assetId?: string
    mode: 'full' | 'auto'
    remarkOf?: (row: ImportRow) => string
    /** Other texts for the toast, by the text from `importProblem`, which the row still shows. */
    words?: Record<string, string>
    /** Shows why the rows of a holding weren't saved. */
    showError: (text: string) => void
  }): Promise<SavedGroup[]> {
    const ticked = selected.value
    if (isSaving.value || !ticked.length) return []
    const today = getTodayString()
    const found = ticked.flatMap((row): [number, string][] => {
      const problem = importProblem(row, today, assetOf(row))
      return problem ? [[row.key, problem]] : []
    })
    // Remove earlier messages first, as only new ones scroll into view.
    problems.value = new Map()
    const [wrong] = found
    if (wrong) {
      await nextTick()
      problems.value = new Map(found)
      openRow.value = wrong[0]
      showInfo(options.words?.[wrong[1]] ?? wrong[1])
      return []
    }
    const groups: SavedGroup[] = []
    isSaving.value = true
    const unlock = lockFields()
    try {
      const ids = [...new Set(ticked.map((row) => options.assetId ?? row.assetId))]
      // Create all mutations before the first request: that isn't possible after the page was left, but all selected
      // rows must still be sent.
      const jobs = ids.map((id) => ({ id, write: mutateFor(id) }))
      for (const { id, write } of jobs) {
        const ofAsset = ticked.filter((row) => (options.assetId ?? row.assetId) === id)
        groups.push(await saveGroup(id, ofAsset, { ...options, write }))
      }
    } finally {
      isSaving.value = false
      unlock()
    }
    // After the page was left, `mutate` returns no results, and saved rows would count as failed.
    return scope.active ? groups : []
  }

  /** Saves the rows of one holding and removes them from the list. If that fails, they stay with all corrections. */
  async function saveGroup(
    assetId: string,
    rowsOfAsset: ImportRow[],
    { mode, remarkOf, write, showError }: Parameters<typeof save>[0] & { write: Mutate },
  ): Promise<SavedGroup> {
    const [first] = rowsOfAsset
    const portfolio_id = first!.portfolioId || assetOf(first).portfolio_id
    const items = rowsOfAsset.map((row) => {
      const item = importItem(remarkOf ? { ...row, remark: remarkOf(row) } : row, assetOf(row))
      return mode === 'auto' ? omitAmount(item) : item
    })
    const body = {
      asset_id: assetId,
      ...(portfolio_id && { portfolio_id }),
      mode,
      conflict_policy: 'skip_conflicts' as const,
      items,
    }
    let reason = ''
    const stored = await write({
      name: '这些记录',
      draft: body,
      send: async (context) => {
        try {
          return await call(createSimpleTransactions, { body }, { ...context, timeout: bulkTimeout })
        } catch (failure) {
          reason = isOutcomeUnknown(failure) ? '还没有等到结果' : serverReason(failure)
          throw failure
        }
      },
      undo: undoBatch,
      errorText,
      showError,
    })
    const { items: added, created: count, skipped = [] }: Partial<SimpleBatchResult> = stored?.response ?? {}
    // Without a count in the response, all rows have been saved that weren't skipped.
    const created = stored ? (count ?? added?.length ?? rowsOfAsset.length - skipped.length) : 0
    const isSaved = created > 0 || skipped.length > 0
    if (isSaved) {
      const saved = new Set(rowsOfAsset.map(({ key }) => key))
      rows.value = rows.value.filter(({ key }) => !saved.has(key))
    }
    // `write` shows all other errors.
    if (stored && !isSaved) showError(errorText)
    const failure = isSaved ? '' : reason || '提交失败'
    return { assetId, name: first!.assetName, created, skipped, failure }
  }

  return {
    rows,
    problems,
    openRow,
    selected,
    allSelected,
    sumOf,
    change,
    toggleAll,
    save,
    isSaving,
  }
}
