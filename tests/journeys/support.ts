import { getRequestListener } from '@hono/node-server'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import process from 'node:process'
import { chromium, type Browser, type Page } from 'playwright-core'
import { createBackend, type BackendOptions } from '../../backend/app'
import { findBrowser } from '../../scripts/browser'

export const samplePhone = '13800138000'
export const code = '123456'
/** For waiting until the text of a picture is recognised, which takes long on a slow machine. */
export const pictureReading = { timeout: 150_000 }

export interface Journey {
  page: Page
  /** The app's URL without a trailing slash. */
  address: string
  /** Opens a page of the app by its path and query. */
  open(path: string): Promise<void>
  /** By default all messages are marked as read: otherwise they would open above the page under test. */
  signIn(identity?: string, messages?: 'read' | 'unread'): Promise<void>
  end(): Promise<void>
}

interface JourneyOptions extends Partial<BackendOptions> {
  dark?: boolean
  width?: number
  height?: number
  /** The phone's time zone and time, if they differ from the backend's fixed day. */
  zone?: string
  phoneTime?: string
}

let launched: Promise<Browser> | undefined

/** All journeys share a browser; each has its own context. */
async function launchBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: await findBrowser(),
    args: [
      '--disable-gpu',
      '--disable-quic',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
    ],
  })
}

/** Call this after the last journey if the process continues. Otherwise the browser ends with the process. */
export async function closeBrowser(): Promise<void> {
  const browser = await launched
  launched = undefined
  await browser?.close()
}

/** Starts a backend with an empty database, serves the built app, and opens it on a phone's screen. */
export async function startJourney(options: JourneyOptions = {}): Promise<Journey> {
  const { dark, width = 390, height = 844, zone = 'Asia/Shanghai', phoneTime, ...settings } = options
  const backend = createBackend({
    file: ':memory:',
    loginCode: code,
    appFolder: process.env.APP_FOLDER ?? 'dist',
    sampleAccount: true,
    ...settings,
  })
  const server = createServer(
    { maxHeaderSize: 64 * 1024 },
    getRequestListener((request) => backend.fetch(request)),
  )
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  const browser = await (launched ??= launchBrowser())
  const context = await browser.newContext({
    viewport: { width, height },
    hasTouch: true,
    isMobile: width < 600,
    locale: 'zh-CN',
    timezoneId: zone,
    colorScheme: dark ? 'dark' : 'light',
    // Animations would only slow the tests down.
    reducedMotion: 'reduce',
  })
  // The phone's clock starts at the backend's fixed day.
  const time = phoneTime ?? (settings.today && `${settings.today}T10:00:00+08:00`)
  if (time) await context.clock.install({ time: new Date(time) })
  const page = await context.newPage()
  // Long, because all journeys run in parallel.
  page.setDefaultTimeout(60_000)

  const open = async (path: string) => {
    await page.goto(`${address}/#/${path}`)
    await page.locator('.page:not([aria-hidden])').first().waitFor()
  }

  return {
    page,
    address,
    open,
    async signIn(identity = samplePhone, messages = 'read') {
      const token = await signInByToken(page, address, identity)
      const headers = { Authorization: `Bearer ${token}` }
      if (messages === 'read')
        await fetch(`${address}/api/v1/notifications/read-all`, { method: 'POST', headers })
    },
    async end() {
      await context.close()
      await close(server)
      backend.close()
    },
  }
}

/** Signs in through the API and stores the token like the sign-in page. */
async function signInByToken(page: Page, address: string, identity: string): Promise<string> {
  const post = async (path: string, body: object) => {
    const response = await fetch(`${address}/api/v1${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
    if (!response.ok) throw new Error(`${path} answered ${response.status}: ${await response.text()}`)
    return response.json()
  }
  await post('/otp/send', { receiver: identity, purpose: 'login' })
  const { access_token, user } = (await post('/auth/login/otp', { identity, code })) as Record<
    string,
    unknown
  >
  await page.goto(`${address}/static/icon.svg`)
  await page.evaluate(
    ([token, profile]) => {
      localStorage.setItem('auth_token', JSON.stringify(token))
      localStorage.setItem('user_info', JSON.stringify(profile))
    },
    [access_token, user],
  )
  return String(access_token)
}

function close(server: Server): Promise<void> {
  server.closeAllConnections()
  return new Promise((resolve) => server.close(() => resolve()))
}
