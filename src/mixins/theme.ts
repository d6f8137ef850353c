import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'
import { useThemeStore } from '@/stores/theme'

/** Applied to every page: sets the colours of the native bars each time it shows. */
export function themeMixin(lifecycle: PageLifecycle): void {
  whenShown(lifecycle, () => {
    try {
      useThemeStore().applyNativeTheme()
    } catch (error) {
      console.warn('[theme] 刷新原生样式失败:', error)
    }
  })
}
