import { getAsset, type Asset } from '@/api/assets'
import { useQuery } from '@/composables/useQuery'
import { isRecalculating } from '@/services/assets/recalculation'
import { devicePersister } from '@/utils/devicePersister'

/**
 * A holding to be shown: the whole record, which stands until the backend has answered, or its id with what the page
 * calls it.
 */
export type OpenedAsset = Asset | { id: string; title?: string }

const last = devicePersister<{ id: string }, Asset>('asset')

/** One holding as the backend has it now; nothing is asked while nothing is opened. */
export function useAsset(opened: () => OpenedAsset | undefined) {
  const question = () => {
    const id = opened()?.id
    return id ? { id } : undefined
  }
  return useQuery(getAsset, question, {
    pollWhile: isRecalculating,
    persister: {
      ...last,
      read(asked, path) {
        const known = opened()
        if (!known || !('name' in known) || known.id !== asked.id) return last.read(asked, path)
        // The share that a list has worked out isn't in the answer, and would come and go.
        return { ...known, ratioStr: undefined }
      },
    },
  })
}
