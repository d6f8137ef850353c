import type { Page } from 'playwright-core'
import { startJourney } from '../../tests/journeys/support'
import { median, type Row } from './table'

const runs = 5

/** Resolves to the milliseconds from the tap on the tab until all sections show their figures. */
async function openAnalysis(page: Page): Promise<number> {
  const ready = page.evaluate(
    (index) =>
      new Promise<number>((resolve) => {
        let tappedAt = 0
        document.addEventListener('click', () => (tappedAt = performance.now()), {
          capture: true,
          once: true,
        })
        const poll = () => {
          const view = document.querySelector(index)
          const isComplete =
            view?.querySelector('.hero-figure') && !view.querySelector('[aria-label="加载中"]')
          if (tappedAt && isComplete) requestAnimationFrame(() => resolve(performance.now() - tappedAt))
          else requestAnimationFrame(poll)
        }
        poll()
      }),
    '[data-page="pages/analysis/index"]',
  )
  await page.locator('.tab-bar').getByText('分析', { exact: true }).click()
  return ready
}

/** The profit analysis of the sample account, first with an empty cache, then with the copies on the device. */
export async function benchAnalysis(): Promise<Row[]> {
  const journey = await startJourney()
  const { page } = journey
  // esbuild wraps functions in a call of `__name`, which is missing in the page.
  await page.addInitScript('globalThis.__name = (named) => named')
  await journey.signIn()
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const fresh: number[] = []
  const copied: number[] = []
  const open = async () => {
    await page.goto(`${journey.address}/static/icon.svg`)
    await journey.open('pages/home/home')
    await page.waitForLoadState('networkidle')
    return openAnalysis(page)
  }
  for (let run = 0; run < runs; run++) {
    await page.evaluate(() => {
      for (const key of Object.keys(localStorage))
        if (key.startsWith('answer_cache:')) localStorage.removeItem(key)
    })
    fresh.push(await open())
    copied.push(await open())
  }
  await journey.end()
  return [
    {
      what: 'tap on the analysis tab to all its figures',
      app: median(fresh),
      bare: median(copied),
      unit: 'ms',
    },
  ]
}
