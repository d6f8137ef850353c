import type { Context as Call } from 'hono'
import type { SignInCodes } from './signInCodes'
import type { Store } from './store'

declare module 'hono' {
  interface ContextVariableMap {
    /** Set for every call that carries a valid token. */
    userId: string | undefined
  }
}

export interface Clock {
  now(): Date
  /** The day in China as YYYY-MM-DD, or the day that the settings fixed. */
  today(): string
}

/** What every route file is handed. */
export interface Context {
  store: Store
  clock: Clock
  codes: SignInCodes
}

/** An answer that tells the user what to put right; thrown by `fail` and turned into a body by the app. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

export function fail(status: number, message: string): never {
  throw new Refusal(status, message)
}

/** The signed-in user of this call; without one the call ends with 401. */
export function userId(call: Call): string {
  return call.get('userId') ?? fail(401, '请先登录')
}

/**
 * The members of a JSON body; anything else is refused. Other calls run while it arrives: read it before the
 * records that it changes.
 */
export async function readBody(call: Call): Promise<Record<string, unknown>> {
  const body: unknown = await call.req.json().catch(() => undefined)
  if (typeof body !== 'object' || body === null || Array.isArray(body))
    fail(422, '请求内容不是有效的 JSON 对象')
  return body as Record<string, unknown>
}

const china = 8 * 60 * 60 * 1000

export function createClock(fixedDay?: string): Clock {
  const now = () => new Date()
  return {
    now,
    today: () => fixedDay ?? new Date(now().getTime() + china).toISOString().slice(0, 10),
  }
}
