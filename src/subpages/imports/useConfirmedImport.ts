import { shallowRef } from 'vue'
import type { ImportConfirmResult } from '@/api/imports'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { redirectTo } from '@/platform/pages'
import {
  classifyImportFailure,
  setImportAttemptStep,
  trackImportAttempt,
  type ImportAttempt,
} from '@/services/imports/attempts'
import {
  countRows,
  saveImportResult,
  type ImportResult,
  type ImportResultRow,
} from '@/services/imports/results'
import { useUserStore } from '@/stores/user'

/** Reviewed and selected holdings. */
interface Confirmed extends Pick<
  ImportResult,
  'record_id' | 'channel' | 'portfolio_id' | 'portfolio_name' | 'file_name'
> {
  draft: object
  selected: number
  /** The number of all rows, including those that weren't selected. */
  total: number
  send(context: MutationContext): Promise<ImportConfirmResult>
  /** The result of each row, as far as the response says. */
  rowsOf(response: Partial<ImportConfirmResult>): ImportResultRow[]
  onSuccess?(): void
  /** Adds further events to the usage statistics. */
  onImported?(counts: { imported: number; skipped: number; failed: number }): void
}

/** Imports the selected holdings, then opens a page with the results. */
export function useConfirmedImport(attempt: ImportAttempt) {
  const user = useUserStore()
  const { mutate, isSaving } = useMutation({ form: true })
  const isDone = shallowRef(false)
  const track = (event: string, more: Record<string, unknown>) =>
    trackImportAttempt(setImportAttemptStep(attempt, 7), event, more)

  async function confirm(confirmed: Confirmed): Promise<void> {
    const { draft, selected, total, send, rowsOf, onSuccess, onImported, ...about } = confirmed
    const stored = await mutate({
      name: '这些持仓',
      draft,
      errorText: '导入失败，请重试',
      async send(context) {
        try {
          return await send(context)
        } catch (failure) {
          const reason = classifyImportFailure(failure)
          track('add_asset_submit_result', { status: 'failed', reason, selected })
          throw failure
        }
      },
      // Also runs after the page was left: only this device knows the result of each row.
      onSuccess(received) {
        const response: Partial<ImportConfirmResult> = received ?? {}
        onSuccess?.()
        isDone.value = true
        // The response may omit counts of 0. Without any counts, all selected rows have been imported.
        const { skipped_count = 0, failed_count = 0 } = response
        const { imported_count = selected - skipped_count - failed_count } = response
        onImported?.({ imported: imported_count, skipped: skipped_count, failed: failed_count })
        track('add_asset_submit_result', {
          status: 'success',
          imported: imported_count,
          skipped: skipped_count,
          failed_rows: failed_count,
          partial: failed_count > 0,
        })
        const rows = rowsOf(response)
        const counts = rows.length
          ? countRows(rows, total)
          : {
              total_count: total,
              imported_count,
              failed_count,
              skipped_count: total - imported_count - failed_count,
            }
        saveImportResult({ ...about, rows, ...counts }, user.userInfo)
      },
    })
    if (!stored) return
    const { record_id } = about
    await redirectTo('/subpages/my/data-import/import-detail', { record_id, fresh: '1' })
  }

  return { confirm, isSaving, isDone }
}
