import { onBeforeUnmount, reactive, type Ref } from 'vue'

interface Options {
  /** The element that contains the rows. */
  list: Readonly<Ref<HTMLElement | null>>
  count: () => number
  onMove: (from: number, to: number) => void
}

/** The rows scroll by 8 pixels per frame while the finger is within 60 pixels of an edge. */
const edge = 60
const scrollStep = 8

/** The element that scrolls the rows: the list, or e.g. the page if the list is as high as its rows. */
function scrollerOf(list: HTMLElement): HTMLElement {
  for (let element: HTMLElement | null = list; element; element = element.parentElement) {
    const overflows = element.scrollHeight > element.clientHeight + 1
    if (overflows && /auto|scroll/.test(getComputedStyle(element).overflowY)) return element
  }
  return list
}

/** The height of the navigation bar, which covers the upper edge of the page. */
const barHeight = (element: HTMLElement) =>
  Number.parseFloat(getComputedStyle(element).getPropertyValue('--custom-navbar-height')) || 0

/** Handles dragging a row by its handle. All rows must be as high as the first. */
export function useDragSort({ list, count, onMove }: Options) {
  const idle = { active: false, from: -1, target: -1, offset: 0, scrolled: 0 }
  const drag = reactive({ ...idle, rowHeight: 44 })
  /** The finger that drags. Others, e.g. a thumb that rests on another handle, are ignored. */
  let finger: number | undefined
  let startY = 0
  let scroller: HTMLElement | undefined
  /** The part of the scroller in which rows are visible. */
  let area = { top: 0, height: 0 }
  /** The scroll positions at which the first and the last row are visible. */
  let scrollRange = { first: 0, last: 0 }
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
    const firstRow = list.value?.querySelector('[data-row]')?.getBoundingClientRect()
    drag.rowHeight = firstRow?.height || drag.rowHeight
    if (list.value && firstRow) measureArea(list.value, firstRow.top)
    finger = event.pointerId
    startY = event.clientY
    Object.assign(drag, idle, { active: true, from: index, target: index })
  }

  function measureArea(element: HTMLElement, rowsTop: number) {
    scroller = scrollerOf(element)
    const { top, height } = scroller.getBoundingClientRect()
    const bar = scroller === element ? 0 : barHeight(element)
    area = { top: top + bar, height: height - bar }
    const hiddenAbove = area.top - rowsTop
    const hiddenBelow = count() * drag.rowHeight - hiddenAbove - area.height
    scrollRange = {
      first: scroller.scrollTop - Math.max(0, hiddenAbove),
      last: scroller.scrollTop + Math.max(0, hiddenBelow),
    }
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
    if (!drag.active || direction === 0 || !scroller) return
    const before = scroller.scrollTop
    const { first, last } = scrollRange
    scroller.scrollTop = Math.max(first, Math.min(last, before + direction * scrollStep))
    const moved = scroller.scrollTop - before
    if (moved === 0) {
      direction = 0
      return
    }
    drag.scrolled += moved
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
