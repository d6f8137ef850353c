import { onBeforeUnmount, shallowRef } from 'vue'
import type { Chart } from './library'
import type { ChartItem } from './sectors'

interface Settings {
  chart: () => Chart | undefined
  container: () => HTMLElement | null
  enabled: () => boolean
  isItemChart: () => boolean
  itemAt: (x: number, y: number) => ChartItem | undefined
  nearestInPlot: (x: number, y: number) => Point
  /** Whether a tapped item and those connected to it stay highlighted until the next touch. */
  keepsTapped: () => boolean
  /** Called when a finger starts or stops holding the tooltip open. */
  onChange: (active: boolean) => void
}

interface Point {
  x: number
  y: number
}

const longPressTime = 350
const longPressReach = 10
const moveInterval = 50
/** An item's tooltip stays open for at least this long after a long press, in milliseconds. */
const readingTime = 800

/**
 * Opens the tooltip on a long press, moves it with the finger, and hides it when the finger lifts. A mouse needs no
 * long press.
 */
export function useTouchTooltip(settings: Settings) {
  const { chart, container, enabled, isItemChart, itemAt, nearestInPlot, keepsTapped, onChange } = settings
  const active = shallowRef(false)
  let since = 0
  let start: Point | undefined
  let outline: DOMRect | undefined
  let lastItem: ChartItem | undefined
  let lastShown = 0
  let latest: Point | undefined
  let pressTimer: ReturnType<typeof setTimeout> | undefined
  let moveTimer: ReturnType<typeof setTimeout> | undefined
  let hideTimer: ReturnType<typeof setTimeout> | undefined

  function setActive(value: boolean) {
    if (active.value === value) return
    active.value = value
    onChange(value)
  }

  function stopTimers() {
    clearTimeout(pressTimer)
    clearTimeout(moveTimer)
    clearTimeout(hideTimer)
    pressTimer = moveTimer = hideTimer = undefined
  }

  function onTouchStart(event: TouchEvent) {
    if (!enabled()) return
    const point = pointOf(event)
    // The tooltip of the previous long press may still be open.
    if (hideTimer) hideNow()
    stopTimers()
    lastItem = undefined
    start = point
    outline = container()?.getBoundingClientRect()
    pressTimer = setTimeout(() => {
      pressTimer = undefined
      since = Date.now()
      setActive(true)
      if (start) show(start)
    }, longPressTime)
  }

  function onTouchMove(event: TouchEvent) {
    if (!enabled()) return
    const point = pointOf(event)
    if (active.value) {
      // While the finger moves the tooltip, neither the page scrolls nor the chart's items move.
      if (event.cancelable) event.preventDefault()
      event.stopPropagation()
      showSoon(point)
    } else if (start && Math.hypot(point.x - start.x, point.y - start.y) > longPressReach) {
      clearTimeout(pressTimer)
      pressTimer = undefined
      // Some charts open the tooltip at the first touch: hide it if the finger scrolls the page.
      if (isItemChart()) hide()
      start = undefined
    }
  }

  function onTouchEnd(event: TouchEvent) {
    if (!enabled()) return
    clearTimeout(pressTimer)
    clearTimeout(moveTimer)
    moveTimer = undefined
    start = undefined
    if (!active.value) {
      if (!keepsTapped()) clearHighlight()
      return
    }
    if (event.cancelable) event.preventDefault()
    setActive(false)
    const remaining = isItemChart() ? readingTime - (Date.now() - since) : 0
    if (remaining > 0) hideTimer = setTimeout(hide, remaining)
    else hide()
  }

  function onPointerMove(event: PointerEvent) {
    if (!enabled() || event.pointerType !== 'mouse') return
    outline = container()?.getBoundingClientRect()
    clearTimeout(hideTimer)
    showSoon({ x: event.clientX, y: event.clientY })
  }

  function onPointerLeave(event: PointerEvent) {
    if (event.pointerType !== 'mouse' || !enabled()) return
    hideNow()
    lastItem = undefined
    hide()
  }

  /** Throttled, but always shows the last point. */
  function showSoon(point: Point) {
    latest = point
    if (moveTimer) return
    const wait = lastShown + moveInterval - Date.now()
    if (wait <= 0) show(point)
    else {
      moveTimer = setTimeout(() => {
        moveTimer = undefined
        if (latest) show(latest)
      }, wait)
    }
  }

  function show({ x: left, y: top }: Point) {
    lastShown = Date.now()
    const drawn = chart()
    if (!drawn) return
    const { x, y } = toChartCoordinates({ x: left, y: top }, outline, container()?.offsetWidth)
    if (!isItemChart()) {
      // `updateAxisPointer` also shows the tooltip, and is faster than `showTip`, which searches the whole line.
      drawn.dispatchAction({ type: 'updateAxisPointer', ...nearestInPlot(x, y) })
      return
    }
    const item = itemAt(x, y) ?? lastItem
    if (!item) return
    if (!isSameItem(item, lastItem)) drawn.dispatchAction({ type: 'downplay' })
    lastItem = item
    // A link has no centre: show its tooltip at the finger.
    const target = item.dataType === 'edge' ? { x, y } : item
    drawn.dispatchAction({ type: 'highlight', ...item })
    drawn.dispatchAction({ type: 'showTip', ...target })
  }

  function hide() {
    hideTimer = undefined
    const drawn = chart()
    if (!drawn || drawn.isDisposed()) return
    drawn.dispatchAction({ type: 'hideTip' })
    if (isItemChart()) {
      drawn.dispatchAction({ type: 'downplay' })
      clearHighlight()
    } else drawn.dispatchAction({ type: 'updateAxisPointer', currTrigger: 'leave' })
  }

  /**
   * The library treats a finger as a mouse that stays at its last position, and would keep that item highlighted:
   * move it outside.
   */
  function clearHighlight() {
    const outside = -10_000
    chart()?.getZr().handler.dispatch('mousemove', { zrX: outside, zrY: outside })
  }

  /** Hides the tooltip at once, because the page was left or the chart is recreated. */
  function hideNow() {
    const isShown = active.value || hideTimer !== undefined
    stopTimers()
    start = undefined
    setActive(false)
    if (isShown) hide()
  }

  onBeforeUnmount(hideNow)

  return { active, onTouchStart, onTouchMove, onTouchEnd, onPointerMove, onPointerLeave, hideNow }
}

function isSameItem(item: ChartItem, other?: ChartItem): boolean {
  return (
    item.seriesIndex === other?.seriesIndex &&
    item.dataIndex === other.dataIndex &&
    item.dataType === other.dataType
  )
}

/**
 * Converts a point of the screen to the chart's coordinates. `ownWidth` reveals whether the chart is rotated to
 * landscape.
 */
function toChartCoordinates({ x, y }: Point, outline: DOMRect | undefined, ownWidth = 0): Point {
  if (!outline) return { x, y }
  const { left, right, top, width, height } = outline
  const isTurned = Math.abs(ownWidth - width) > 1 && Math.abs(ownWidth - height) <= 1
  return isTurned ? { x: y - top, y: right - x } : { x: x - left, y: y - top }
}

function pointOf({ touches, changedTouches }: TouchEvent): Point {
  const touch = touches[0] ?? changedTouches[0]
  return { x: touch?.clientX ?? 0, y: touch?.clientY ?? 0 }
}
