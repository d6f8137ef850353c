import { computed, shallowRef, watch } from 'vue'
import { withRecentColor } from '@/utils/colors'
import { storage } from '@/utils/storage'

/** The colours that were typed on this device, the newest first. */
export function useRecentColors(
  key: 'recent_portfolio_colors' | 'recent_tag_colors' | 'recent_category_colors',
  /** What is on offer besides, and the colour in use. */
  palette: readonly string[] = [],
  inUse: () => string | undefined = () => undefined,
) {
  const stored = storage.get(key)
  const recent = shallowRef<string[]>(Array.isArray(stored) ? stored : [])

  /** In use without being on offer anywhere, so that it leads the palette; there it stays when another is chosen. */
  const own = shallowRef<string>()
  const isOffered = (color: string) => palette.includes(color) || recent.value.includes(color)
  watch(inUse, (color) => color && !isOffered(color) && (own.value = color), { immediate: true })

  return {
    recent,
    offered: computed(() => (own.value && !isOffered(own.value) ? [own.value, ...palette] : palette)),
    remember(color: string) {
      recent.value = withRecentColor(recent.value, color)
      storage.keep(key, recent.value)
    },
  }
}
