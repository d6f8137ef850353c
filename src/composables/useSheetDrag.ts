import { shallowRef, watch, type Ref } from 'vue'

interface Options {
  enabled: () => boolean
  onClose: () => void
}

/**
 * A drag of less than `minDistance` pixels never closes the sheet; one of more than `minPart` of its height always
 * does.
 */
const minDistance = 24
const minPart = 0.3
/** In pixels per millisecond. */
const flickSpeed = 0.5

/** Elements that handle drags themselves. */
const ownDrags = 'input, textarea, select, canvas, [contenteditable], [role="spinbutton"], [role="slider"]'

/**
 * Lets the user drag a sheet down, and closes it if the drag was far or fast enough. Scrollable content scrolls
 * first; the sheet only moves when the content is at its top.
 */
export function useSheetDrag(panel: Readonly<Ref<HTMLElement | null>>, { enabled, onClose }: Options) {
  const distance = shallowRef(0)
  const held = shallowRef(false)
  let startX = 0
  let startY = 0
  let last = { y: 0, time: 0, speed: 0 }

  function startDrag(x: number, y: number, time: number) {
    startX = x
    startY = y
    last = { y, time, speed: 0 }
  }

  function moveWithFinger(y: number, time: number) {
    const elapsed = time - last.time
    if (elapsed > 0) last = { y, time, speed: (y - last.y) / elapsed }
    const down = y - startY
    distance.value = down > 0 ? down : -Math.sqrt(-down)
  }

  function release(time: number) {
    if (!held.value) return
    held.value = false
    const height = panel.value?.offsetHeight ?? 0
    const isFlick = last.speed > flickSpeed && time - last.time < 100
    const closes = distance.value > minDistance && (isFlick || distance.value > height * minPart)
    if (closes) onClose()
    else distance.value = 0
  }

  /** An interrupted drag, e.g. by a call, never closes the sheet. */
  function cancelDrag() {
    held.value = false
    distance.value = 0
  }

  /** Whether the sheet follows the drag; undefined until the finger has moved a little. */
  let follows: boolean | undefined

  function touchStart(event: TouchEvent) {
    const touch = event.touches[0]
    follows = event.touches.length === 1 && enabled() ? undefined : false
    if (touch) startDrag(touch.clientX, touch.clientY, event.timeStamp)
  }

  function touchMove(event: TouchEvent) {
    const touch = event.touches[0]
    if (!touch || follows === false) return
    if (follows === undefined) {
      const down = touch.clientY - startY
      const aside = Math.abs(touch.clientX - startX)
      if (Math.max(Math.abs(down), aside) < 6) return
      follows = !event.defaultPrevented && down > aside && dragsSheet(event.target, panel.value)
      if (!follows) return
      held.value = true
      startY = touch.clientY
    }
    if (event.cancelable) event.preventDefault()
    moveWithFinger(touch.clientY, event.timeStamp)
  }

  const touchEnd = (event: TouchEvent) => release(event.timeStamp)

  watch(
    panel,
    (element) => {
      cancelDrag()
      element?.addEventListener('touchstart', touchStart, { passive: true })
      element?.addEventListener('touchmove', touchMove, { passive: false })
      element?.addEventListener('touchend', touchEnd)
      element?.addEventListener('touchcancel', cancelDrag)
    },
    { flush: 'post' },
  )

  /** Handlers for the header, the only part that a mouse can drag. */
  const mouseDrag = {
    pointerdown(event: PointerEvent) {
      const isButton = (event.target as HTMLElement).closest('button, input, a')
      if (event.pointerType !== 'mouse' || event.button !== 0 || isButton || !enabled()) return
      ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
      startDrag(event.clientX, event.clientY, event.timeStamp)
      held.value = true
    },
    pointermove(event: PointerEvent) {
      if (held.value && event.pointerType === 'mouse') moveWithFinger(event.clientY, event.timeStamp)
    },
    pointerup(event: PointerEvent) {
      if (event.pointerType === 'mouse') release(event.timeStamp)
    },
  }

  return { distance, held, mouseDrag }
}

/** Whether a drag moves the sheet: no touched element is scrolled down or handles drags itself. */
function dragsSheet(target: EventTarget | null, panel: HTMLElement | null): boolean {
  let element = target as HTMLElement | null
  if (element?.closest(ownDrags)) return false
  for (; element && element !== panel; element = element.parentElement) {
    if (element.scrollTop > 0) return false
  }
  return true
}
