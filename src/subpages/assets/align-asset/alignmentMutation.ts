import { alignAsset, type Asset } from '@/api/assets'
import { deleteTransaction } from '@/api/trades'
import type { Mutation } from '@/composables/useMutation'
import type { Checked } from '@/services/assets/alignment'
import { call } from '@/utils/call'
import { showInfo } from '@/utils/toast'

/** The mutation that saves a calibration. If the input is invalid, shows the reason and returns undefined. */
export function alignmentMutation(
  { id }: Asset,
  checked: Checked,
): Mutation<{ id: string }, unknown> | undefined {
  if ('problem' in checked) return void showInfo(checked.problem)
  const { body } = checked
  return {
    name: '这次校准',
    draft: [id, body],
    errorText: '校准失败',
    send: (context) => call(alignAsset, { id, body }, context),
    undo: (made, context) => call(deleteTransaction, { id: made.id }, context),
    // Of two calibrations on the same day, only the later one counts: don't offer to keep both.
    isUnique: true,
  }
}
