import { computed, type ComputedRef } from 'vue'
import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useUserStore } from '@/stores/user'
import { resolveUserId } from '@/utils/storage'

/** The value of `data-pnl` for root elements: "green-up", or undefined if red means a rise. */
export function usePnlColorScheme(): ComputedRef<'green-up' | undefined> {
  const store = usePnlColorStore()
  return computed(() => (store.isGreenUp ? 'green-up' : undefined))
}

/** Applied to every page: the first page that shows loads the user's colours for gains and losses. */
export function pnlColorMixin(lifecycle: PageLifecycle): void {
  whenShown(lifecycle, () => {
    usePnlColorStore()
      .ensureSynced(resolveUserId(useUserStore().userInfo))
      .catch((error) => console.warn('[pnlColor] 应用涨跌色方案失败:', error))
  })
}
