import { computed, nextTick, onMounted, type ComputedRef, type Ref } from 'vue'
import { whenShown, type PageLife } from '@/platform/pageLife'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useUserStore } from '@/stores/user'

/** What a root element binds to `data-pnl`: "green-up", or nothing when red is up. */
export function usePnlColorScheme(): ComputedRef<'green-up' | undefined> {
  const store = usePnlColorStore()
  return computed(() => (store.isGreenUp ? 'green-up' : undefined))
}

/** A behaviour of every page: it takes on the user's colours of rises and falls. */
export function pnlColorMixin(life: PageLife, root: Ref<HTMLElement | null | undefined>): void {
  const apply = () => {
    try {
      const store = usePnlColorStore()
      const user = useUserStore().userInfo
      store.syncStyle()
      store.applyToRoot(root.value ?? undefined)
      void store.ensureSynced(user?.id ?? user?.user_id ?? '')
    } catch (error) {
      console.warn('[pnlColor] 应用涨跌色方案失败:', error)
    }
  }
  whenShown(life, () => {
    apply()
    void nextTick(apply)
  })
  onMounted(apply)
}
