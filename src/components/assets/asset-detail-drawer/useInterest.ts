import { ref, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import type { InterestDetail, PrincipalChanges } from '@/records/assets'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { request } from '@/utils/request'
import { showSaveError } from '@/utils/toast'

type Answer<T> = T & { data?: T }

/** What a deposit earned, and how its principal changed; asked anew each time the drawer opens. */
export function useInterest() {
  const principal = shallowRef<PrincipalChanges>()
  const detail = shallowRef<InterestDetail>()
  const detailShown = ref(false)
  const loading = ref(false)
  const principals = useLatest()
  const details = useLatest()
  let assetId = ''

  const read = async <T>(what: string) => {
    const answer = await request<Answer<T>>({ url: `/assets/${encodeURIComponent(assetId)}/${what}` })
    return answer?.data ?? answer
  }

  async function begin(item: AssetDrawerItem): Promise<void> {
    assetId = item.id
    principal.value = undefined
    detail.value = undefined
    detailShown.value = false
    loading.value = false
    principals.forget()
    details.forget()
    if (!item.is_custom || !item.interest_enabled || !assetId) return
    try {
      const changes = await principals.ask(() => read<PrincipalChanges>('principal-changes'))
      if (changes !== stale) principal.value = changes
    } catch (error) {
      console.warn('[Drawer] 加载本金变动失败', error)
    }
  }

  async function showDetail(): Promise<void> {
    detailShown.value = true
    if (detail.value || loading.value) return
    loading.value = true
    try {
      const answer = await details.ask(() => read<InterestDetail>('interest-detail'))
      // Another holding is shown by now; its own question sets the flag.
      if (answer === stale) return
      detail.value = answer
    } catch (error) {
      showSaveError(error, '加载利息明细失败')
      detailShown.value = false
    }
    loading.value = false
  }

  return { principal, detail, detailShown, loading, begin, showDetail }
}

export type Interest = ReturnType<typeof useInterest>
