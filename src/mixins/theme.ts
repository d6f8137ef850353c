import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'
import { useThemeStore } from '@/stores/theme'

/** A behaviour of every page: the native colours are painted again whenever it shows. */
export function themeMixin(life: PageLifecycle): void {
  whenShown(life, () => {
    try {
      useThemeStore().applyNativeTheme()
    } catch (error) {
      console.warn('[theme] 刷新原生样式失败:', error)
    }
  })
}
