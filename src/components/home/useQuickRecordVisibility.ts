import { shallowRef } from 'vue'
import { getUserSetting } from '@/utils/settings'

/** Whether a page shows the quick-record button: the user decides for each page. */
export function useQuickRecordVisibility(key: string, fallback = true) {
  const visible = shallowRef(fallback)

  async function load(): Promise<void> {
    try {
      const value = (await getUserSetting(key, { errorDisplay: 'silent' }))?.value ?? fallback
      visible.value = value !== false && value !== 'false'
    } catch (error) {
      console.warn('[QuickRecord] 读取入口设置失败:', key, error)
      visible.value = fallback
    }
  }

  return { visible, load }
}
