import type { Server } from 'node:http'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { servePage } from '../../scripts/bench/servedPage'
import { startJourney, type Journey } from './support'

let served: { address: string; server: Server }
let journey: Journey
beforeAll(async () => {
  served = await servePage('chart-page')
})
beforeEach(async () => {
  journey = await startJourney()
})
afterEach(() => journey.end())
afterAll(() => served.server.close())

/** Opens a chart and touches it. `x` and `y` are fractions of its width and height. */
async function touchChart(kind: string, x: number, y: number) {
  const { page } = journey
  await page.goto(served.address + kind)
  await page.getByRole('button', { name: '显示' }).tap()
  await page.locator('[data-drawn-after]').waitFor()
  const box = await page.locator('.chart-view').boundingBox()
  if (!box) throw new Error('The chart has no place on the page')
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...place: [number, number] | []) => {
    const [left, top] = place
    const touchPoints =
      left === undefined || top === undefined
        ? []
        : [{ x: box.x + left * box.width, y: box.y + top * box.height }]
    return session.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  await touch('touchStart', x, y)
  return touch
}

test('a long press reads a line day by day until the finger lifts', async () => {
  const touch = await touchChart('', 0.6, 0.5)
  const chart = journey.page.locator('.chart-view')
  const amount = /^(\d{4}-\d\d-\d\d): ([\d,]+)$/
  const tooltip = chart.getByText(amount)
  await tooltip.waitFor()
  const [, day] = amount.exec(await tooltip.innerText()) ?? []
  await touch('touchMove', 0.9, 0.5)
  await tooltip.filter({ hasNotText: day }).waitFor()
  const [, later = ''] = amount.exec(await tooltip.innerText()) ?? []
  expect(later > (day ?? '')).toBe(true)
  // A finger that leaves the plot still moves the tooltip.
  await touch('touchMove', 0.5, 1.2)
  await tooltip.filter({ hasNotText: later }).waitFor()
  await touch('touchEnd')
  await tooltip.waitFor({ state: 'hidden' })
})

test('a long press reads a ring sector by sector', async () => {
  const touch = await touchChart('?ring', 0.68, 0.5)
  await journey.page.getByText('股票 <ETF>: 60,000 60%').waitFor()
  await touch('touchMove', 0.32, 0.45)
  await journey.page.getByText('债券: 40,000 40%').waitFor()
  await touch('touchEnd')
  await journey.page.getByText('债券: 40,000 40%').waitFor({ state: 'hidden' })
})
