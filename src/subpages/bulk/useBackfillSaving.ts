import type { Asset } from '@/api/assets'
import { checkTradingDay, getPriceOn } from '@/api/market'
import { createSimpleTransactions, type BackfillItem, type BatchConflict } from '@/api/simpleTransactions'
import { undoBatch } from '@/components/bulk/undoBatch'
import { useMutation } from '@/composables/useMutation'
import { showDialog } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import { isUntouched, itemOf, moveRow, rowNames, type BackfillRow } from '@/services/bulk/backfill'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { analytics } from '@/utils/analytics'
import { bulkTimeout, call } from '@/utils/call'
import { getTodayString } from '@/utils/format'
import { explain, showInfo, showSuccess } from '@/utils/toast'
import type { useBackfillRows } from './useBackfillRows'

/** Saves the complete rows, after checking that their dates are trading days. */
export function useBackfillSaving(
  assetId: string,
  asset: () => Partial<Asset>,
  { rows, typedRows, errors, numberOf, change, removeSaved }: ReturnType<typeof useBackfillRows>,
) {
  const { mutate, isSaving } = useMutation({ form: true })
  const keptDays = new Set<string>()

  /** If the date isn't a trading day, suggests moving the row to the next or previous one. Asks once per date. */
  async function checkDay(row: BackfillRow): Promise<void> {
    if (asset().is_custom || !row.date || keptDays.has(row.date)) return
    const market = toMarketCode(asset().market)
    const response = await call(
      checkTradingDay,
      { date: row.date, market },
      { errorDisplay: 'silent' },
    ).catch(() => undefined)
    if (!response || response.is_trading_day) return
    const { next_trading_day: next, prev_trading_day: before } = response
    // If the next trading day is in the future, suggest the previous one.
    const isInFuture = next > getTodayString()
    const date = isInFuture ? before : next
    const name = isInFuture ? '上一交易日' : '下一交易日'
    const target = date || name
    const { confirm } = await showDialog({
      title: '非交易日提醒',
      content: isInFuture
        ? `${row.date} 为该市场非交易日，最近交易日为 ${target}。\n\n可将这笔补录提前到 ${target}，或仍要在当前日期补录。`
        : `${row.date} 为该市场非交易日，未来最近交易日为 ${target}。\n\n可将这笔补录顺延到 ${target}，或仍要在当前日期补录。`,
      confirmText: `去${name}`,
      cancelText: '仍要记录',
    })
    if (!confirm || !date) return void keptDays.add(row.date)
    // Wait for the price of the new date, as the row may be saved right after this.
    const quote = await call(getPriceOn, { id: assetId, date }, { errorDisplay: 'silent' }).catch(
      () => undefined,
    )
    const price = quote?.has_price ? quote.original_price : null
    const asked = rows.value.find((other) => other.key === row.key && other.date === row.date)
    if (asked) change({ ...moveRow(asked, date), ...(price && { found: { date, price: String(price) } }) })
  }

  function chooseDate(row: BackfillRow, date: string) {
    const moved = moveRow(row, date)
    change(moved)
    void checkDay(moved)
  }

  /** Collects the complete rows for the request; sets `errors` for the others. */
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

  /** Checks all dates, then returns the request; undefined if no row is complete. */
  async function checkRows() {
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
    let settled: Awaited<ReturnType<typeof checkRows>>
    let clashes: BatchConflict[] = []
    const stored = await mutate({
      name: '这些记录',
      check: async () => Boolean((settled = await checkRows())),
      get draft() {
        return settled?.body
      },
      send: async (context) => {
        try {
          const { body } = settled!
          return await call(createSimpleTransactions, { body }, { ...context, timeout: bulkTimeout })
        } catch (failure) {
          clashes = conflictsIn(failure)
          if (clashes.length) return { created: 0, items: [], skipped: [] }
          throw failure
        }
      },
      undo: undoBatch,
      onSuccess(response) {
        const { sent, body } = settled!
        if (response?.created === 0) return
        analytics.track('simple_tx_batch_submit', {
          asset_id: assetId,
          mode: body.mode,
          count: sent.length,
          full_count: response?.items?.filter(({ full }) => full).length ?? 0,
          source: sent.some(({ row }) => row.batchId) ? 'recurring' : 'manual',
          batch_count: sent.filter(({ row }) => row.batchId).length,
          direction_mix: [...new Set(body.items.map(({ direction }) => direction))].join(','),
        })
        removeSaved(new Set(sent.map(({ row }) => row.key)))
      },
      errorText: '提交失败，请重试',
    })
    if (!settled) return
    const { sent, wrong } = settled
    if (clashes.length)
      return showClashes(clashes.map(({ index, ...clash }) => ({ ...clash, ...sent[index]! })))
    if (!stored) return
    const count = stored.response?.created ?? sent.length
    if (!count) return showInfo('提交失败，请重试')
    const incompleteNote = wrong.length ? `\n\n${rowNames(wrong)}还不完整，留在了页面上。` : ''
    if (count === 1 && !incompleteNote) showSuccess('添加成功')
    else void explain('提交结果', `已添加 ${count} 笔。${incompleteNote}`)
  }

  function showClashes(clashes: { row: BackfillRow; direction: string; tx_date: string }[]) {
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

  return { chooseDate, save, isSaving }
}

function conflictsIn(failure: unknown): BatchConflict[] {
  const { data } = failure as { data?: { detail?: unknown } }
  const { conflicts } = (data?.detail ?? {}) as { conflicts?: BatchConflict[] }
  return statusOf(failure) === 409 && Array.isArray(conflicts) ? conflicts : []
}
