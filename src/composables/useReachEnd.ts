import { onBeforeUnmount, onMounted, type Ref } from 'vue'
import type { ReachEvent } from '@/platform/pageLifecycle'

interface Options {
  enabled: () => boolean
  onReach: (event: ReachEvent) => void
}

/** Distance from the end, in pixels, that counts as reached. */
const margin = 50

export const isEndInView = ({ clientHeight, scrollHeight, scrollTop }: HTMLElement) =>
  clientHeight > 0 && scrollHeight - scrollTop - clientHeight <= margin

/**
 * Calls `onReach` when the end of a scroll container is in view, also if the content is shorter than the container,
 * and again after content was added. Returns the check to run on each scroll event.
 */
export function useReachEnd(
  scroller: Readonly<Ref<HTMLElement | null | undefined>>,
  { enabled, onReach }: Options,
) {
  let reportedHeight = 0

  function checkEnd() {
    const element = scroller.value
    if (!element || !enabled() || element.clientHeight === 0) return
    if (!isEndInView(element)) reportedHeight = 0
    else if (reportedHeight !== element.scrollHeight) {
      const wasInView = reportedHeight > 0
      reportedHeight = element.scrollHeight
      onReach({ wasInView })
    }
  }

  let growth: ResizeObserver | undefined
  onMounted(() => {
    growth = new ResizeObserver(checkEnd)
    const content = scroller.value?.firstElementChild
    if (content) growth.observe(content)
  })
  onBeforeUnmount(() => growth?.disconnect())

  return checkEnd
}
