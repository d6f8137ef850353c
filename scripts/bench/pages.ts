import type { Page } from 'playwright-core'
import { pageTable } from '../../src/pageTable'
import { startJourney } from '../../tests/journeys/support'
import { median, type Row } from './table'

/** The first page of each area, whose code is loaded together. */
const paths = pageTable
  .filter(([folder]) => !['pages', 'subpages/admin'].includes(folder))
  .map(([folder, [row]]) => `${folder}/${row![0]}`)

/** Resolves to the milliseconds from the tap until the page is on screen, with content or a skeleton. */
function open(page: Page, path: string): Promise<number> {
  return page.evaluate(async (target) => {
    const tappedAt = performance.now()
    location.hash = `/${target}`
    while (!document.querySelector(`[data-page="${target}"]`)) await new Promise(requestAnimationFrame)
    // A message that is posted in an animation frame arrives after painting.
    await new Promise((painted) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = painted
      port2.postMessage(0)
    })
    return performance.now() - tappedAt
  }, path)
}

/** Opens pages at four times slowed CPU. Their code is already loaded, as it is soon after the app's start. */
export async function benchPages(): Promise<Row[]> {
  const journey = await startJourney()
  const { page } = journey
  // esbuild wraps functions in a call of `__name`, which is missing in the page.
  await page.addInitScript('globalThis.__name = (named) => named')
  await journey.signIn()
  await journey.open('pages/portfolio/portfolio')
  const session = await page.context().newCDPSession(page)
  const visit = async (path: string, rate: number) => {
    await page.waitForLoadState('networkidle')
    await session.send('Emulation.setCPUThrottlingRate', { rate })
    const ms = await open(page, path)
    await session.send('Emulation.setCPUThrottlingRate', { rate: 1 })
    await page.waitForTimeout(400)
    await page.goBack()
    await page.locator(`[data-page="${path}"]`).waitFor({ state: 'detached' })
    return ms
  }
  const times: number[] = []
  for (const path of paths) {
    await visit(path, 1)
    times.push(await visit(path, 4))
  }
  await journey.end()
  return [{ what: 'tap on a page until it is on screen', app: median(times), unit: 'ms', budget: 100 }]
}
