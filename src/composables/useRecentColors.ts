import { shallowRef } from 'vue'
import { withRecentColor } from '@/utils/colors'
import { storage } from '@/utils/storage'

/** The colours that were typed on this device, the newest first. */
export function useRecentColors(
  key: 'recent_portfolio_colors' | 'recent_tag_colors' | 'recent_category_colors',
) {
  const stored = storage.get(key)
  const recent = shallowRef<string[]>(Array.isArray(stored) ? stored : [])
  return {
    recent,
    remember(color: string) {
      recent.value = withRecentColor(recent.value, color)
      storage.keep(key, recent.value)
    },
  }
}
