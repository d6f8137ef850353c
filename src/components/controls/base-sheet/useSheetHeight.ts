import { shallowRef, watch, type Ref } from 'vue'
import { showFieldInUse } from '@/platform/window'

/**
 * A sheet follows its content softly: when an answer brings more than was expected, or the keyboard leaves less room.
 * Gives the most that it has taken since it opened, in pixels, for one that doesn't shrink.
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
      if (height && Math.abs(next - height) > 1) change = stretch(element, height, next)
      height = next
      if (isSteady()) reached.value = Math.max(reached.value, next)
    })
    observer.observe(element)
    onCleanup(() => observer.disconnect())
  })
  return reached
}

function stretch(panel: HTMLElement, from: number, to: number): Animation | undefined {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return undefined
  const free = { minHeight: 0, maxHeight: 'none' }
  // As long as the keyboard takes to lift the sheet.
  const change = panel.animate(
    [
      { ...free, height: `${from}px` },
      { ...free, height: `${to}px` },
    ],
    { duration: 200, easing: 'ease' },
  )
  // Before, the sheet was too high to scroll as far as the keyboard asks for.
  change.addEventListener('finish', showFieldInUse)
  return change
}
