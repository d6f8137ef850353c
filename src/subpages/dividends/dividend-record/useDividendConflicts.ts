import { daysBetween } from '@/api/days'
import {
  createDividendRecord,
  type DividendRecord,
  type DividendRecordCreated,
  type DividendRecordPayload,
} from '@/api/dividends'
import { declined, type MutationContext } from '@/composables/useMutation'
import type { QueryResult } from '@/composables/useQuery'
import { showDialog } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import { recordNearby, recordOfDay } from '@/services/dividends/dividendForm'
import { analytics } from '@/utils/analytics'
import { call, isIdempotencyKeyReused } from '@/utils/call'

export type CreatedDividend = DividendRecordCreated & { isForced?: boolean }

type Check = 'exact' | 'similar' | 'submit_exact' | 'submit_suspected' | 'submit_409'

async function askAndTrack(
  check_type: Check,
  existing_date: string,
  [no, yes]: [string, string],
  question: Parameters<typeof showDialog>[0],
): Promise<boolean> {
  analytics.track('dividend_record_duplicate_detected', { check_type, existing_date })
  const { confirm } = await showDialog(question)
  analytics.track('dividend_record_duplicate_decision', { check_type, decision: confirm ? yes : no })
  return confirm
}

const wantsToEdit = (date: string, check: Check, cancelText: string) =>
  askAndTrack(check, date, [check === 'exact' ? 'change_date' : 'cancel', 'edit'], {
    title: '已有该日分红记录',
    content: `该资产 ${date} 已存在分红记录，无需重复补录，可直接编辑该条记录。`,
    cancelText,
    confirmText: '去编辑',
  })

/** Prevents duplicate dividends of a holding, and offers to edit the existing one instead. */
export function useDividendConflicts(
  records: QueryResult<{ asset_id: string }, DividendRecord[]>,
  edit: (record: DividendRecord) => void,
) {
  const existing = () => records.data.value ?? []

  function editRecordOf(date: string) {
    // A pending record may have the same date.
    const record = recordOfDay(existing(), date) ?? existing().find(({ ex_date }) => ex_date === date)
    if (record) edit(record)
  }

  /** Resolves to whether the date already has a dividend. If so, the user was told. */
  async function isRecorded(date: string, check: 'exact' | 'submit_exact'): Promise<boolean> {
    if (!recordOfDay(existing(), date)) return false
    if (await wantsToEdit(date, check, check === 'exact' ? '更换日期' : '取消')) editRecordOf(date)
    return true
  }

  async function checkDate(date: string): Promise<void> {
    if (!date || (await isRecorded(date, 'exact'))) return
    const near = recordNearby(existing(), date)
    if (!near) return
    await askAndTrack('similar', near.ex_date, ['change_date', 'confirm'], {
      title: '检测到相近分红记录',
      content: `该资产 ${near.ex_date} 已有一笔分红记录，与所选日期（${date}）仅相隔 ${Math.abs(daysBetween(near.ex_date, date))} 天，请确认是否确需补录。`,
      cancelText: '重新选日期',
      confirmText: '确认补录',
    })
  }

  /**
   * If the backend finds a similar dividend on a nearby date, asks the user whether to add this one nevertheless. The
   * backend rejects a second dividend on the same date.
   */
  async function create(body: DividendRecordPayload, context: MutationContext): Promise<CreatedDividend> {
    try {
      const response = await call(createDividendRecord, { body }, context)
      if (response.sync_transaction_status !== 'duplicate_suspected') return response
      const { existing_date, existing_cash_div_tax } = response.duplicate_detail ?? {}
      const date = existing_date || '附近日期'
      const confirmed = await askAndTrack('submit_suspected', date, ['cancel', 'force_create'], {
        title: '发现相似分红记录',
        content: `${date} 已有一笔每份分红 ${existing_cash_div_tax ?? ''} 的记录，是否确认仍要补录？`,
        cancelText: '取消',
        confirmText: '仍要保存',
      })
      if (!confirmed) throw declined
      const forced = { ...body, force_sync_transaction: true as const }
      return {
        ...(await call(createDividendRecord, { body: forced }, { ...context, key: `${context.key}-forced` })),
        isForced: true,
      }
    } catch (failure) {
      if (statusOf(failure) !== 409 || isIdempotencyKeyReused(failure)) throw failure
      if (await wantsToEdit(body.ex_date, 'submit_409', '取消')) {
        // The existing dividend was added on another device: refetch the list first.
        void records.reload().then(() => editRecordOf(body.ex_date))
      }
      throw declined
    }
  }

  return { isRecorded, checkDate, create }
}
