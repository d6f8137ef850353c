import { computed } from 'vue'
import { useSettingChoices } from '@/composables/useSettingChoices'

/** Whether a page shows the quick-record button, which is a setting per page. */
export function useQuickRecordVisibility(key: string, fallback = true) {
  const { valueOf } = useSettingChoices()
  const visible = computed(() => {
    const value = valueOf(key) ?? fallback
    return value !== false && value !== 'false'
  })
  return { visible }
}
