import { onScopeDispose, readonly, shallowRef, watch } from 'vue'
import { onReady, usePage } from '@/platform/pageLifecycle'
import { windowInfo } from '@/platform/window'

/**
 * The height of the screen in pixels; 0 until measured. Measured again only if the width changes, so that an open
 * keyboard doesn't affect it. The page must contain an invisible element (`selector`) as high as the screen.
 */
export function useViewportHeight(selector = '.vh-ruler') {
  const viewportHeight = shallowRef(0)
  const page = usePage()
  let measuredWidth = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function measure() {
    try {
      const height = page.scroller.value?.querySelector(selector)?.getBoundingClientRect().height ?? 0
      if (height <= 0) return
      viewportHeight.value = Math.round(height)
      measuredWidth = windowInfo.width
    } catch (error) {
      console.warn('[viewport-height] 测量满屏高度失败:', error)
    }
  }

  const measureIn = (delay: number) => {
    clearTimeout(timer)
    timer = setTimeout(measure, delay)
  }
  onReady(() => measureIn(50))
  watch(
    () => windowInfo.width,
    (width) => width !== measuredWidth && measureIn(120),
  )
  onScopeDispose(() => clearTimeout(timer))

  return { viewportHeight: readonly(viewportHeight), measure }
}
