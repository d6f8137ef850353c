import type { Endpoint, RequestOf, ResponseOf, ResponseShape } from '@/api/endpoint'
import { statusOf } from '@/platform/http'
import type { BaseVersion } from './ledgerVersion'
import { invalidateQueries } from './queryCache'
import {
  request,
  showServerError,
  supportsIdempotencyKeys,
  tellTransportFailure,
  type RequestOptions,
} from './request'

export interface CallOptions extends Pick<
  RequestOptions,
  'errorDisplay' | 'timeout' | 'retryCount' | 'skipAuthHandler' | 'isPrefetch'
> {
  /** The idempotency key: however often the entry is sent, a backend that supports keys stores it once. */
  key?: string
  /** The ledger version that this write is based on: the service refuses it once others have written. For one call. */
  baseVersion?: BaseVersion
}

/** So long somebody looks at a button that waits for its answer, in milliseconds. */
export const interactiveTimeout = 20_000
/** For a call whose user waits, and hears from whoever makes it how it ended. */
export const silentErrors = { errorDisplay: 'silent', timeout: interactiveTimeout } as const
/** Many rows at once take longer, and their user knows. */
export const bulkTimeout = 60_000
/** For a call that has pictures read: on a busy day that takes minutes. */
export const pictureReadingOptions = { errorDisplay: 'silent', timeout: 150_000 } as const
/** Pictures whose reading got no answer are not to blame. */
export const pictureReadingTimeout = '还没有等到结果，请稍后重试'

type Arguments<E> =
  object extends RequestOf<E>
    ? [given?: RequestOf<E>, options?: CallOptions]
    : [given: RequestOf<E>, options?: CallOptions]

/**
 * The way to the backend. Resolves with what the endpoint promises, out of whatever envelope it came in; rejects with
 * the failed answer, or with a `TransportFailure` when none came. Unless `errorDisplay` says otherwise the user has
 * been told of a failure by then.
 */
export async function call<E extends Endpoint>(
  endpoint: E,
  ...[given, options = {}]: Arguments<E>
): Promise<ResponseOf<E>> {
  const { key, baseVersion, ...display } = options
  const { body, ...rest } = (given ?? {}) as Record<string, unknown>
  const { url, params } = addressOf(endpoint.path, rest)
  const isWrite = endpoint.method !== 'GET' && !endpoint.isReadOnly
  const isKept = isWrite && key !== undefined && supportsIdempotencyKeys()
  const question: RequestOptions = {
    url,
    params,
    method: endpoint.method,
    data: body,
    idempotent: endpoint.isReadOnly || isKept,
    header: {
      ...(isKept && { 'Idempotency-Key': key }),
      ...(isWrite && baseVersion?.version && { 'If-Ledger-State': baseVersion.version }),
    },
    ...display,
  }
  try {
    const answer = unwrapResponse(endpoint.response, await request(question), isWrite, question)
    if (isWrite && baseVersion) baseVersion.version = undefined
    // What lies below a record goes without it.
    const isDeletion = endpoint.method === 'DELETE' && endpoint.path.endsWith('/:id')
    if (isWrite) invalidateQueries(endpoint.path, body, isDeletion && rest.id)
    return answer as ResponseOf<E>
  } catch (failure) {
    // What got no answer may be stored all the same; and who was told "gone" shows books that others have changed.
    if (isWrite && (isOutcomeUnknown(failure) || isConflict(failure))) invalidateQueries(endpoint.path, body)
    throw failure
  }
}

/** A write that ended like this may be stored, or not: nobody knows. */
export function isOutcomeUnknown(failure: unknown): boolean {
  const statusCode = statusOf(failure)
  return statusCode === undefined || statusCode >= 500
}

/** The key of this write belongs to another one, which was stored under it. */
export function isIdempotencyKeyReused(failure: unknown): boolean {
  const { data } = (failure ?? {}) as { data?: { detail?: { key_taken?: boolean } } }
  return data?.detail?.key_taken === true
}

/** Others have changed what the write was about. */
const isConflict = (failure: unknown) => [404, 409, 410, 412].includes(statusOf(failure) ?? 0)

/** Ids fill the path, everything else is the query. */
function addressOf(path: string, given: Record<string, unknown>) {
  const params = { ...given } as NonNullable<RequestOptions['params']>
  const url = path.replace(/:(\w+)/g, (_, name: string) => {
    const id = String(given[name] ?? '')
    delete params[name]
    // These would lead to another address.
    if (!id || id === '.' || id === '..') throw new TypeError(`"${id}" is no ${name} for ${path}`)
    return encodeURIComponent(id)
  })
  return { url, params }
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

/** Bare or in an envelope with `data`; records with a `data` or `code` of their own are known by their mark. */
function unwrapResponse(
  mark: ResponseShape,
  body: unknown,
  isWrite: boolean,
  question: RequestOptions,
): unknown {
  const isText = typeof body === 'string' && body !== ''
  // A page of some network on the way, not a word of the backend.
  if (isText) throw failed({ errMsg: 'request:fail the answer is a text' }, question)
  const code = isObject(body) ? body.code : undefined
  const refusal = { statusCode: 200, data: body }
  if (mark.enveloped && code !== 0) throw failed(refusal, question)
  const envelope = isObject(body) && !Array.isArray(body) && 'data' in body ? body : undefined
  const isSealed = mark.enveloped || typeof envelope?.code === 'number'
  const [content, other] = isSealed ? [envelope?.data, body] : [body, envelope?.data]
  const found = matchResponse(mark, content) ?? matchResponse(mark, other)
  if (found !== undefined) return found
  const isRefused = typeof code === 'number' && code !== 0
  if (!isRefused && mark.optional && isNothing(content)) return null
  // Whoever took it for a failure would book it twice.
  if (!isRefused && isWrite) return mark.kind && content
  throw failed(refusal, question)
}

const isNothing = (value: unknown) =>
  value === null || value === undefined || value === '' || (isObject(value) && !Object.keys(value).length)

/** What the mark promises, or undefined when this isn't it. */
export function matchResponse({ kind, member }: ResponseShape, body: unknown): unknown {
  if (kind === 'list') {
    if (Array.isArray(body)) return body
    const inner = member && isObject(body) ? body[member] : undefined
    return Array.isArray(inner) ? inner : undefined
  }
  if (kind !== 'record' || !isObject(body) || Array.isArray(body)) return undefined
  if (member) return member in body ? body : undefined
  const isError = typeof body.code === 'number' && body.code !== 0
  return isError || (typeof body.code === 'number' && 'data' in body) ? undefined : body
}

interface Failed {
  errMsg?: string
  statusCode?: number
  data?: unknown
  _errorNotified?: boolean
}

/** What no answer can be read from is told like any other failure. */
function failed(failure: Failed, question: RequestOptions): Failed {
  if (failure.errMsg !== undefined) {
    failure._errorNotified = tellTransportFailure({ errMsg: failure.errMsg }, question)
  } else if (question.errorDisplay !== 'silent') {
    showServerError(failure.data, '请求失败')
    failure._errorNotified = true
  }
  return failure
}
