import { Hono, type Context as Call } from 'hono'
import type { Endpoint, PathParams } from '../../src/api/endpoint'
import type { Account } from '../accounts/account'
import { readSession, requireOperator, signedInUser } from '../accounts/users'
import { bookDueEntries } from '../books/due'
import { settlePending } from '../books/trades/pending'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import { parseBody, type Body } from '../input/body'
import { recordVisit } from '../operator/statistics'
import type { TaskRunner } from '../operator/taskRunner'
import { isOfDataFile } from '../storage/dataFile'
import { withIdempotencyKey } from './idempotency'

/**
 * What arrived with a call: path ids and query side by side, a list as one text with commas, and a body that nobody has
 * checked yet.
 */
type Received<Path extends string, Sent, Query> = { [Id in PathParams<Path>]: string } & {
  [Name in keyof Query]?: string
} & ([Sent] extends [never] ? object : { body: Body })

/** All parts of the backend. */
export type AppContext = Context & { tasks: TaskRunner }

/**
 * What few handlers need: the parts of the backend, its address as the caller knows it, the caller's session, and the
 * caller's phone as it names itself.
 */
export type RequestContext = AppContext & { origin: string; session: string; phone: string }

type Handler = (received: never, around: RequestContext) => unknown

/** An endpoint with what answers it. */
export interface ServedEndpoint {
  endpoint: Endpoint
  forAnyone: boolean
  handler: Handler
  /** Work that takes its time and changes nothing; the handler finds it as `prepared`. */
  prepare?: (received: never, around: RequestContext) => Promise<unknown>
}

/** Answers an endpoint for the signed-in user. What it changes is stored whole, or not at all when it throws. */
export const serve = <Path extends string, Sent, Query, Answer>(
  endpoint: Endpoint<Path, Sent, Query, Answer>,
  handler: (
    received: Received<Path, Sent, Query> & { account: Account },
    around: RequestContext,
  ) => NoInfer<Answer>,
): ServedEndpoint => ({ endpoint, forAnyone: false, handler })

/** The same where something takes its time first. Other calls are answered meanwhile. */
export const serveAfter = <Path extends string, Sent, Query, Answer, Prepared>(
  endpoint: Endpoint<Path, Sent, Query, Answer>,
  prepare: (
    received: Received<Path, Sent, Query> & { account: Account },
    around: RequestContext,
  ) => Promise<Prepared>,
  handler: (
    received: Received<Path, Sent, Query> & { account: Account; prepared: Prepared },
    around: RequestContext,
  ) => NoInfer<Answer>,
): ServedEndpoint => ({ endpoint, forAnyone: false, handler, prepare })

/** The same for the few calls that need nobody to be signed in. */
export const serveAnyone = <Path extends string, Sent, Query, Answer>(
  endpoint: Endpoint<Path, Sent, Query, Answer>,
  handler: (received: Received<Path, Sent, Query>, around: RequestContext) => NoInfer<Answer>,
  prepare?: (received: Received<Path, Sent, Query>, around: RequestContext) => Promise<unknown>,
): ServedEndpoint => ({ endpoint, forAnyone: true, handler, prepare })

/** The answer of a write that adds an entry; nothing when there was nothing to add. */
export const createdResponse = (entry?: { id: string }) => ({ id: entry?.id ?? '' })

/** The hosted service answers some calls in an envelope, and so does this one. */
export const inEnvelope = (served: ServedEndpoint): ServedEndpoint => ({
  ...served,
  handler: (...call) => ({ code: 0, data: served.handler(...call) ?? {} }),
})

/** Calls of those who run the service: everybody else is refused, and each answer comes in an envelope. */
export const forOperators = (served: ServedEndpoint): ServedEndpoint =>
  inEnvelope({
    ...served,
    handler(received: { account: Account }, around) {
      requireOperator(received.account)
      return served.handler(received as never, around)
    },
  })

/** The routes of all endpoints. The first that matches wins, so fixed paths come before those with an id. */
export function createApiRoutes(served: ServedEndpoint[], context: AppContext): Hono {
  const routes = new Hono()
  const lines = new Map<string, ServedEndpoint>()
  for (const one of served) {
    const { method, path } = one.endpoint
    // "~" stands behind every letter.
    const line = `${method} ${path.replace(/:\w+/g, '~')}`
    if (lines.has(line)) throw new Error(`${method} ${path} is served twice`)
    lines.set(line, one)
  }
  for (const [, one] of [...lines].sort(([line], [other]) => (line < other ? -1 : 1))) {
    const { method, path } = one.endpoint
    routes.on(method, path, async (call) => {
      const text = method === 'GET' ? '' : await call.req.text()
      const prepared = await prepare(one, context, call, text)
      const found = answer(one, context, call, text, prepared)
      return call.body(found, 200, { 'Content-Type': 'application/json' })
    })
  }
  return routes
}

/** What a call brings, from a caller who may ask for it. */
function receive({ forAnyone }: ServedEndpoint, context: AppContext, call: Call, text: string) {
  const session = readSession(call.req.header('Authorization'))
  const user = forAnyone ? undefined : signedInUser(context, session)
  const account = user && context.accountOf(user)
  if (!forAnyone && !account) fail(401, '请先登录')
  const { origin, search } = new URL(call.req.url)
  const query = Object.entries(call.req.queries()).map(([name, values]) => [name, values.join(',')])
  const received = { ...Object.fromEntries(query), ...call.req.param(), body: parseBody(text), account }
  const phone = call.req.header('X-Install-Id') ?? ''
  return { received, around: { ...context, origin, session, phone }, search }
}

async function prepare(
  served: ServedEndpoint,
  context: AppContext,
  call: Call,
  text: string,
): Promise<unknown> {
  if (!served.prepare) return undefined
  const { received, around } = receive(served, context, call, text)
  return served.prepare(received as never, around)
}

/** What was worked out from the books as they were doesn't go over what others have written since. */
function requireBaseVersion(account: Account, baseVersion: string | undefined) {
  if (baseVersion && baseVersion !== account.ledgerVersion()) fail(412, '刚刚有别的改动，请重试')
}

/** What is due is booked before anybody reads the books. A file that takes nothing more keeps nobody from reading them. */
function catchUp(account: Account) {
  try {
    recordVisit(account)
    settlePending(account)
    bookDueEntries(account)
  } catch (error) {
    if (!isOfDataFile(error)) throw error
    console.error('What is due could not be stored:', error)
  }
}

/** From here on nothing waits: no other call runs until what this one changed is stored with its answer. */
function answer(
  served: ServedEndpoint,
  context: AppContext,
  call: Call,
  text: string,
  prepared: unknown,
): string {
  const { endpoint, handler } = served
  const { received, around, search } = receive(served, context, call, text)
  const { account } = received
  if (account) catchUp(account)
  const work = () => {
    const found = handler({ ...received, prepared } as never, around)
    return JSON.stringify(found === undefined ? { success: true } : found)
  }

  const key = call.req.header('Idempotency-Key')
  const found = context.store.transaction(() => {
    if (!account || endpoint.method === 'GET' || endpoint.isReadOnly) return work()
    const line = `${endpoint.method} ${call.req.path}`
    const change = () => {
      requireBaseVersion(account, call.req.header('If-Ledger-State'))
      return work()
    }
    return key === undefined
      ? change()
      : withIdempotencyKey(account, { key, line, content: `${search}\n${text}` }, change)
  })
  if (account) call.header('Ledger-State', account.ledgerVersion())
  return found
}
