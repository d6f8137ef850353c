import { onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'

/** In pixels. Pulling the spinner down this far starts a refresh. */
const threshold = 48
const maxDistance = 96

/**
 * Refreshes when the user pulls a scroller down at its top. Returns the distance of the spinner, whether a finger
 * holds it, and whether the refresh is running.
 */
export function usePullToRefresh(scroller: Ref<HTMLElement | undefined>, refresh: () => Promise<unknown>) {
  const distance = shallowRef(0)
  const held = shallowRef(false)
  const refreshing = shallowRef(false)
  let startX = 0
  let startY = 0
  let follows: boolean | undefined

  function start(event: TouchEvent) {
    const touch = event.touches[0]
    follows = undefined
    if (!touch || event.touches.length > 1 || refreshing.value) follows = false
    startX = touch?.clientX ?? 0
    startY = touch?.clientY ?? 0
  }

  function move(event: TouchEvent) {
    const touch = event.touches[0]
    if (follows === false || !touch || !scroller.value) return
    const down = touch.clientY - startY
    if (follows === undefined) {
      const isDownward = down > 6 && down > Math.abs(touch.clientX - startX)
      if (!isDownward && Math.abs(down) <= 6) return
      follows =
        isDownward && scroller.value.scrollTop <= 0 && !isInsideScrolledArea(event.target, scroller.value)
      if (!follows) return
    }
    if (event.cancelable) event.preventDefault()
    held.value = true
    distance.value = Math.min(maxDistance, Math.max(0, down) * 0.5)
  }

  function finishPull() {
    if (!held.value) return
    held.value = false
    if (distance.value >= threshold) {
      refreshing.value = true
      void refresh().finally(() => (refreshing.value = false))
    }
    distance.value = 0
  }

  const listeners = {
    touchstart: start,
    touchmove: move,
    touchend: finishPull,
    touchcancel: finishPull,
  } as const
  const attach = (element: HTMLElement | undefined, action: 'addEventListener' | 'removeEventListener') => {
    for (const [name, listener] of Object.entries(listeners)) {
      element?.[action](name, listener as EventListener, { passive: name !== 'touchmove' })
    }
  }
  watch(
    scroller,
    (element, former) => {
      attach(former, 'removeEventListener')
      attach(element, 'addEventListener')
    },
    { immediate: true, flush: 'post' },
  )
  onBeforeUnmount(() => attach(scroller.value, 'removeEventListener'))

  return { distance, held, refreshing }
}

/** Whether the finger is on a nested scroll area that isn't at its top: that one then scrolls first. */
function isInsideScrolledArea(target: EventTarget | null, outer: HTMLElement): boolean {
  for (
    let element = target as HTMLElement | null;
    element && element !== outer;
    element = element.parentElement
  ) {
    if (element.scrollTop > 0) return true
  }
  return false
}
