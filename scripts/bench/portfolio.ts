import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { createBackend } from '../../backend/app'
import { startWalk, type Walk } from '../../tests/journeys/support'
import { median, type Row } from './table'

const owner = '13900000001'
const code = '123456'
const count = 500
const runs = 3
const detail = '[data-page="subpages/portfolio/detail/detail"]'
/** Pixels that each frame scrolls on: a quick swipe. */
const swipe = 60

/** One portfolio with many custom holdings of many lengths of name. */
async function fill(file: string) {
  const backend = createBackend({ file, loginCode: code })
  let token = ''
  async function post<Answer>(path: string, body: object): Promise<Answer> {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const request = new Request(`http://127.0.0.1/api/v1${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    })
    const answer = await backend.fetch(request)
    if (!answer.ok) throw new Error(`${path} answered ${answer.status}: ${await answer.text()}`)
    return (await answer.json()) as Answer
  }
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
  backend.close()
}

/** From the tap on the portfolio until its first holding stands on screen. */
async function openPortfolio(page: Page): Promise<number> {
  const ready = page.evaluate(
    (list) =>
      new Promise<number>((resolve) => {
        let tappedAt = 0
        document.addEventListener('click', () => (tappedAt = performance.now()), {
          capture: true,
          once: true,
        })
        const look = () => {
          if (document.querySelector(list)) requestAnimationFrame(() => resolve(performance.now() - tappedAt))
          else requestAnimationFrame(look)
        }
        look()
      }),
    `${detail} .holding-list .cards > :first-child`,
  )
  await page.getByRole('button', { name: /^打开组合/ }).click()
  return ready
}

/** How long the slower frames take on the way to the end of the list: one of twenty takes longer. */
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

async function measure(walk: Walk) {
  const { page } = walk
  // The compiler wraps the functions that are handed to the page in a call that the page doesn't know.
  await page.addInitScript('globalThis.__name = (named) => named')
  await walk.signIn(owner)
  await walk.open('pages/portfolio/portfolio')
  // Soon after the start the code of portfolios is fetched ahead.
  await page.waitForRequest(/\/assets\/portfolios-.*\.js/)
  await page.waitForLoadState('networkidle')
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const first = await openPortfolio(page)
  const scrolling = await scrollThrough(page)
  const drawn = await scrollThrough(page)
  await page.getByRole('button', { name: '返回' }).last().click()
  await page.locator(detail).waitFor({ state: 'detached' })
  const again = await openPortfolio(page)
  await session.detach()
  return { first, again, scrolling, drawn }
}

/** A portfolio of 500 holdings, beside the same cards from the device's memory. */
export async function benchPortfolio(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const file = join(folder, 'books.db')
  await fill(file)
  const results: Awaited<ReturnType<typeof measure>>[] = []
  for (let run = 0; run < runs; run++) {
    const walk = await startWalk({ file, sampleAccount: false })
    results.push(await measure(walk))
    await walk.end()
  }
  rmSync(folder, { recursive: true })
  const figure = (name: keyof (typeof results)[number]) => median(results.map((result) => result[name]))
  return [
    {
      what: `tap on a portfolio of ${count} holdings to its first card`,
      app: figure('first'),
      bare: figure('again'),
      unit: 'ms',
      budget: 300,
    },
    {
      what: `a slow frame while scrolling ${count} holdings`,
      app: figure('scrolling'),
      bare: figure('drawn'),
      unit: 'ms',
      budget: 50,
    },
  ]
}
