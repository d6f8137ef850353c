import '@/styles/tokens.css'
import { createPinia } from 'pinia'
import { createApp, h } from 'vue'
import ChartView from '../../../src/components/charts/chart-view/chart-view.vue'

/**
 * On a tap, draws ten years of daily values with the app's chart component, or with "?bare" with the chart library
 * alone. "?ring" draws a composition instead.
 */

const count = 3650
const firstDay = Date.UTC(2015, 0, 1)
const categories = Array.from({ length: count }, (_, day) =>
  new Date(firstDay + day * 86_400_000).toISOString().slice(0, 10),
)
const values = categories.map((_, day) => 80_000 + day * 300 * (1 + Math.sin(day / 20) / 10))

const place = document.querySelector<HTMLElement>('#chart')!

const line = { chartType: 'line', data: { categories, series: [{ name: '总资产', data: values }] } }
const ring = {
  chartType: 'ring',
  data: {
    data: [
      { name: '股票 <ETF>', value: 60_000 },
      { name: '债券', value: 40_000 },
    ],
  },
}

function showChart(onDrawn: () => void) {
  const chart = location.search === '?ring' ? ring : line
  createApp({ render: () => h(ChartView, { ...chart, height: '208px', onRender: onDrawn }) })
    .use(createPinia())
    .mount(place)
}

async function showBare(onDrawn: () => void) {
  const { drawBareChart } = await import('./bareChart')
  drawBareChart(place, categories, values)
  onDrawn()
}

const isBare = location.search === '?bare'

document.querySelector('#show')?.addEventListener('click', ({ timeStamp }) => {
  const markDrawn = () =>
    requestAnimationFrame(() =>
      setTimeout(() => (document.body.dataset.drawnAfter = String(performance.now() - timeStamp))),
    )
  if (isBare) void showBare(markDrawn)
  else showChart(markDrawn)
})

/** Notes the longest frame since the finger's first movement. */
function noteFrames() {
  let last = performance.now()
  let slowest = 0
  const measureFrame = (time: number) => {
    slowest = Math.max(slowest, time - last)
    last = time
    document.body.dataset.slowestFrame = String(slowest)
    requestAnimationFrame(measureFrame)
  }
  requestAnimationFrame(measureFrame)
}
addEventListener('touchmove', noteFrames, { once: true, capture: true })
