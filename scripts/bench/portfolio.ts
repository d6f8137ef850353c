import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { createBackend } from '../../backend/app'
import { startJourney, type Journey } from '../../tests/journeys/support'
import { servePage } from './servedPage'
import { median, type Row } from './table'

const owner = '13900000001'
const code = '123456'
const count = 500
const runs = 5
const detail = '[data-page="subpages/portfolio/detail/detail"]'
const firstCard = '.holding-list .cards > :first-child'
/** How far the list scrolls per frame, in pixels: a quick swipe. */
const swipe = 60

/**
 * Creates a portfolio with many custom assets, whose names have different lengths. Resolves to the response with the
 * holdings.
 */
async function createLargePortfolio(file: string): Promise<string> {
  const backend = createBackend({ file, loginCode: code })
  let token = ''
  async function send(path: string, body?: object): Promise<string> {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const call = { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) }
    const answer = await backend.fetch(new Request(`http://127.0.0.1/api/v1${path}`, call))
    const text = await answer.text()
    if (!answer.ok) throw new Error(`${path} answered ${answer.status}: ${text}`)
    return text
  }
  const post = async <Data>(path: string, body: object) => JSON.parse(await send(path, body)) as Data
  await post('/otp/send', { receiver: owner, purpose: 'login' })
  token = (await post<{ access_token: string }>('/auth/login/otp', { identity: owner, code })).access_token
  const { id } = await post<{ id: string }>('/portfolios/', { name: '全部家当' })
  for (let index = 1; index <= count; index++) {
    await post('/assets/', {
      name: `${index}号${'长期'.repeat(index % 7)}存款`,
      portfolio_id: id,
      is_custom: true,
      custom_asset_form: 'deposit',
      original_currency: 'CNY',
      exchange_rate: 1,
      original_amount: index * 100,
      amount: index * 100,
    })
  }
  const holdings = await send(`/assets/?portfolio_id=${id}`)
  backend.close()
  return holdings
}

/** Resolves to the milliseconds from the tap until the first holding is on screen. */
async function openPortfolio(page: Page, place = `${detail} ${firstCard}`): Promise<number> {
  const ready = page.evaluate(
    (list) =>
      new Promise<number>((resolve) => {
        let tappedAt = 0
        document.addEventListener('click', () => (tappedAt = performance.now()), {
          capture: true,
          once: true,
        })
        const poll = () => {
          // Animation frame callbacks run before painting, and the next task after it.
          if (document.querySelector(list)) setTimeout(() => resolve(performance.now() - tappedAt))
          else requestAnimationFrame(poll)
        }
        poll()
      }),
    place,
  )
  await page.getByRole('button', { name: /^打开组合/ }).click()
  return ready
}

/** Scrolls to the end of the list. Resolves to the frame time at the 95th percentile. */
async function scrollThrough(page: Page): Promise<number> {
  return page.evaluate(
    async ([place, step]) => {
      const scroller = document.querySelector(`${place} .page-scroller`)!
      const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve))
      const frames: number[] = []
      scroller.scrollTop = 0
      let former = await frame()
      for (let left = 400; left > 0; left--) {
        scroller.scrollTop += step
        const now = await frame()
        frames.push(now - former)
        former = now
      }
      return frames.sort((a, b) => a - b)[Math.floor(frames.length * 0.95)]!
    },
    [detail, swipe] as const,
  )
}

async function measure(journey: Journey, bareAddress: string) {
  const { page } = journey
  // esbuild wraps functions in a call of `__name`, which is missing in the page.
  await page.addInitScript('globalThis.__name = (named) => named')
  const session = await page.context().newCDPSession(page)
  const slowDown = (rate: number) => session.send('Emulation.setCPUThrottlingRate', { rate })
  await page.goto(bareAddress)
  await slowDown(4)
  const bare = await openPortfolio(page, firstCard)
  await slowDown(1)
  await journey.signIn(owner)
  await journey.open('pages/portfolio/portfolio')
  // The app prefetches the code of portfolios soon after its start.
  await page.waitForRequest(/\/assets\/portfolios-.*\.js/)
  await page.waitForLoadState('networkidle')
  await slowDown(4)
  const first = await openPortfolio(page)
  const scrolling = await scrollThrough(page)
  const drawn = await scrollThrough(page)
  await session.detach()
  return { bare, first, scrolling, drawn }
}

/** Opens a portfolio with 500 holdings, compared with a bare page that only renders the first cards. */
export async function benchPortfolio(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const file = join(folder, 'books.db')
  const { address, server } = await servePage('cards-page', await createLargePortfolio(file))
  const results: Awaited<ReturnType<typeof measure>>[] = []
  for (let run = 0; run < runs; run++) {
    const journey = await startJourney({ file, sampleAccount: false })
    results.push(await measure(journey, address))
    await journey.end()
  }
  server.close()
  rmSync(folder, { recursive: true })
  const figure = (name: keyof (typeof results)[number]) => median(results.map((result) => result[name]))
  return [
    {
      what: `tap on a portfolio of ${count} holdings to its first card`,
      app: figure('first'),
      bare: figure('bare'),
      unit: 'ms',
      times: 2,
    },
    {
      what: `a slow frame while scrolling ${count} holdings`,
      app: figure('scrolling'),
      bare: figure('drawn'),
      unit: 'ms',
      // One frame more than the bare page, with a tolerance of two dropped frames.
      times: 2.5,
    },
  ]
}
