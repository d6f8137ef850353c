import { computed, type ComputedRef } from 'vue'
import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useUserStore } from '@/stores/user'
import { resolveUserId } from '@/utils/storage'

/** What a root element binds to `data-pnl`: "green-up", or nothing when red is up. */
export function usePnlColorScheme(): ComputedRef<'green-up' | undefined> {
  const store = usePnlColorStore()
  return computed(() => (store.isGreenUp ? 'green-up' : undefined))
}

/** A behaviour of every page: the first one to show asks the server how its user wants rises and falls. */
export function pnlColorMixin(life: PageLifecycle): void {
  whenShown(life, () => {
    usePnlColorStore()
      .ensureSynced(resolveUserId(useUserStore().userInfo))
      .catch((error) => console.warn('[pnlColor] 应用涨跌色方案失败:', error))
  })
}
