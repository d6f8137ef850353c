import { Hono } from 'hono'
import { cors } from 'hono/cors'
import { findOrCreateUser, samplePhone, signedInUser } from './accounts'
import { readBadDays, type BadDays } from './badDays'
import { createClock, Refusal, type Context } from './context'
import { auth } from './routes/auth'
import { books } from './routes/index'
import { feedback } from './routes/feedback'
import { notifications } from './routes/notifications'
import { service } from './routes/service'
import { settings } from './routes/settings'
import { versions } from './routes/versions'
import { fillSampleHousehold } from './sample'
import { serveApp } from './serveApp'
import { createSignInCodes } from './signInCodes'
import { openStore } from './store'

export interface BackendOptions {
  /** Where the data is kept, or ":memory:". */
  file: string
  /** Replaces the random sign-in codes. */
  loginCode?: string
  /** Fixes the day, as YYYY-MM-DD. */
  today?: string
  /** The built app, served beside the API. */
  appFolder?: string
  /** Brings the sample household when the store doesn't have it yet. */
  sampleAccount?: boolean
  /** How the backend misbehaves, see badDays.ts. */
  badDays?: string
  log?: (line: string) => void
}

export interface Backend {
  fetch(request: Request): Response | Promise<Response>
  /** A code that signs in to the sample account. */
  sampleCode(): string
  close(): void
}

/**
 * Each area answers its own paths below /api/v1. The first that matches wins, so an area with fixed
 * paths ("/assets/trend") stands before one whose ids would match them too ("/assets/:id").
 */
const areas: ((context: Context) => Hono)[] = [
  auth,
  settings,
  notifications,
  versions,
  feedback,
  service,
  ...books,
]

export function createBackend(options: BackendOptions): Backend {
  const store = openStore(options.file)
  const clock = createClock(options.today)
  const codes = createSignInCodes(clock, options.log ?? (() => {}), options.loginCode)
  const context: Context = { store, clock, codes }
  const badDays = readBadDays(options.badDays)
  if (options.sampleAccount) openSampleAccount(context)

  const app = new Hono()
  app.get('/health', (call) => call.json({ status: 'ok' }))
  app.route('/api/v1', createApi(context, badDays))
  app.all('/api/*', (call) => call.json({ detail: '接口不存在' }, 404))
  if (options.appFolder) app.route('/', serveApp(options.appFolder))
  app.notFound((call) => call.json({ detail: '页面不存在' }, 404))
  app.onError((error, call) => {
    if (error instanceof Refusal) return call.json({ detail: error.message }, error.status as 400)
    console.error(`${call.req.method} ${call.req.path}`, error)
    return call.json({ error: systemError, detail: systemError.message }, 500)
  })

  return {
    fetch: (request) => app.fetch(request),
    sampleCode: () => codes.issue(samplePhone, 'login'),
    close: () => store.close(),
  }
}

const systemError = {
  code: 'E500',
  title: '服务异常',
  message: '服务遇到了一点问题，请稍后重试。',
  show_to_user: true,
}

/** The household that a first start brings, all or nothing. */
function openSampleAccount(context: Context): void {
  const { store, clock } = context
  const [year = '', month = ''] = clock.today().split('-')
  store.transaction(() => {
    const since = `${Number(year) - 5}-${month}-01`
    const { user, isNew } = findOrCreateUser(store, 'phone', samplePhone, { nick_name: '示例账户', since })
    if (isNew) fillSampleHousehold(context, user.id)
  })
}

function createApi(context: Context, badDays: BadDays): Hono {
  const { store } = context
  const api = new Hono()
  api.use(
    cors({
      origin: '*',
      allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
      maxAge: 600,
    }),
  )
  api.get('/health', (call) => call.json({ status: 'ok' }))
  api.route('/', badDays.routes)
  api.use(badDays.misbehave)
  api.use(async (call, next) => {
    call.set('userId', signedInUser(store, call.req.header('Authorization')))
    await next()
  })
  for (const area of areas) api.route('/', area(context))
  return api
}
