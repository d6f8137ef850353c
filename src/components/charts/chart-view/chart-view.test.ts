import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { defineComponent, onMounted } from 'vue'
import { createPageLifecycle, pageLifecycleKey } from '@/platform/pageLifecycle'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import ChartView from './chart-view.vue'
import type { ChartItem } from './sectors'

/** A stub of the canvas. */
const canvas = {
  load: vi.fn(),
  create: vi.fn(),
  itemAt: vi.fn(),
  nearestInPlot: (x: number, y: number) => ({ x, y }),
}
const CanvasStub = defineComponent({
  emits: ['ready'],
  setup(_, { emit, expose }) {
    expose(canvas)
    onMounted(() => emit('ready'))
    return () => null
  },
})

function fakeChart() {
  return {
    setOption: vi.fn(),
    dispatchAction: vi.fn(),
    on: vi.fn(),
    resize: vi.fn(),
    isDisposed: () => false,
    getZr: () => ({ handler: { dispatch: vi.fn() } }),
    getWidth: () => 300,
    getHeight: () => 200,
  }
}

async function respond() {
  const chart = fakeChart()
  charts.push(chart)
  return chart
}

/** Reports every element as visible. */
class SightStub {
  constructor(private tell: (entries: { isIntersecting: boolean }[]) => void) {}
  observe() {
    this.tell([{ isIntersecting: true }])
  }
  disconnect() {}
}

let charts: ReturnType<typeof fakeChart>[]
let page: ReturnType<typeof createPageLifecycle>

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('IntersectionObserver', SightStub)
  charts = []
  canvas.load.mockReset()
  canvas.create.mockReset().mockImplementation(respond)
  canvas.itemAt.mockReset()
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(300)
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(200)
  page = createPageLifecycle(1, { path: 'test' } as never, {})
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const lines = { categories: ['2024-01-01', '2024-01-02'], series: [{ name: '总资产', data: [1, 2] }] }

function show(props: Partial<InstanceType<typeof ChartView>['$props']> = {}) {
  return mount(ChartView, {
    props: { chartType: 'line', data: lines, ...props },
    global: {
      stubs: { ChartCanvas: CanvasStub },
      plugins: [createPinia()],
      provide: { [pageLifecycleKey as symbol]: page },
    },
  })
}

async function waitFor(milliseconds: number) {
  await vi.advanceTimersByTimeAsync(milliseconds)
  await flushPromises()
}

describe('# the chart is created', () => {
  test('when its canvas is ready, and emits `render`', async () => {
    const view = show()
    await waitFor(149)
    expect(charts).toHaveLength(0)
    await waitFor(1)
    expect(charts[0]?.setOption).toHaveBeenCalledOnce()
    expect(view.emitted('render')).toEqual([[{ chart: charts[0] }]])
  })

  test('only when its page is visible', async () => {
    page.hide()
    show()
    await waitFor(1000)
    expect(charts).toHaveLength(0)
    page.show()
    await waitFor(150)
    expect(charts).toHaveLength(1)
  })

  test('once, in the new colours, if the theme changes meanwhile', async () => {
    let finish = (_chart: object) => {}
    canvas.create.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
    const view = show()
    await waitFor(150)
    useThemeStore().preference = 'dark'
    await waitFor(150)
    finish(fakeChart())
    await waitFor(150)
    expect(view.emitted('render')).toEqual([[{ chart: charts[0] }]])
    expect(canvas.create).toHaveBeenLastCalledWith('dark')
  })

  test('however long its library takes to load', async () => {
    canvas.load.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 20_000)))
    show()
    await waitFor(20_000)
    expect(charts).toHaveLength(0)
    await waitFor(150)
    expect(charts).toHaveLength(1)
  })

  test("with a retry on the next visit if its library didn't load", async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    const error = vi.spyOn(console, 'error').mockReturnValue()
    canvas.create.mockImplementation(() => new Promise(() => {}))
    show()
    await waitFor(20_000)
    expect(canvas.create).toHaveBeenCalledTimes(3)
    expect(warn).toHaveBeenCalledWith('[chart-view:line] 初始化失败:', 'init timeout')
    expect(error).toHaveBeenCalledOnce()
    canvas.create.mockImplementation(respond)
    page.hide()
    await waitFor(0)
    page.show()
    await waitFor(150)
    expect(charts).toHaveLength(1)
  })
})

test('draws all changes of one tick together, also when the user masks amounts', async () => {
  const view = show()
  await waitFor(150)
  const setOption = charts[0]?.setOption
  setOption?.mockClear()
  await view.setProps({ options: { color: ['red'] }, data: { ...lines, categories: ['a', 'b'] } })
  await waitFor(0)
  expect(setOption).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ color: ['red'] }), {
    notMerge: true,
  })
  useUserStore().userHideAssets = true
  await waitFor(0)
  expect(setOption).toHaveBeenCalledTimes(2)
})

describe('the tooltip', () => {
  const touch = (x: number, y: number) => ({ touches: [{ clientX: x, clientY: y }] })

  async function start(chartType: string) {
    const view = show({ chartType, data: chartType === 'line' ? lines : { data: [{ name: 'a', value: 1 }] } })
    await waitFor(150)
    const actions = () =>
      (charts[0]?.dispatchAction.mock.calls ?? []).map(([{ type, ...rest }]) => [type, rest])
    return { view, actions }
  }

  test('of a line opens on a long press, moves with the finger and disappears with it', async () => {
    const { view, actions } = await start('line')
    await view.trigger('touchstart', touch(50, 60))
    await waitFor(349)
    expect(actions()).toEqual([])
    await waitFor(1)
    await view.trigger('touchmove', touch(60, 60))
    await view.trigger('touchmove', touch(70, 60))
    await waitFor(50)
    expect(actions()).toEqual([
      ['updateAxisPointer', { x: 50, y: 60 }],
      ['updateAxisPointer', { x: 70, y: 60 }],
    ])
    await view.trigger('touchend', { touches: [], changedTouches: [] })
    expect(actions().slice(2)).toEqual([
      ['hideTip', {}],
      ['updateAxisPointer', { currTrigger: 'leave' }],
    ])
    expect(view.emitted('interaction-change')).toEqual([[true], [false]])
  })

  test("doesn't open when a finger scrolls the page", async () => {
    const { view, actions } = await start('line')
    await view.trigger('touchstart', touch(50, 60))
    await view.trigger('touchmove', touch(50, 71))
    await waitFor(1000)
    expect(actions()).toEqual([])
    expect(view.emitted('interaction-change')).toBeUndefined()
  })

  test('of a ring keeps its sector while the finger crosses a gap', async () => {
    const { view, actions } = await start('ring')
    const item: ChartItem = { seriesIndex: 0, dataIndex: 2 }
    canvas.itemAt.mockReturnValueOnce(item)
    await view.trigger('touchstart', touch(50, 60))
    await waitFor(400)
    await view.trigger('touchmove', touch(60, 60))
    await waitFor(50)
    expect(actions().filter(([type]) => type === 'showTip')).toEqual([
      ['showTip', item],
      ['showTip', item],
    ])
    await view.trigger('touchend', { touches: [], changedTouches: [] })
    expect(actions().at(-1)?.[0]).toBe('showTip')
    await waitFor(800)
    expect(actions().some(([type]) => type === 'hideTip')).toBe(true)
  })

  test('of a ring disappears if the user taps it right after the long press', async () => {
    const { view, actions } = await start('ring')
    canvas.itemAt.mockReturnValue({ seriesIndex: 0, dataIndex: 2 })
    for (const duration of [400, 50]) {
      await view.trigger('touchstart', touch(50, 60))
      await waitFor(duration)
      await view.trigger('touchend', { touches: [], changedTouches: [] })
    }
    await waitFor(800)
    expect(actions().some(([type]) => type === 'hideTip')).toBe(true)
  })
})

test.each([
  [599, {}, 300],
  [600, {}, 450],
  [600, { isFullscreen: true }, 300],
])('in a window of %i pixels with %j, the chart is %i high', (width, props, height) => {
  window.innerWidth = width
  window.dispatchEvent(new Event('resize'))
  expect(show(props).attributes('style')).toContain(`height: calc(${height} * var(--rpx))`)
})
