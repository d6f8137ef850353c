import { onBeforeUnmount, reactive, type Ref } from 'vue'

interface Options {
  /** The scrolling element that contains the rows. */
  list: Readonly<Ref<HTMLElement | null>>
  count: () => number
  onMove: (from: number, to: number) => void
}

/** The list scrolls by 8 pixels per frame while the finger is within 60 pixels of its edge. */
const edge = 60
const scrollStep = 8

/** Handles dragging a row by its handle. All rows must be as high as the first. */
export function useDragSort({ list, count, onMove }: Options) {
  const idle = { active: false, from: -1, target: -1, offset: 0, scrolled: 0 }
  const drag = reactive({ ...idle, rowHeight: 44 })
  /** The finger that drags. Others, e.g. a thumb that rests on another handle, are ignored. */
  let finger: number | undefined
  let startY = 0
  let area = { top: 0, height: 0 }
  let direction: -1 | 0 | 1 = 0
  let frame: number | undefined

  const clamp = (value: number, last: number) => Math.max(0, Math.min(last, value))

  function start(event: PointerEvent, index: number) {
    // A first finger during a drag means that the end of that drag was missed: start again.
    if ((drag.active && !event.isPrimary) || event.button > 0) return
    try {
      ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    } catch {
      // `setPointerCapture` throws if the pointer is already gone; its end event still arrives.
    }
    const element = list.value
    const row = element?.querySelector('[data-row]')
    drag.rowHeight = row?.getBoundingClientRect().height || drag.rowHeight
    const box = element?.getBoundingClientRect()
    area = { top: box?.top ?? 0, height: box?.height ?? 0 }
    finger = event.pointerId
    startY = event.clientY
    Object.assign(drag, idle, { active: true, from: index, target: index })
  }

  function findTarget() {
    const steps = Math.round((drag.offset + drag.scrolled) / drag.rowHeight)
    drag.target = clamp(drag.from + steps, count() - 1)
  }

  function move(event: PointerEvent) {
    if (!drag.active || event.pointerId !== finger) return
    drag.offset = event.clientY - startY
    findTarget()
    if (area.height <= 0) return
    const isAtTop = event.clientY < area.top + edge
    const isAtBottom = event.clientY > area.top + area.height - edge
    direction = isAtTop ? -1 : isAtBottom ? 1 : 0
    if (direction !== 0) frame ??= requestAnimationFrame(scroll)
    else stopScrolling()
  }

  function scroll() {
    frame = undefined
    const element = list.value
    if (!drag.active || direction === 0 || !element) return
    const before = element.scrollTop
    const maxScrollTop = Math.max(0, count() * drag.rowHeight - area.height)
    const after = clamp(before + direction * scrollStep, maxScrollTop)
    if (after === before) {
      direction = 0
      return
    }
    element.scrollTop = after
    drag.scrolled += after - before
    findTarget()
    frame = requestAnimationFrame(scroll)
  }

  function stopScrolling() {
    direction = 0
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
  }

  function finishDrag(event: PointerEvent) {
    if (!drag.active || event.pointerId !== finger) return
    stopScrolling()
    const { from, target } = drag
    Object.assign(drag, idle)
    if (target !== from) onMove(from, target)
  }

  /** How far to shift a row from its place while a row is dragged, in pixels. */
  function shiftOf(index: number): number {
    if (!drag.active) return 0
    if (index === drag.from) return drag.offset + drag.scrolled
    if (index >= drag.target && index < drag.from) return drag.rowHeight
    if (index <= drag.target && index > drag.from) return -drag.rowHeight
    return 0
  }

  onBeforeUnmount(stopScrolling)
  return { drag, start, move, finishDrag, shiftOf }
}
