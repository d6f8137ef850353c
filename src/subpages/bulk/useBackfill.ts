import { computed, onBeforeUnmount, ref, shallowRef, watch, type Ref } from 'vue'
import { takeBackBatch } from '@/components/bulk/takeBackBatch'
import { useAnswer } from '@/composables/useAnswer'
import { useWrite } from '@/composables/useWrite'
import { showDialog } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import type { Asset } from '@/records/assets'
import { checkTradingDay, getPriceOn } from '@/records/market'
import {
  checkSimpleDuplicates,
  createSimpleTransactions,
  type BackfillItem,
  type BatchConflict,
  type RecurringHistory,
} from '@/records/simpleTransactions'
import {
  batchRows,
  changeDirection,
  copyRow,
  duplicateQuestion,
  emptyRow,
  isUntouched,
  itemOf,
  moveRow,
  rowNames,
  type BackfillBatch,
  type BackfillRow,
  type DirectionChoice,
} from '@/services/bulk/backfill'
import { executionLabel, ruleNames, type RecurringForm } from '@/services/bulk/recurringRule'
import { getBuyEntryMode, setBuyEntryMode } from '@/services/trades/buyEntryMode'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call, forManyRows } from '@/utils/call'
import { getTodayString } from '@/utils/format'
import { randomId } from '@/utils/randomId'
import { storage } from '@/utils/storage'
import { explain, showInfo, showSuccess } from '@/utils/toast'

const quietFor = 1000
const pieceOfBatch = 30

/** The list of past transactions, typed or laid out by a rule, until they are saved. */
export function useBackfill(assetId: string, asset: () => Partial<Asset>) {
  const mode = shallowRef(getBuyEntryMode())
  let nextKey = 1
  const newRow = () => emptyRow(nextKey++, getTodayString(), mode.value)
  const rows = ref<BackfillRow[]>([newRow()])
  const batches = ref<BackfillBatch[]>([])
  useKeptRows(`backfill_draft_${assetId}`, rows, batches)
  nextKey = Math.max(0, ...rows.value.map(({ key }) => key)) + 1
  /** Why a row couldn't be saved, by its key. */
  const errors = ref(new Map<number, string>())

  const rowsOf = (id: string) => rows.value.filter(({ batchId }) => batchId === id)
  const typedRows = computed(() => rows.value.filter(({ batchId }) => !batchId))
  const shownRows = computed(() => [
    ...batches.value.flatMap(({ id, shown }) => rowsOf(id).slice(0, shown)),
    ...typedRows.value,
  ])
  /** Counted with those that are folded away. */
  const numberOf = (row: BackfillRow) => rows.value.findIndex(({ key }) => key === row.key) + 1

  function change(changed: BackfillRow) {
    errors.value.delete(changed.key)
    rows.value = rows.value.map((row) => (row.key === changed.key ? changed : row))
  }

  function remove({ key, batchId }: BackfillRow) {
    rows.value = rows.value.filter((row) => row.key !== key)
    if (batchId && !rowsOf(batchId).length) dropBatch(batchId)
    if (!rows.value.length) rows.value = [newRow()]
  }
  const dropBatch = (id: string) => (batches.value = batches.value.filter((batch) => batch.id !== id))

  function add(copied = false) {
    const last = typedRows.value.at(-1) ?? rows.value.at(-1)
    rows.value.push(copied && last ? copyRow(last, nextKey++) : newRow())
    return rows.value.at(-1)!.key
  }

  /** Buys are typed by what was paid or by their units; the figures on screen stay what they are. */
  function toggleMode(turn: (row: BackfillRow) => BackfillRow) {
    mode.value = mode.value === 'amount' ? 'shares' : 'amount'
    setBuyEntryMode(mode.value)
    rows.value = rows.value.map((row) => (row.direction === 'buy' && !row.batchId ? turn(row) : row))
  }

  function takeBatch(history: RecurringHistory, rule: RecurringForm) {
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

  function unfold({ id }: BackfillBatch, more: boolean) {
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
    rows.value = rows.value.filter(({ batchId }) => batchId !== id)
    dropBatch(id)
    if (!rows.value.length) rows.value = [newRow()]
  }

  // What the books hold already, asked once the typing rests.

  const asked = shallowRef<BackfillRow[]>([])
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(
    shownRows,
    (shown) => {
      clearTimeout(timer)
      timer = setTimeout(() => (asked.value = [...shown]), quietFor)
    },
    { deep: true },
  )
  onBeforeUnmount(() => clearTimeout(timer))
  const duplicates = useAnswer(checkSimpleDuplicates, () => {
    const items = asked.value.map((row) => duplicateQuestion(row, asset()))
    return assetId && items.some(({ tx_date }) => tx_date)
      ? { body: { asset_id: assetId, items } }
      : undefined
  })
  const duplicateOf = ({ key }: BackfillRow) => {
    const place = asked.value.findIndex((row) => row.key === key)
    return place < 0 ? undefined : duplicates.data.value?.items.find(({ index }) => index === place)
  }

  // Saving

  const { write, isWriting } = useWrite({ form: true })
  const keptDays = new Set<string>()

  /** A day without trading moves on, unless the user says otherwise; asked once for each day. */
  async function checkDay(row: BackfillRow): Promise<void> {
    if (row.batchId || asset().is_custom || !row.date || keptDays.has(row.date)) return
    const market = toMarketCode(asset().market)
    const answer = await call(checkTradingDay, { date: row.date, market }, { errorDisplay: 'silent' }).catch(
      () => undefined,
    )
    if (!answer || answer.is_trading_day) return
    const { next_trading_day: next, prev_trading_day: before } = answer
    // Nothing can be recorded on a day that is still to come.
    const isToCome = next > getTodayString()
    const { confirm } = await showDialog({
      title: '非交易日提醒',
      content: isToCome
        ? `${row.date} 为该市场非交易日，最近交易日为 ${before}。\n\n可将这笔补录提前到 ${before}，或仍要在当前日期补录。`
        : `${row.date} 为该市场非交易日，未来最近交易日为 ${next}。\n\n可将这笔补录顺延到 ${next}，或仍要在当前日期补录。`,
      confirmText: isToCome ? '去上一交易日' : '去下一交易日',
      cancelText: '仍要记录',
    })
    if (!confirm) return void keptDays.add(row.date)
    const date = isToCome ? before : next
    // Its price belongs to it, also when the row is saved at once.
    const answered = await call(getPriceOn, { id: assetId, date }, { errorDisplay: 'silent' }).catch(
      () => undefined,
    )
    const price = answered?.has_price ? answered.original_price : null
    const asked = rows.value.find((known) => known.key === row.key && known.date === row.date)
    if (asked) change({ ...moveRow(asked, date), ...(price && { found: { date, price: String(price) } }) })
  }

  function chooseDate(row: BackfillRow, date: string) {
    const moved = moveRow(row, date)
    change(moved)
    void checkDay(moved)
  }

  /** What the complete rows come to; the others stay, and are named. */
  function collect() {
    const sent: { row: BackfillRow; item: BackfillItem }[] = []
    errors.value = new Map()
    for (const row of rows.value) {
      if (isUntouched(row)) continue
      const item = itemOf(row, asset(), getTodayString())
      if (typeof item === 'string') errors.value.set(row.key, item)
      else sent.push({ row, item })
    }
    return sent
  }

  /** What is sent, once every day of it is settled; nothing when no row is complete. */
  async function settleRows() {
    for (const row of [...typedRows.value]) if (!isUntouched(row)) await checkDay(row)
    const sent = collect()
    const wrong = rows.value.filter(({ key }) => errors.value.has(key)).map(numberOf)
    if (!sent.length) {
      const [first] = wrong
      const reason = first && errors.value.get(rows.value[first - 1]!.key)
      showInfo(reason ? `第 ${first} 行${reason}` : '请至少填写一条完整的补录行')
      return undefined
    }
    const hasAmounts = sent.some(({ row }) => row.isAmountOnly)
    const body = {
      asset_id: assetId,
      ...(asset().portfolio_id && { portfolio_id: asset().portfolio_id }),
      mode: hasAmounts ? ('auto' as const) : ('full' as const),
      items: sent.map(({ item }) => item),
    }
    return { sent, wrong, body }
  }

  async function save() {
    let settled: Awaited<ReturnType<typeof settleRows>>
    let clashes: BatchConflict[] = []
    const stored = await write({
      name: '这些记录',
      check: async () => Boolean((settled = await settleRows())),
      get draft() {
        return settled?.body
      },
      send: async (once) => {
        try {
          const { body } = settled!
          return await call(createSimpleTransactions, { body }, { ...once, timeout: forManyRows })
        } catch (failure) {
          clashes = conflictsIn(failure)
          if (clashes.length) return { created: 0, items: [], skipped: [] }
          throw failure
        }
      },
      takeBack: takeBackBatch,
      refused: '提交失败，请重试',
    })
    if (!settled) return
    const { sent, wrong, body } = settled
    if (clashes.length)
      return tellClashes(clashes.map(({ index, ...clash }) => ({ ...clash, ...sent[index]! })))
    if (!stored) return
    const count = stored.answer?.created ?? sent.length
    if (!count) return showInfo('提交失败，请重试')
    const inBatches = sent.filter(({ row }) => row.batchId).length
    analytics.track('simple_tx_batch_submit', {
      asset_id: assetId,
      mode: body.mode,
      count: sent.length,
      full_count: stored.answer?.items.filter(({ full }) => full).length ?? 0,
      source: inBatches ? 'recurring' : 'manual',
      batch_count: inBatches,
      direction_mix: [...new Set(body.items.map(({ direction }) => direction))].join(','),
    })
    const saved = new Set(sent.map(({ row }) => row.key))
    rows.value = rows.value.filter((row) => !saved.has(row.key) && !isUntouched(row))
    batches.value = batches.value.filter(({ id }) => rowsOf(id).length)
    if (!rows.value.length) rows.value = [newRow()]
    const left = wrong.length ? `\n\n${rowNames(wrong)}还不完整，留在了页面上。` : ''
    if (count === 1 && !left) showSuccess('添加成功')
    else void explain('提交结果', `已添加 ${count} 笔。${left}`)
  }

  function tellClashes(clashes: { row: BackfillRow; direction: string; tx_date: string }[]) {
    const labels: Record<string, string> = { buy: '买入', sell: '卖出', dividend: '现金分红' }
    const lines = clashes
      .slice(0, 8)
      .map(
        ({ row, direction, tx_date }) =>
          `第 ${numberOf(row)} 行 · ${labels[direction] ?? direction} · ${tx_date}`,
      )
    const more = clashes.length > 8 ? `…等 ${clashes.length} 行` : ''
    void explain(
      '存在交易冲突',
      `以下行与该资产同一天的同方向交易重复，会导致重复计算，请删除这些行后重新提交：\n${lines.join('\n')}${more}`,
    )
  }

  return {
    mode,
    toggleMode,
    rows,
    typedRows,
    batches,
    rowsOf,
    errors,
    numberOf,
    duplicateOf,
    change,
    chooseDate,
    turnTo: (row: BackfillRow, choice: DirectionChoice) => change(changeDirection(row, choice, mode.value)),
    remove,
    add,
    takeBatch,
    unfold,
    withdraw,
    save,
    isWriting,
  }
}

/**
 * Between two rows their user looks something up in another app, and the phone may drop this page meanwhile: what was
 * typed stands there again until it is saved.
 */
function useKeptRows(
  key: `backfill_draft_${string}`,
  rows: Ref<BackfillRow[]>,
  batches: Ref<BackfillBatch[]>,
) {
  const { userInfo } = useUserStore()
  const kept = storage.get(key, userInfo)
  if (Array.isArray(kept?.rows) && kept.rows.length) {
    rows.value = kept.rows as BackfillRow[]
    batches.value = kept.batches as BackfillBatch[]
    showInfo('已恢复上次没有保存的记录')
  }
  watch(
    [rows, batches],
    () => {
      if (rows.value.every(isUntouched)) storage.remove(key, userInfo)
      else storage.keep(key, { rows: rows.value, batches: batches.value }, userInfo)
    },
    { deep: true },
  )
}

function conflictsIn(failure: unknown): BatchConflict[] {
  const { data } = failure as { data?: { detail?: unknown } }
  const { conflicts } = (data?.detail ?? {}) as { conflicts?: BatchConflict[] }
  return statusOf(failure) === 409 && Array.isArray(conflicts) ? conflicts : []
}
