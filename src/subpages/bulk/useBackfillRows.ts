import { computed, effectScope, ref, shallowRef, watch, type Ref } from 'vue'
import type { Asset } from '@/api/assets'
import type { RecurringHistory } from '@/api/simpleTransactions'
import { showDialog } from '@/platform/dialogs'
import {
  batchRows,
  changeDirection,
  changeEntryMode,
  copyRow,
  emptyRow,
  isUntouched,
  type BackfillBatch,
  type BackfillRow,
  type DirectionChoice,
} from '@/services/bulk/backfill'
import { executionLabel, ruleNames, type RecurringForm } from '@/services/bulk/recurringRule'
import { getBuyEntryMode, setBuyEntryMode } from '@/services/trades/buyEntryMode'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { getTodayString } from '@/utils/format'
import { randomId } from '@/utils/randomId'
import { storage } from '@/utils/storage'
import { showInfo } from '@/utils/toast'

const pieceOfBatch = 30

/** The unsaved past transactions of a holding, typed in rows or generated as batches. */
export function useBackfillRows(assetId: string) {
  const mode = shallowRef(getBuyEntryMode())
  let nextKey = 1
  const newRow = () => emptyRow(nextKey++, getTodayString(), mode.value)
  const rows = ref<BackfillRow[]>([newRow()])
  const batches = ref<BackfillBatch[]>([])
  useKeptRows(`backfill_draft_${assetId}`, rows, batches)
  nextKey = Math.max(0, ...rows.value.map(({ key }) => key)) + 1
  // Restored purchases stay as they were typed, even if the mode was changed on another page meanwhile.
  const purchase = rows.value.find(({ batchId, direction }) => !batchId && direction === 'buy')
  if (purchase) mode.value = purchase.trade.leading === 'amount' ? 'amount' : 'shares'
  /** Why a row couldn't be saved, by row key. */
  const errors = ref(new Map<number, string>())

  const rowsOf = (id: string) => rows.value.filter(({ batchId }) => batchId === id)
  const typedRows = computed(() => rows.value.filter(({ batchId }) => !batchId))
  const shownRows = computed(() => [
    ...batches.value.flatMap(({ id, shown }) => rowsOf(id).slice(0, shown)),
    ...typedRows.value,
  ])
  /** The row's number from 1, counting collapsed rows, too. */
  const numberOf = (row: BackfillRow) => rows.value.findIndex(({ key }) => key === row.key) + 1

  function change(changed: BackfillRow) {
    errors.value.delete(changed.key)
    rows.value = rows.value.map((row) => (row.key === changed.key ? changed : row))
  }

  /** Keeps the rows for which `shouldKeep` is true. If none is left, adds an empty one. */
  function filterRows(shouldKeep: (row: BackfillRow) => boolean) {
    rows.value = rows.value.filter(shouldKeep)
    batches.value = batches.value.filter(({ id }) => rowsOf(id).length)
    if (!rows.value.length) rows.value = [newRow()]
  }

  function add(copied = false) {
    const last = typedRows.value.at(-1) ?? rows.value.at(-1)
    rows.value.push(copied && last ? copyRow(last, nextKey++, mode.value) : newRow())
    return rows.value.at(-1)!.key
  }

  /** Switches between typing the amount and the quantity of purchases. */
  function toggleMode(asset: Partial<Asset>) {
    mode.value = mode.value === 'amount' ? 'shares' : 'amount'
    setBuyEntryMode(mode.value)
    rows.value = rows.value.map((row) =>
      row.direction === 'buy' && !row.batchId ? changeEntryMode(row, mode.value, asset) : row,
    )
  }

  function addBatch(history: RecurringHistory, rule: RecurringForm) {
    const id = `gen-${Date.now()}-${randomId().slice(0, 6)}`
    const laidOut = batchRows(history, { direction: rule.direction, batchId: id, firstKey: nextKey })
    nextKey += laidOut.length
    rows.value = [...laidOut, ...rows.value]
    const { first_date: firstDate, last_date: lastDate } = history.summary
    batches.value.unshift({
      id,
      firstDate,
      lastDate,
      shown: 0,
      skipped: history.skipped.length,
      title: `${ruleNames[rule.frequency]} · ${executionLabel(rule)}`,
      pricesSince: history.coverage.clamped ? history.coverage.net_value_first_date : '',
    })
  }

  function expand({ id }: BackfillBatch, more: boolean) {
    const batch = batches.value.find((one) => one.id === id)
    if (batch) batch.shown = more ? batch.shown + pieceOfBatch : 0
  }

  async function withdraw({ id, title }: BackfillBatch) {
    const count = rowsOf(id).length
    const { confirm } = await showDialog({
      title: '撤销批次',
      content: `确定撤销「${title}」吗？将移除本次生成的 ${count} 笔记录。`,
      confirmText: '撤销',
      cancelText: '取消',
    })
    if (!confirm) return
    analytics.track('simple_tx_recurring_abandon', { asset_id: assetId, count })
    filterRows(({ batchId }) => batchId !== id)
  }

  return {
    mode,
    toggleMode,
    rows,
    typedRows,
    shownRows,
    batches,
    rowsOf,
    errors,
    numberOf,
    change,
    turnTo: (row: BackfillRow, choice: DirectionChoice) => change(changeDirection(row, choice, mode.value)),
    remove: (row: BackfillRow) => filterRows(({ key }) => key !== row.key),
    add,
    addBatch,
    expand,
    withdraw,
    removeSaved: (saved: Set<number>) => filterRows((row) => !saved.has(row.key) && !isUntouched(row)),
  }
}

/**
 * Stores the rows on the device until they are saved: users look things up in other apps, and the phone may close
 * this app meanwhile.
 */
function useKeptRows(
  key: `backfill_draft_${string}`,
  rows: Ref<BackfillRow[]>,
  batches: Ref<BackfillBatch[]>,
) {
  const { userInfo } = useUserStore()
  const stored = storage.get(key, userInfo)
  if (Array.isArray(stored?.rows) && stored.rows.length) {
    rows.value = stored.rows as BackfillRow[]
    batches.value = stored.batches as BackfillBatch[]
    showInfo('已恢复上次没有保存的记录')
  }
  const note = () => {
    if (rows.value.every(isUntouched)) storage.remove(key, userInfo)
    else storage.keep(key, { rows: rows.value, batches: batches.value }, userInfo)
  }
  // Detached, so that rows whose save finishes after the page was left are still removed from the draft.
  effectScope(true).run(() => watch([rows, batches], note, { deep: true }))
}
