import { computed, shallowRef, watch } from 'vue'
import { withRecentColor } from '@/utils/colors'
import { storage } from '@/utils/storage'

/** The colours that the user entered on this device, newest first. */
export function useRecentColors(
  key: 'recent_portfolio_colors' | 'recent_tag_colors' | 'recent_category_colors',
  palette: readonly string[] = [],
  inUse: () => string | undefined = () => undefined,
) {
  const stored = storage.get(key)
  const recent = shallowRef<string[]>(Array.isArray(stored) ? stored : [])

  /**
   * A colour in use that neither the palette nor the recent colours contain. It is shown first, also after another
   * one was chosen.
   */
  const mixed = shallowRef<string>()
  const isOffered = (color: string) => palette.includes(color) || recent.value.includes(color)
  watch(inUse, (color) => color && !isOffered(color) && (mixed.value = color), { immediate: true })

  return {
    recent,
    offered: computed(() => (mixed.value && !isOffered(mixed.value) ? [mixed.value, ...palette] : palette)),
    remember(color: string) {
      recent.value = withRecentColor(recent.value, color)
      storage.keep(key, recent.value)
    },
  }
}
