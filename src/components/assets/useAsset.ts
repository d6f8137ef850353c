import { getAsset, type Asset } from '@/api/assets'
import { useQuery } from '@/composables/useQuery'
import { isRecalculating } from '@/services/assets/recalculation'
import { devicePersister } from '@/utils/devicePersister'

/**
 * The holding to open: the whole record, which is shown until the response arrives, or its id, with a title if the
 * page knows one.
 */
export type OpenedAsset = Asset | { id: string; title?: string }

const last = devicePersister<{ id: string }, Asset>('asset')

/** Queries the opened holding; no request without one. */
export function useAsset(opened: () => OpenedAsset | undefined) {
  const getParams = () => {
    const id = opened()?.id
    return id ? { id } : undefined
  }
  return useQuery(getAsset, getParams, {
    pollWhile: isRecalculating,
    persister: {
      ...last,
      read(params, path) {
        const asset = opened()
        if (!asset || !('name' in asset) || asset.id !== params.id) return last.read(params, path)
        // Drop the holding's share of its portfolio: the response doesn't contain it, so it would disappear.
        return { ...asset, ratioStr: undefined }
      },
    },
  })
}
