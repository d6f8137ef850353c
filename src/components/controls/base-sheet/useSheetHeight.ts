import { shallowRef, watch, type Ref } from 'vue'
import { showFieldInUse } from '@/platform/window'

/**
 * Animates the sheet's height when its content or the keyboard changes it. If `isSteady`, returns the greatest height
 * so far, in pixels, as the sheet's minimum height.
 */
export function useSheetHeight(panel: Readonly<Ref<HTMLElement | null>>, isSteady: () => boolean) {
  const reached = shallowRef(0)
  watch(panel, (element, _, onCleanup) => {
    reached.value = 0
    if (!element || typeof ResizeObserver === 'undefined') return
    let height = 0
    let change: Animation | undefined
    const observer = new ResizeObserver(() => {
      if (change?.playState === 'running') return
      const next = element.offsetHeight
      if (height && Math.abs(next - height) > 1) change = animateHeight(element, height, next)
      height = next
      if (isSteady()) reached.value = Math.max(reached.value, next)
    })
    observer.observe(element)
    onCleanup(() => observer.disconnect())
  })
  return reached
}

function animateHeight(panel: HTMLElement, from: number, to: number): Animation | undefined {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return undefined
  const free = { minHeight: 0, maxHeight: 'none' }
  // Takes as long as the sheet's movement with the keyboard.
  const change = panel.animate(
    [
      { ...free, height: `${from}px` },
      { ...free, height: `${to}px` },
    ],
    { duration: 200, easing: 'ease' },
  )
  // Scroll the focused field into view only now: during the animation the sheet can't scroll far enough.
  change.addEventListener('finish', showFieldInUse)
  return change
}
