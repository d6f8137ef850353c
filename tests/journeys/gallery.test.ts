import type axe from 'axe-core'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startJourney, type Journey } from './support'

/** The production build has no gallery, so build the development version. */
let appFolder: string
let axeSource: string
beforeAll(async () => {
  appFolder = await mkdtemp(join(tmpdir(), 'gallery-'))
  axeSource = await readFile(createRequire(import.meta.url).resolve('axe-core'), 'utf8')
  vi.stubEnv('NODE_ENV', 'development')
  await build({ logLevel: 'warn', build: { outDir: appFolder, emptyOutDir: true } })
  vi.unstubAllEnvs()
})
afterAll(() => rm(appFolder, { recursive: true, force: true }))

let journey: Journey
afterEach(() => journey.end())

/** Gains and losses have the colours that investors know, although their contrast is low. */
const laidDown = ['#e43d33', '#18bc37']

const everything = {
  runOnly: ['wcag2a', 'wcag2aa'],
  // Browsers scroll any scrollable element with the arrow keys.
  rules: { 'scrollable-region-focusable': { enabled: false } },
  // The invisible pseudo-elements that enlarge touch areas don't cover text.
  checks: { 'color-contrast': { options: { ignorePseudo: true } } },
}
/** In dark mode only check contrast, as everything else is the same. */
const colours = { ...everything, runOnly: { type: 'rule' as const, values: ['color-contrast'] } }

/** Finds controls without a name and texts with too little contrast, in light and dark mode. */
async function findFaults(place: string): Promise<string[]> {
  const found: string[] = []
  for (const [colorScheme, rules] of [
    ['light', everything],
    ['dark', colours],
  ] as const) {
    await journey.page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await journey.page.waitForFunction(isThemeShown, colorScheme)
    const { violations } = await journey.page.evaluate(
      ([within, options]) => (globalThis as unknown as { axe: typeof axe }).axe.run(within, options),
      [place, rules] as const,
    )
    const colorOf = (data: unknown) => (data as { fgColor?: string } | null)?.fgColor ?? ''
    for (const { id, nodes } of violations)
      for (const { any, html } of nodes)
        if (!laidDown.includes(colorOf(any[0]?.data))) found.push(`${colorScheme} ${id}: ${html}`)
  }
  return found
}

/** Wait for colour transitions, as their contrast is lower. */
const isThemeShown = (theme: string) =>
  document.querySelector('.app')?.getAttribute('data-theme') === theme &&
  !document.getAnimations().some((one) => one instanceof CSSTransition)

/** Sheets and dialogs: the section of the gallery, and the text that opens them. */
const overlays = [
  ['controls', '日期'],
  ['controls', '费率'],
  ['controls', '输入'],
  ['controls', '菜单'],
  ['controls', '长面板'],
  ['choices', '长说明'],
  ['choices', '目标：'],
] as const

/** Wait until the overlay has faded in, as its contrast is lower before. */
const isOverlayVisible = () =>
  [...document.querySelectorAll('[aria-modal=true]')].some((one) =>
    one.checkVisibility({ opacityProperty: true }),
  ) && !document.getAnimations().some((one) => one instanceof CSSTransition)

test('every control has an accessible name and enough contrast, in light and dark mode', async () => {
  // High enough for a whole section, as only visible elements are checked.
  journey = await startJourney({ appFolder, height: 12_000 })
  const { page } = journey
  await journey.signIn()
  await page.evaluate(() => localStorage.setItem('app_theme', JSON.stringify('system')))
  await journey.open('subpages/common/gallery')
  await page.evaluate(axeSource)

  const sections = page.locator('.page:not([aria-hidden]) nav').getByRole('button')
  const names = (await sections.allTextContents()).map((name) => name.trim())
  expect(names).toEqual(expect.arrayContaining(['choices', 'controls', 'holding', 'settings']))
  const faults: Record<string, string[]> = {}
  for (const name of names) {
    await sections.filter({ hasText: name }).click()
    faults[name] = await findFaults('.page:not([aria-hidden])')
  }

  await page.setViewportSize({ width: 390, height: 844 })
  for (const [section, words] of overlays) {
    await sections.filter({ hasText: section }).click()
    await page.getByText(words, { exact: true }).last().click()
    await page.waitForFunction(isOverlayVisible)
    faults[words] = await findFaults('[aria-modal=true]')
    await page.keyboard.press('Escape')
    await page.locator('[aria-modal=true]').waitFor({ state: 'detached' })
  }
  expect(Object.entries(faults).filter(([, found]) => found.length)).toEqual([])
})
