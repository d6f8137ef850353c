import { Hono, type MiddlewareHandler } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { checkHealth } from '../src/api/account'
import { createPasswordLimiter } from './accounts/attemptLimiter'
import { openAccounts } from './accounts/openAccounts'
import { createSignInCodes } from './accounts/signInCodes'
import { findByIdentity, openNewAccount, operatorPhone, samplePhone, userOf } from './accounts/users'
import { completeThreads } from './books/feedback/threads'
import { countMovedDueDays } from './books/insurance/dueDays'
import type { Context } from './context'
import { exportFiles } from './files/exportFiles'
import { policyFiles } from './files/policyFiles'
import { uploads } from './files/uploads'
import { readBadDays, type BadDays } from './http/badDays'
import { deleteOldResponses } from './http/idempotency'
import { createApiRoutes, type AppContext } from './http/serve'
import { serveApp } from './http/serveApp'
import { ApiError, fail } from './input/apiError'
import type { SendMail } from './mail/mail'
import { createClock } from './market/clock'
import { createTaskRunner } from './operator/taskRunner'
import { publishFirstVersions } from './operator/versions'
import { createPictureReader } from './pictures/pictureReader'
import { served } from './routes/index'
import { fillOperatorPortfolio, fillSampleHousehold } from './sample/sample'
import type { StoredUser } from './schema/account'
import { claimDataFile, explained, isDiskFull } from './storage/dataFile'
import { openStore } from './storage/store'
import { webSignInPage } from './webSignIn/page'
import { createScenes } from './webSignIn/scenes'

export interface BackendOptions {
  /** The data file, or ":memory:". */
  file: string
  /** Replaces the random sign-in codes. */
  loginCode?: string
  /** A fixed date as YYYY-MM-DD. */
  today?: string
  /** The folder of the built app, which is served beside the API. */
  appFolder?: string
  /** Creates the sample account if it doesn't exist yet. */
  sampleAccount?: boolean
  /** Simulated faults, see http/badDays.ts. */
  badDays?: string
  /** Allows changing the simulated faults over HTTP. Only for tests, as anyone who reaches the port could use it. */
  isTest?: boolean
  log?: (line: string) => void
  /** Sends mail. If missing, sign-in codes are printed in the terminal, and exports are downloaded in the app. */
  sendMail?: SendMail
}

export interface Backend {
  fetch(request: Request): Response | Promise<Response>
  /** Creates a sign-in code for the sample account. */
  sampleCode(): string
  /** Creates a sign-in code for the operators' sample account. */
  operatorCode(): string
  /** Starts the scheduled tasks that are due; called every minute. */
  runDueTasks(): void
  close(): void
}

export function createBackend(options: BackendOptions): Backend {
  const giveUpClaim = claimDataFile(options.file)
  const store = openStore(options.file)
  const clock = createClock(options.today)
  const { log = () => {} } = options
  let isClosed = false
  // After closing, the promise never resolves, as its caller would write to the closed store.
  const sendMail: SendMail | undefined =
    options.sendMail &&
    ((letter) => options.sendMail!(letter).finally(() => isClosed && new Promise(() => {})))
  const codes = createSignInCodes({ clock, log, sendMail, fixedCode: options.loginCode })
  const passwordLimiter = createPasswordLimiter(clock)
  const scenes = createScenes(clock)
  const accountOf = openAccounts(store, clock)
  const pictures = createPictureReader()
  const context: Context = { store, clock, codes, passwordLimiter, scenes, accountOf, sendMail, pictures }
  const tasks = explained(options.file, () => createTaskRunner(context))
  const badDays = readBadDays(options.badDays)
  explained(options.file, () => {
    deleteOldResponses(context)
    publishFirstVersions(context)
    completeThreads(context)
    countMovedDueDays(context)
    if (!options.sampleAccount) return
    openSampleAccount(context)
    openOperatorAccount(context)
  })

  const app = new Hono()
  app.use(rejectOtherPages)
  app.use(bodyLimit({ maxSize: maxBodySize, onError: () => fail(413, '内容太大，无法提交') }))
  app.use('/api/*', compressForProxies)
  app.get('/health', (call) => call.json({ status: 'ok' }))
  app.route('/api/v1', createApi({ ...context, tasks }, badDays, options.isTest))
  app.all('/api/*', (call) => call.json({ detail: '接口不存在' }, 404))
  app.route('/web-login', webSignInPage(context))
  if (options.appFolder) app.route('/', serveApp(options.appFolder))
  app.notFound((call) => call.json({ detail: '页面不存在' }, 404))
  app.onError((error, call) => {
    if (error instanceof ApiError) {
      const { detail, message, status, headers } = error
      return call.json({ detail: detail ? { message, ...detail } : message }, status as 400, headers)
    }
    if (isDiskFull(error)) return call.json({ detail: '磁盘已满，没有保存。请腾出空间后重试' }, 422)
    // The backend was closed while this request was running.
    if (isClosed) return call.json({ detail: '服务已关闭' }, 503)
    // The client has cancelled the request, e.g. an upload: nobody receives this response.
    if (call.req.raw.signal.aborted) return call.body(null, 400)
    console.error(`${call.req.method} ${call.req.path}`, error)
    return call.json({ error: systemError, detail: systemError.message }, 500)
  })

  return {
    fetch: (request) => app.fetch(request),
    sampleCode: () => codes.createCode(samplePhone, 'login'),
    operatorCode: () => codes.createCode(operatorPhone, 'login'),
    runDueTasks() {
      store.completeFile()
      tasks.runDue()
    },
    close() {
      isClosed = true
      tasks.close()
      pictures.close()
      store.close()
      giveUpClaim()
    },
  }
}

const shrink = compress()
/**
 * For clients on the same machine, compressing takes longer than it saves. So responses are compressed only for
 * proxies, and for browsers that save data.
 */
const compressForProxies: MiddlewareHandler = (call, next) => {
  const isWanted = ['X-Forwarded-For', 'Forwarded', 'Save-Data'].some((name) => call.req.header(name))
  return isWanted ? shrink(call, next) : next()
}

const systemError = {
  code: 'E500',
  title: '服务异常',
  message: '服务遇到了一点问题，请稍后重试。',
  show_to_user: true,
}

/** Creates the sample account, completely or not at all. */
function openSampleAccount(context: Context): void {
  if (findByIdentity(context, 'phone', samplePhone)) return
  const profile = { nick_name: '示例账户', since: yearsAgo(context, 5) }
  context.store.transaction(() => fillSampleHousehold(openNewAccount(context, 'phone', samplePhone, profile)))
}

/** Creates the sample account for operators, with a few holdings. */
function openOperatorAccount(context: Context): void {
  // If an operator exists, don't create another one: somebody else may own the sample number by now.
  if (context.store.listAll<StoredUser>('users').some(({ role }) => role === 'admin')) return
  const existing = findByIdentity(context, 'phone', operatorPhone)
  // An account that was created with this number before the operators' console existed becomes an operator.
  if (existing) return existing.put('users', existing.id, { ...userOf(existing), role: 'admin' })
  const profile = { nick_name: '示例运营', since: yearsAgo(context, 2), role: 'admin' }
  context.store.transaction(() =>
    fillOperatorPortfolio(openNewAccount(context, 'phone', operatorPhone, profile)),
  )
}

function yearsAgo({ clock }: Context, count: number): string {
  const [year, month] = clock.today().split('-')
  return `${Number(year) - count}-${month}-01`
}

/** In bytes; more than the largest accepted file. Protects the server's memory from unauthenticated requests. */
const maxBodySize = 32 * 1024 * 1024

const ownHosts = ['127.0.0.1', 'localhost', '[::1]']

/**
 * Rejects requests of other web pages in the same browser, including those whose host name points to this machine.
 */
const rejectOtherPages: MiddlewareHandler = (call, next) => {
  const { hostname, origin, pathname } = new URL(call.req.url)
  // The legal documents are in a sandbox, so requests for their files may have the origin "null".
  const caller = pathname.startsWith('/legal/') ? origin : (call.req.header('Origin') ?? origin)
  if (!ownHosts.includes(hostname) || caller !== origin) fail(403, '只有本机打开的 Velmora 可以访问')
  return next()
}

function createApi(context: AppContext, badDays: BadDays, isTest = false): Hono {
  const api = new Hono()
  api.use(async (call, next) => {
    call.header('Idempotency-Keys', 'kept')
    // The app derives today's date from this header.
    call.header('Date', context.clock.now().toUTCString())
    // Otherwise, the browser would keep financial data on disk after signing out.
    call.header('Cache-Control', 'no-store')
    await next()
  })
  api.get(checkHealth.path, (call) => call.json({ status: 'ok' }))
  if (isTest) api.route('/', badDays.routes)
  api.use(badDays.simulateFaults)
  api.route('/', uploads(context))
  api.route('/', policyFiles(context))
  api.route('/', exportFiles(context))
  api.route('/', createApiRoutes(served, context))
  return api
}
