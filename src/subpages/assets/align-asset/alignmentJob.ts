import type { WriteJob } from '@/composables/useWrite'
import { alignAsset, type Asset } from '@/records/assets'
import { deleteTransaction } from '@/records/trades'
import type { Checked } from '@/services/assets/alignment'
import { call } from '@/utils/call'
import { showInfo } from '@/utils/toast'

/** Sends one correction; what can't be sent says why. */
export function alignmentJob({ id }: Asset, checked: Checked): WriteJob<{ id: string }, unknown> | undefined {
  if ('problem' in checked) return void showInfo(checked.problem)
  const { body } = checked
  return {
    name: '这次校准',
    draft: [id, body],
    refused: '校准失败',
    send: (once) => call(alignAsset, { id, body }, once),
    takeBack: (made, once) => call(deleteTransaction, { id: made.id }, once),
    // Of two on one day only the later one would count.
    isOnlyOne: true,
  }
}
