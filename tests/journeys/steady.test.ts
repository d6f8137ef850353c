import { expect, test } from 'vitest'
import { ask } from './books'
import { startWalk } from './support'

interface Move {
  what: string
  by: number
}

/** Answers come late, and not together: each card of a page waits for its own. */
const badDays =
  'slow 100 /assets/, slow 200 /portfolios/, slow 300 /surveys/, slow 400 /transactions/, slow 150'

/** What the page's parts that were in sight moved up or down since it opened, in pixels. */
function watchMoves() {
  const moves: Move[] = []
  Object.assign(window, { moves })
  type Shift = { sources: { node?: Node; previousRect: DOMRect; currentRect: DOMRect }[] }
  new PerformanceObserver((list) => {
    for (const { sources } of list.getEntries() as unknown as Shift[])
      for (const { node, previousRect: from, currentRect: to } of sources)
        if (from.height && to.height && from.top < innerHeight)
          moves.push({ what: node?.textContent?.slice(0, 20) ?? '', by: Math.abs(to.top - from.top) })
  }).observe({ type: 'layout-shift', buffered: true })
}

test('what one reads stands still while the rest of a page arrives', async () => {
  const walk = await startWalk({ today: '2026-12-22', badDays })
  try {
    await walk.signIn()
    const { page } = walk
    const [portfolio] = await ask<{ id: string }[]>(page, '/portfolios/')
    const holdings = await ask<{ id: string; code: string }[]>(page, '/assets/')
    const holding = holdings.find(({ code }) => code === '980101')
    await page.addInitScript(watchMoves)

    const pages = [
      'pages/home/home',
      `subpages/portfolio/detail/detail?id=${portfolio?.id}`,
      `subpages/asset/detail/detail?id=${holding?.id}`,
      `subpages/transaction/list/list?assetId=${holding?.id}`,
    ]
    // From the second time on, as a phone knows the shape of what it showed before.
    const visit = async (path: string) => {
      await page.goto('about:blank')
      await walk.open(path)
      await page.waitForLoadState('networkidle')
      const moves = await page.evaluate(() => (window as unknown as { moves: Move[] }).moves)
      return [path, moves.filter(({ by }) => by >= 8)]
    }
    for (const path of pages) await visit(path)
    for (const path of pages) expect(await visit(path)).toEqual([path, []])
  } finally {
    await walk.end()
  }
})
