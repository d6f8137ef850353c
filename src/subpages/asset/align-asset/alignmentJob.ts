import type { WriteJob } from '@/composables/useWrite'
import { alignAsset, type Asset } from '@/records/assets'
import type { Checked } from '@/services/assets/alignment'
import { call } from '@/utils/call'
import { showInfo } from '@/utils/toast'

/** Sends one correction; what can't be sent says why. */
export function alignmentJob({ id }: Asset, checked: Checked): WriteJob<unknown, unknown> | undefined {
  if ('problem' in checked) return void showInfo(checked.problem)
  const { body } = checked
  return {
    name: '这次校准',
    draft: [id, body],
    refused: '校准失败',
    send: (once) => call(alignAsset, { id, body }, once),
  }
}
