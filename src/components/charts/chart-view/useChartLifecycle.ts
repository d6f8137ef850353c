import { onBeforeUnmount, onMounted, shallowRef, watch, type Ref } from 'vue'
import { whenIdle } from '@/platform/window'
import type { Chart } from './library'

interface Settings {
  /** Identifies the chart in console messages. */
  name: () => string
  container: Ref<HTMLElement | null>
  /** Whether the chart's page is in front. */
  visible: () => boolean
  /** Loads the chart library. The timeout only applies to `create`, as the network may be slow. */
  load: () => Promise<unknown> | undefined
  create: () => Promise<Chart | undefined> | undefined
  /** Called once the chart has been created, to draw it. */
  onStart: (chart: Chart) => void
  onResize: () => void
}

const settleTime = 150
const startTimeout = 3000
const retryLimit = 2

/**
 * Manages a canvas and its chart from when the canvas is ready until the component is unmounted. At most one
 * initialization runs at a time. It waits while the page is hidden or the container has no size.
 */
export function useChartLifecycle({ name, container, visible, load, create, onStart, onResize }: Settings) {
  const chart = shallowRef<Chart>()
  /** A new key replaces the canvas. */
  const canvasKey = shallowRef(0)
  let canvasReady = false
  let settling: ReturnType<typeof setTimeout> | undefined
  let starting: Promise<void> | undefined
  /** Incremented by every attempt and new canvas, so that results of earlier attempts are ignored. */
  let generation = 0
  let retries = 0
  let waitsForPage = false

  /**
   * The chart library is large: load it only for a chart that is about to be seen, and only when the browser is idle.
   */
  let isNear = false
  let isInView = false
  const viewObserver = new IntersectionObserver(
    (entries) => {
      isInView = entries.at(-1)?.isIntersecting === true
      if (isInView) whenIdle(approach)
    },
    { rootMargin: '200px 0px' },
  )
  function approach() {
    // Check again: while a page loads, charts may be on the screen for a moment before they move below it.
    if (!isInView || isNear) return
    isNear = true
    viewObserver.disconnect()
    if (!settling) void start()
  }

  const hasSize = () => Boolean(container.value?.clientWidth && container.value.clientHeight)

  function markCanvasReady() {
    canvasReady = true
    if (!visible()) {
      waitsForPage = true
      return
    }
    clearTimeout(settling)
    settling = setTimeout(() => {
      settling = undefined
      void start()
    }, settleTime)
  }

  function start(): Promise<void> | undefined {
    if (!visible()) {
      waitsForPage = true
      return undefined
    }
    if (!isNear || !canvasReady || chart.value || !hasSize()) return undefined
    starting ??= attempt()
    return starting
  }

  async function attempt() {
    const current = ++generation
    let timer: ReturnType<typeof setTimeout> | undefined
    try {
      await load()
      if (current !== generation) return
      const timeout = new Promise<never>((_, reject) => {
        timer = setTimeout(() => reject(new Error('init timeout')), startTimeout)
      })
      const created = await Promise.race([create(), timeout])
      if (current !== generation || !created) return
      chart.value = created
      retries = 0
      waitsForPage = false
      onStart(created)
    } catch (error) {
      if (current !== generation) return
      chart.value = undefined
      fail(error)
    } finally {
      clearTimeout(timer)
      if (current === generation) starting = undefined
    }
  }

  function fail(error: unknown) {
    const message = error instanceof Error ? error.message : String(error)
    console.warn(`[chart-view:${name()}] 初始化失败:`, message)
    if (message !== 'init timeout') return
    if (retries < retryLimit) {
      retries++
      remount()
    } else {
      console.error(`[chart-view:${name()}] APP端图表初始化多次失败，停止重试`)
      waitsForPage = true
    }
  }

  function disposeChart() {
    clearTimeout(settling)
    settling = undefined
    canvasReady = false
    generation++
    starting = undefined
    chart.value = undefined
  }

  function remount() {
    disposeChart()
    canvasKey.value++
  }

  /** After a failed drawing, creates a new chart on the same canvas. */
  function restart() {
    if (!canvasReady || starting) return
    chart.value = undefined
    void start()
  }

  watch(visible, (isVisible) => {
    if (!isVisible || chart.value || starting) return
    retries = 0
    if (canvasReady) void start()
    else if (waitsForPage) remount()
    waitsForPage = false
  })

  function resize() {
    if (!chart.value || !hasSize()) return
    const { clientWidth, clientHeight } = container.value ?? {}
    if (chart.value.getWidth() === clientWidth && chart.value.getHeight() === clientHeight) return
    chart.value.resize()
    onResize()
  }

  const observer = new ResizeObserver(() => {
    if (chart.value) resize()
    else if (!settling) void start()
  })
  onMounted(() => {
    if (!container.value) return
    observer.observe(container.value)
    viewObserver.observe(container.value)
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    viewObserver.disconnect()
    disposeChart()
  })

  return { chart, canvasKey, markCanvasReady, start, restart, remount, resize }
}
