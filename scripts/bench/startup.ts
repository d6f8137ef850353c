import type { Page } from 'playwright-core'
import { startJourney, type Journey } from '../../tests/journeys/support'
import { servePage } from './servedPage'
import { median, type Row } from './table'

const runs = 5

interface Start {
  bytes: number
  firstPaint: number
  ready: number
}

/**
 * Runs in the page, because polling from outside would add to the times. Notes when the first figure was shown and
 * when a button could first be tapped.
 */
const watchStart = `(() => {
  const times = (window.startTimes = {})
  const isThere = (element) => {
    const { x, y, width, height } = element?.getBoundingClientRect() ?? new DOMRect()
    if (!element?.matches('button')) return width > 0
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }
  const look = () => {
    for (const part of ['.hero-figure', '.tab-bar button', 'button'])
      if (!times[part] && isThere(document.querySelector(part))) times[part] = performance.now()
    requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
})()`

/** The paint event is reported with a delay. */
async function whenPainted(): Promise<number> {
  for (;;) {
    const [paint] = performance.getEntriesByName('first-contentful-paint')
    if (paint) return paint.startTime
    await new Promise(requestAnimationFrame)
  }
}

/** Opens a URL with an empty cache and at four times slowed CPU. */
async function measureStart(page: Page, address: string, readyWhen: string): Promise<Start> {
  const session = await page.context().newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Network.setCacheDisabled', { cacheDisabled: true })
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const loads = new Map<string, { script: boolean; bytes: number }>()
  session.on('Network.responseReceived', ({ requestId, type }) =>
    loads.set(requestId, { script: type === 'Script' || type === 'Stylesheet', bytes: 0 }),
  )
  session.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    const load = loads.get(requestId)
    if (load) load.bytes = encodedDataLength
  })
  await page.goto('about:blank')
  await page.goto(address, { waitUntil: 'commit' })
  const times = await page.waitForFunction(
    (part) => (window as unknown as { startTimes?: Record<string, number> }).startTimes?.[part],
    readyWhen,
  )
  const ready = (await times.jsonValue())!
  const bytes = [...loads.values()].filter((load) => load.script).reduce((sum, load) => sum + load.bytes, 0)
  const firstPaint = await page.evaluate(whenPainted)
  await session.detach()
  return { bytes, firstPaint, ready }
}

/** Measures a cold start until the home tab can be tapped, compared with a bare page of the same framework. */
export async function benchStartup(): Promise<Row[]> {
  const bare = await servePage('bare')
  const journey = await startJourney()
  await journey.page.addInitScript(watchStart)
  const app: Start[] = []
  const nothing: Start[] = []
  for (let run = 0; run < runs; run++) {
    nothing.push(await measureStart(journey.page, bare.address, 'button'))
    app.push(await measureStart(journey.page, journey.address, '.tab-bar button'))
  }
  const total = await measureTotal(journey, bare.address)
  await journey.end()
  bare.server.close()
  const figure = (starts: Start[], name: keyof Start) => median(starts.map((start) => start[name]))
  return [
    {
      what: 'script and style before the home tab',
      app: figure(app, 'bytes') / 1000,
      bare: figure(nothing, 'bytes') / 1000,
      unit: 'kB',
      budget: 180,
    },
    {
      what: 'cold start to first paint',
      app: figure(app, 'firstPaint'),
      bare: figure(nothing, 'firstPaint'),
      unit: 'ms',
    },
    {
      what: 'cold start to a tap on the home tab',
      app: figure(app, 'ready'),
      bare: figure(nothing, 'ready'),
      unit: 'ms',
      times: 5,
    },
    {
      what: 'cold start to total assets, from the copy of the last time',
      app: median(total.fromCopy),
      bare: median(total.bare),
      unit: 'ms',
      times: 2.5,
    },
    {
      what: 'cold start to total assets, from the backend',
      app: median(total.fromBackend),
      bare: median(total.bare),
      unit: 'ms',
    },
  ]
}

/**
 * Measures how long a signed-in user waits for their total. Alternates with the bare page, as the machine's speed
 * varies.
 */
async function measureTotal({ page, address, signIn }: Journey, bareAddress: string) {
  const bare: number[] = []
  const fromCopy: number[] = []
  const fromBackend: number[] = []
  const forget = () => {
    for (const key of Object.keys(localStorage))
      if (/^(answer_cache:home stats|start_picture)/.test(key)) localStorage.removeItem(key)
  }
  await signIn()
  for (let run = 0; run < runs; run++) {
    await page.goto(`${address}/static/icon.svg`)
    await page.evaluate(forget)
    bare.push((await measureStart(page, bareAddress, 'button')).ready)
    fromBackend.push((await measureStart(page, address, '.hero-figure')).ready)
    fromCopy.push((await measureStart(page, address, '.hero-figure')).ready)
  }
  return { fromCopy, fromBackend, bare }
}
