import { whenShown, type PageLife } from '@/platform/pageLife'
import { useThemeStore } from '@/stores/theme'

/** A behaviour of every page: the native colours are painted again whenever it shows. */
export function themeMixin(life: PageLife): void {
  whenShown(life, () => {
    try {
      useThemeStore().applyNativeTheme()
    } catch (error) {
      console.warn('[theme] 刷新原生样式失败:', error)
    }
  })
}
