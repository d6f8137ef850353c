import type { Page } from 'playwright-core'
import { startJourney } from '../../tests/journeys/support'
import { servePage } from './servedPage'
import { median, type Row } from './table'

const runs = 5
/** The number of positions while dragging; one per frame. */
const moves = 90
const frame = 1000 / 60
/** Within the plot of both charts: the bare one leaves more space for labels. */
const firstX = 120
const step = 2.5

interface Drawing {
  drawnAfter: number
  slowestFrame: number
}

/** Taps, waits for the chart, and drags a finger across it, at four times slowed CPU. */
async function measureChart(page: Page, address: string): Promise<Drawing> {
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(address)
  await page.locator('#show').tap()
  const drawn = page.locator('[data-drawn-after]')
  await drawn.waitFor()
  const drawnAfter = Number(await drawn.getAttribute('data-drawn-after'))

  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y: 120 }] })
  await touch('touchStart', firstX)
  await page.locator('#chart', { hasText: /\d{4}-\d\d-\d\d/ }).waitFor()
  for (let move = 0; move < moves; move++) {
    await Promise.all([touch('touchMove', firstX + move * step), page.waitForTimeout(frame)])
  }
  const slowestFrame = Number(await page.locator('body').getAttribute('data-slowest-frame'))
  await touch('touchEnd')
  await session.detach()
  return { drawnAfter, slowestFrame }
}

/** Measures the first chart after a tap, with ten years of daily values, and dragging a finger across it. */
export async function benchCharts(): Promise<Row[]> {
  const { address, server } = await servePage('chart-page')
  const journey = await startJourney()
  const app: Drawing[] = []
  const bare: Drawing[] = []
  for (let run = 0; run < runs; run++) {
    bare.push(await measureChart(journey.page, `${address}?bare`))
    app.push(await measureChart(journey.page, address))
  }
  await journey.end()
  server.close()
  const figure = (drawings: Drawing[], name: keyof Drawing) => median(drawings.map((one) => one[name]))
  return [
    {
      what: 'first chart after the tap',
      app: figure(app, 'drawnAfter'),
      bare: figure(bare, 'drawnAfter'),
      unit: 'ms',
    },
    {
      what: 'slowest frame while a finger crosses 3,650 points',
      app: figure(app, 'slowestFrame'),
      bare: figure(bare, 'slowestFrame'),
      unit: 'ms',
      times: 1,
    },
  ]
}
