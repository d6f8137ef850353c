import { useWrite } from '@/composables/useWrite'
import { alignAsset, type Asset } from '@/records/assets'
import type { Checked } from '@/services/assets/alignment'
import { useChartCacheStore } from '@/stores/chartCache'
import { call } from '@/utils/call'
import { showInfo, showSuccess } from '@/utils/toast'

/** Sends one correction at a time; what can't be sent says why. */
export function useAlignment(asset: () => Asset | undefined) {
  const { write, isWriting } = useWrite()

  async function align(checked: Checked, done: string): Promise<boolean> {
    const id = asset()?.id
    if (!id) return false
    if ('problem' in checked) {
      showInfo(checked.problem)
      return false
    }
    const { body } = checked
    const stored = await write({
      name: '这次校准',
      draft: [id, body],
      refused: '校准失败',
      send: (once) => call(alignAsset, { id, body }, once),
      onStored: () => useChartCacheStore().clearAllCache(),
    })
    if (stored) showSuccess(done)
    return Boolean(stored)
  }

  return { align, isWriting }
}
