import { Hono, type Context as Call } from 'hono'
import type { Endpoint, PathParams } from '../../src/api/endpoint'
import type { Account } from '../accounts/account'
import { readSession, requireOperator, signedInUser } from '../accounts/users'
import { bookDueEntries } from '../books/dueEntries'
import { reportFault } from '../books/tryBooking'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import { parseBody } from '../input/body'
import { recordVisit } from '../operator/statistics'
import type { TaskRunner } from '../operator/taskRunner'
import { isDataFileError } from '../storage/dataFile'
import { withIdempotencyKey } from './idempotency'

/** The body with the names that the app sends, but unvalidated values. If it is an array, it is in the field `list`. */
type ReceivedBody<Sent> = Sent extends unknown[] ? { list?: unknown } : { [Name in keyof Sent]?: unknown }

/**
 * The data of a request: path ids and query parameters on one level (lists as texts with commas), and the unvalidated
 * body.
 */
type Received<Path extends string, Sent, Query> = { [Id in PathParams<Path>]: string } & {
  [Name in keyof Query]?: string
} & ([Sent] extends [never] ? object : { body: ReceivedBody<Sent> })

export type AppContext = Context & { tasks: TaskRunner }

/**
 * The second argument of handlers, which few need: the context, the URL under which the client reaches the backend,
 * the session, and the id of the client's phone.
 */
export type RequestContext = AppContext & { origin: string; session: string; phone: string }

type Handler = (received: never, requestContext: RequestContext) => unknown

export interface ServedEndpoint {
  endpoint: Endpoint
  forAnyone: boolean
  handler: Handler
  /** Slow work that changes nothing, done before the handler, which gets the result as `prepared`. */
  prepare?: (received: never, requestContext: RequestContext) => Promise<unknown>
}

/** Handles requests of signed-in users. The handler runs in a transaction. */
export const serve = <Path extends string, Sent, Query, Data>(
  endpoint: Endpoint<Path, Sent, Query, Data>,
  handler: (
    received: Received<Path, Sent, Query> & { account: Account },
    requestContext: RequestContext,
  ) => NoInfer<Data>,
): ServedEndpoint => ({ endpoint, forAnyone: false, handler })

/** Like `serve`, with slow work before the handler. Other requests are handled meanwhile. */
export const serveAfter = <Path extends string, Sent, Query, Data, Prepared>(
  endpoint: Endpoint<Path, Sent, Query, Data>,
  prepare: (
    received: Received<Path, Sent, Query> & { account: Account },
    requestContext: RequestContext,
  ) => Promise<Prepared>,
  handler: (
    received: Received<Path, Sent, Query> & { account: Account; prepared: Prepared },
    requestContext: RequestContext,
  ) => NoInfer<Data>,
): ServedEndpoint => ({ endpoint, forAnyone: false, handler, prepare })

/** Like `serve`, for endpoints that need no sign-in. */
export const serveAnyone = <Path extends string, Sent, Query, Data>(
  endpoint: Endpoint<Path, Sent, Query, Data>,
  handler: (
    received: Received<Path, Sent, Query> & { prepared: unknown },
    requestContext: RequestContext,
  ) => NoInfer<Data>,
  prepare?: (received: Received<Path, Sent, Query>, requestContext: RequestContext) => Promise<unknown>,
): ServedEndpoint => ({ endpoint, forAnyone: true, handler, prepare })

/** The response of a write that creates an entry; with an empty id if nothing was created. */
export const createdResponse = (entry?: { id: string }) => ({ id: entry?.id ?? '' })

/** Wraps the response in an envelope, which the app expects from some endpoints. */
export const inEnvelope = (served: ServedEndpoint): ServedEndpoint => ({
  ...served,
  handler: (...call) => ({ code: 0, data: served.handler(...call) ?? {} }),
})

/** For the operators' endpoints: rejects other users, and wraps the response in an envelope. */
export const forOperators = (served: ServedEndpoint): ServedEndpoint =>
  inEnvelope({
    ...served,
    handler(received: { account: Account }, requestContext) {
      requireOperator(received.account)
      return served.handler(received as never, requestContext)
    },
  })

/** Creates the routes of all endpoints. The first match wins, so fixed paths come before those with an id. */
export function createApiRoutes(served: ServedEndpoint[], context: AppContext): Hono {
  const routes = new Hono()
  const lines = new Map<string, ServedEndpoint>()
  for (const one of served) {
    const { method, path } = one.endpoint
    // "~" sorts after all letters, so paths with an id come last.
    const line = `${method} ${path.replace(/:\w+/g, '~')}`
    if (lines.has(line)) throw new Error(`${method} ${path} is served twice`)
    lines.set(line, one)
  }
  for (const [, one] of [...lines].sort(([line], [other]) => (line < other ? -1 : 1))) {
    const { method, path } = one.endpoint
    routes.on(method, path, async (call) => {
      const text = method === 'GET' ? '' : await call.req.text()
      const prepared = await prepare(one, context, call, text)
      const response = executeRequest(one, context, call, text, prepared)
      return call.body(response, 200, { 'Content-Type': 'application/json' })
    })
  }
  return routes
}

/** Reads a request and checks that the user may send it. */
function readRequest({ forAnyone }: ServedEndpoint, context: AppContext, call: Call, text: string) {
  const session = readSession(call.req.header('Authorization'))
  const user = forAnyone ? undefined : signedInUser(context, session)
  const account = user && context.accountOf(user)
  if (!forAnyone && !account) fail(401, '请先登录')
  const { origin, search } = new URL(call.req.url)
  const query = Object.entries(call.req.queries()).map(([name, values]) => [name, values.join(',')])
  const received = { ...Object.fromEntries(query), ...call.req.param(), body: parseBody(text), account }
  const phone = call.req.header('X-Install-Id') ?? ''
  return { received, requestContext: { ...context, origin, session, phone }, search }
}

async function prepare(
  served: ServedEndpoint,
  context: AppContext,
  call: Call,
  text: string,
): Promise<unknown> {
  if (!served.prepare) return undefined
  const { received, requestContext } = readRequest(served, context, call, text)
  if (received.account) bookDue(received.account)
  return served.prepare(received as never, requestContext)
}

/** Rejects a write that is based on outdated data, as another device has written since. */
function requireBaseVersion(account: Account, baseVersion: string | undefined) {
  if (baseVersion && baseVersion !== account.ledgerVersion()) fail(412, '刚刚有别的改动，请重试')
}

/**
 * Books entries that are due before the request reads the data. If the disk is full or a record is damaged, reading still
 * works.
 */
function bookDue(account: Account) {
  try {
    recordVisit(account)
    bookDueEntries(account)
  } catch (error) {
    if (isDataFileError(error)) console.error('What is due could not be stored:', error)
    else reportFault(account, 'an unknown record', error)
  }
}

/** Synchronous, so that no other request runs before the changes and the response are stored. */
function executeRequest(
  served: ServedEndpoint,
  context: AppContext,
  call: Call,
  text: string,
  prepared: unknown,
): string {
  const { endpoint, handler } = served
  const { received, requestContext, search } = readRequest(served, context, call, text)
  const { account } = received
  if (account) bookDue(account)
  const work = () => {
    const result = handler({ ...received, prepared } as never, requestContext)
    return JSON.stringify(result === undefined ? { success: true } : result)
  }

  const key = call.req.header('Idempotency-Key')
  const response = context.store.transaction(() => {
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
  return response
}
