import { expect, test } from 'vitest'
import { ask } from './books'
import { startJourney } from './support'

/** Delays the responses by different times, so that each card of a page is filled separately. */
const badDays =
  'slow 100 /assets/$, slow 500 /assets/home-stats, slow 200 /portfolios/, slow 300 /surveys/, slow 400 /transactions/, slow 350 /price-anchors/, slow 600 /cash/, slow 500 /analysis/profit/trend, slow 400 /analysis/, slow 150'

/** Records all visible texts that move. */
function watchTexts() {
  const moves: string[] = []
  Object.assign(window, { moves })
  let before = new Map<string, number>()

  function placesOfTexts() {
    const places = new Map<string, number>()
    const range = document.createRange()
    const page = document.querySelector('.page:not([aria-hidden])')
    const texts = page && document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
    while (texts?.nextNode()) {
      const { currentNode: node } = texts
      const text = node.textContent!.trim()
      if (text.length < 2 || !node.parentElement!.checkVisibility({ visibilityProperty: true })) continue
      range.selectNodeContents(node)
      // Ignores texts that appear twice, as they can't be told apart.
      places.set(text, places.has(text) ? NaN : range.getBoundingClientRect().top)
    }
    return places
  }

  function compareWithBefore() {
    const now = placesOfTexts()
    for (const [text, top] of before) {
      const by = Math.round(now.get(text)! - top)
      if (top > 0 && top < innerHeight && Math.abs(by) >= 8) moves.push(`${text} ${by}`)
    }
    before = now
    requestAnimationFrame(compareWithBefore)
  }
  requestAnimationFrame(compareWithBefore)
}

test("visible texts don't move while the rest of a page loads, also on the first start", async () => {
  const journey = await startJourney({ today: '2026-12-22', badDays })
  try {
    const { page } = journey
    await page.addInitScript(watchTexts)
    const visit = async (path: string) => {
      await page.goto('about:blank')
      await journey.open(path)
      await page.waitForLoadState('networkidle')
      return [path, await page.evaluate(() => (window as unknown as { moves: string[] }).moves)]
    }

    await journey.signIn('13900000009')
    for (const path of ['pages/home/home', 'pages/analysis/index'])
      expect(await visit(path)).toEqual([path, []])

    await journey.signIn()
    const [portfolio] = await ask<{ id: string }[]>(page, '/portfolios/')
    const holdings = await ask<{ id: string; code: string }[]>(page, '/assets/')
    const holding = holdings.find(({ code }) => code === '980101')
    const pages = [
      'pages/home/home',
      'pages/analysis/index',
      `subpages/portfolio/detail/detail?id=${portfolio?.id}`,
      `subpages/asset/detail/detail?assetId=${holding?.id}`,
      `subpages/transaction/list/list?assetId=${holding?.id}`,
    ]
    for (const path of [...pages, ...pages]) expect(await visit(path)).toEqual([path, []])
  } finally {
    await journey.end()
  }
})

test("a form's rows don't move while the app looks for an identical transaction", async () => {
  const badDays = 'slow 500 /transactions/check-same-day'
  const journey = await startJourney({ today: '2026-12-22', badDays })
  try {
    const { page } = journey
    await journey.signIn()
    const holdings = await ask<{ id: string; code: string }[]>(page, '/assets/')
    const holding = holdings.find(({ code }) => code === '980101')
    await journey.open(`subpages/transaction/record/record?assetId=${holding?.id}`)
    const units = page.getByPlaceholder('请输入买入份额')
    const hint = page.getByText('检测中')
    await page.route(/check-same-day/, async (route) => {
      await hint.waitFor()
      await route.continue()
    })
    const typeAndWait = async (text: string) => {
      const checked = page.waitForResponse(/check-same-day/)
      await units.fill(text)
      await checked
      await hint.waitFor({ state: 'detached' })
    }
    await typeAndWait('2000')
    await page.evaluate(watchTexts)
    await typeAndWait('3000')
    expect(await page.evaluate(() => (window as unknown as { moves: string[] }).moves)).toEqual([])
  } finally {
    await journey.end()
  }
})
