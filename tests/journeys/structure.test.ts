import type axe from 'axe-core'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { pageTable } from '../../src/pageTable'
import { ask } from './books'
import { startJourney } from './support'

/** The rules for what screen readers use to navigate a page. */
const rules = [
  ...['landmark-one-main', 'landmark-no-duplicate-main', 'landmark-main-is-top-level'],
  ...['page-has-heading-one', 'empty-heading', 'list', 'listitem', 'definition-list', 'dlitem'],
]

/** Doubles all text, like the setting of Android phones. */
function doubleText() {
  const enlarge = () => document.body.style.setProperty('-webkit-text-size-adjust', '200%')
  document.addEventListener('readystatechange', enlarge, { once: true })
}

/** Finds texts that are cut off at the side. Names may end in an ellipsis, but figures may not. */
function findCutTexts(path: string): string[] {
  const found: string[] = []
  const page = document.querySelector(`.page:not([aria-hidden])[data-page="${path}"]`)!
  const texts = document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  while (texts.nextNode()) {
    const { currentNode: node } = texts
    range.selectNodeContents(node)
    const { left, right, width } = range.getBoundingClientRect()
    for (let box = node.parentElement; width && box && page.contains(box); box = box.parentElement) {
      const { display, overflowX, textOverflow } = getComputedStyle(box)
      const edges = box.getBoundingClientRect()
      if (/^(inline|contents)$/.test(display)) continue
      // The user can scroll to the rest, or only screen readers use the text.
      if (/auto|scroll/.test(overflowX) || edges.width <= 1 || box.matches('.allocation-tree .header')) break
      if (overflowX === 'visible' && box !== page) continue
      if (left > edges.left - 2 && right < edges.right + 2) continue
      if (textOverflow !== 'ellipsis' || /[¥$%]|\d\/\d/.test(node.textContent!))
        found.push(`cut off: ${node.textContent!.trim()}`)
      break
    }
  }
  return found
}

test('every page has one main landmark, one heading, valid lists, and room for text of double size', async () => {
  const journey = await startJourney({ today: '2026-12-22', height: 1000 })
  try {
    const { page } = journey
    await page.addInitScript(doubleText)
    await journey.signIn()
    const [portfolio] = await ask<{ id: string }[]>(page, '/portfolios/')
    const [holding] = await ask<{ id: string }[]>(page, '/assets/')
    const [debt] = await ask<{ id: string }[]>(page, '/liabilities/')
    const [goal] = await ask<{ id: string }[]>(page, '/goal-accounts/')
    const [chart] = await ask<{ id: string }[]>(page, '/analysis/charts')
    const subjects = new URLSearchParams({
      portfolioId: portfolio!.id,
      assetId: holding!.id,
      liability_id: debt!.id,
      goalId: goal!.id,
      date: '2026-12-21',
      index_code: '990300.SH',
    })
    const idOf: Record<string, string> = {
      'subpages/portfolio/detail/detail': portfolio!.id,
      'subpages/liability/detail/detail': debt!.id,
      'subpages/goal-account/detail': goal!.id,
      'subpages/analysis/edit/edit': chart!.id,
    }
    const pages = pageTable.flatMap(([address, rows]) => rows.map(([name]) => `${address}/${name}`))

    await journey.open('pages/home/home')
    await page.evaluate(await readFile(createRequire(import.meta.url).resolve('axe-core'), 'utf8'))
    const faults: [string, string[]][] = []
    // Without operators' pages and the sign-in page.
    for (const path of pages.filter((one) => !/admin|login\/login/.test(one))) {
      await page.evaluate((hash) => (location.hash = hash), `/${path}?${subjects}&id=${idOf[path] ?? ''}`)
      await page
        .locator(`.page:not([aria-hidden])[data-page="${path}"] h1`)
        .first()
        .waitFor({ state: 'attached' })
      await page.waitForFunction(() => !document.querySelector('.page:not([aria-hidden]) .skeleton-block'))
      const found = await page.evaluate(async (values) => {
        const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(document, {
          runOnly: { type: 'rule', values },
        })
        const headings = document.querySelectorAll('.page:not([aria-hidden]) h1').length
        return [
          ...violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`)),
          ...(headings === 1 ? [] : [`${headings} main headings`]),
        ]
      }, rules)
      found.push(...(await page.evaluate(findCutTexts, path)))
      if (found.length) faults.push([path, found])
      // Close each page, so that the next one isn't opened above it. Tabs stay open.
      const left = page.locator(`.page.pushed[data-page="${path}"]`)
      if (await left.count()) await page.evaluate(() => history.back())
      await left.waitFor({ state: 'detached' })
    }
    expect(faults).toEqual([])
  } finally {
    await journey.end()
  }
})
