import { alignAsset, type Asset } from '@/api/assets'
import { deleteTransaction } from '@/api/trades'
import type { Mutation } from '@/composables/useMutation'
import type { Checked } from '@/services/assets/alignment'
import { call } from '@/utils/call'
import { showInfo } from '@/utils/toast'

/** Sends one correction; what can't be sent says why. */
export function alignmentMutation(
  { id }: Asset,
  checked: Checked,
): Mutation<{ id: string }, unknown> | undefined {
  if ('problem' in checked) return void showInfo(checked.problem)
  const { body } = checked
  return {
    name: '这次校准',
    draft: [id, body],
    refused: '校准失败',
    send: (context) => call(alignAsset, { id, body }, context),
    undo: (made, context) => call(deleteTransaction, { id: made.id }, context),
    // Of two on one day only the later one would count.
    isUnique: true,
  }
}
