import { onBeforeUnmount, onMounted, type Ref } from 'vue'

interface Options {
  enabled: () => boolean
  onReach: () => void
}

/** How near the end counts as reached, in pixels. */
const margin = 50

/**
 * Tells when the end of a scroller's content is in sight, also when the content is shorter than the scroller;
 * again once there is more content. Gives the check to run on each scroll.
 */
export function useReachEnd(
  scroller: Readonly<Ref<HTMLElement | null | undefined>>,
  { enabled, onReach }: Options,
) {
  let reportedHeight = 0

  function checkEnd() {
    const element = scroller.value
    if (!element || !enabled() || element.clientHeight === 0) return
    const left = element.scrollHeight - element.scrollTop - element.clientHeight
    if (left > margin) reportedHeight = 0
    else if (reportedHeight !== element.scrollHeight) {
      reportedHeight = element.scrollHeight
      onReach()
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
