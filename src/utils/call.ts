import type { Endpoint, RequestOf, ResponseOf, ResponseShape } from '@/api/endpoint'
import { statusOf } from '@/platform/http'
import type { BaseVersion } from './ledgerVersion'
import { invalidateQueries } from './queryCache'
import {
  request,
  showServerError,
  supportsIdempotencyKeys,
  showTransportError,
  type RequestOptions,
} from './request'
import { serverReason } from './toast'

export interface CallOptions extends Pick<
  RequestOptions,
  'owner' | 'errorDisplay' | 'timeout' | 'retryCount' | 'skipAuthHandler' | 'isPrefetch'
> {
  /** The idempotency key: a backend that supports keys stores the entry only once, however often it is sent. */
  key?: string
  /**
   * The ledger version that this write is based on. The backend rejects the write if another device has written
   * since. Cleared after a successful write, as that changes the version.
   */
  baseVersion?: BaseVersion
}

/** How long users wait for a button's response, in milliseconds. */
export const interactiveTimeout = 20_000
/** For calls that the user waits for and whose errors the caller shows itself. */
export const silentErrors = { errorDisplay: 'silent', timeout: interactiveTimeout } as const
/** For writes with many rows, which take longer. */
export const bulkTimeout = 60_000
/** For text recognition in pictures, which can take minutes. */
export const pictureReadingOptions = { errorDisplay: 'silent', timeout: 150_000 } as const
/** The message if pictures or files weren't read in time. It doesn't ask for others, as that wouldn't help. */
export const noResponseText = '还没有等到结果，请稍后重试'

type Arguments<E> =
  object extends RequestOf<E>
    ? [given?: RequestOf<E>, options?: CallOptions]
    : [given: RequestOf<E>, options?: CallOptions]

/**
 * Sends a request to the backend. Resolves to the response data, without its envelope. Rejects with the failed
 * response, or with a `TransportFailure` if there was none. Errors are shown to the user, unless `errorDisplay` is
 * "silent".
 */
export async function call<E extends Endpoint>(
  endpoint: E,
  ...[args, options = {}]: Arguments<E>
): Promise<ResponseOf<E>> {
  const { key, baseVersion, ...display } = options
  const { body, ...rest } = (args ?? {}) as Record<string, unknown>
  const { url, params } = addressOf(endpoint.path, rest)
  const isWrite = endpoint.method !== 'GET' && !endpoint.isReadOnly
  const isIdempotent = isWrite && key !== undefined && supportsIdempotencyKeys()
  const sent: RequestOptions = {
    url,
    params,
    method: endpoint.method,
    data: body,
    idempotent: endpoint.isReadOnly || isIdempotent,
    header: {
      ...(isIdempotent && { 'Idempotency-Key': key }),
      ...(isWrite && baseVersion?.version && { 'If-Ledger-State': baseVersion.version }),
    },
    ...display,
  }
  try {
    const response = unwrapResponse(endpoint.response, await request(sent), isWrite, sent)
    if (isWrite && baseVersion) baseVersion.version = undefined
    // Don't refetch queries about a deleted record, e.g. its history.
    const isDeletion = endpoint.method === 'DELETE' && endpoint.path.endsWith('/:id')
    if (isWrite) invalidateQueries(endpoint.path, body, isDeletion && rest.id)
    return response as ResponseOf<E>
  } catch (failure) {
    // Without a response, the write may have been stored. A 404 or a conflict means that another device has changed
    // the data. Either way, refetch.
    if (isWrite && (isOutcomeUnknown(failure) || isConflict(failure))) invalidateQueries(endpoint.path, body)
    throw failure
  }
}

/** Whether a write may or may not have been stored: there was no response, or a server error. */
export function isOutcomeUnknown(failure: unknown): boolean {
  const statusCode = statusOf(failure)
  return statusCode === undefined || statusCode >= 500
}

/** Whether the backend has already stored a different entry with this idempotency key. */
export function isIdempotencyKeyReused(failure: unknown): boolean {
  const { data } = (failure ?? {}) as { data?: { detail?: { key_taken?: boolean } } }
  return data?.detail?.key_taken === true
}

/** Whether another device has changed or deleted the record. */
const isConflict = (failure: unknown) => [404, 409, 410, 412].includes(statusOf(failure) ?? 0)

/** Fills the path's placeholders; the other parameters become the query. */
function addressOf(path: string, args: Record<string, unknown>) {
  const params = { ...args } as NonNullable<RequestOptions['params']>
  const url = path.replace(/:(\w+)/g, (_, name: string) => {
    const id = String(args[name] ?? '')
    delete params[name]
    // These values would change the URL's path.
    if (!id || id === '.' || id === '..') throw new TypeError(`"${id}" is no ${name} for ${path}`)
    return encodeURIComponent(id)
  })
  return { url, params }
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

/**
 * Returns the data of a response, which may be in an envelope with `data`. The endpoint's `ResponseShape` tells
 * envelopes from records that have a `data` or `code` field themselves.
 */
function unwrapResponse(mark: ResponseShape, body: unknown, isWrite: boolean, sent: RequestOptions): unknown {
  const isText = typeof body === 'string' && body !== ''
  // Plain text comes from a gateway or a captive portal, not from the backend.
  if (isText) throw failed({ errMsg: 'request:fail the answer is a text' }, sent)
  const code = isObject(body) ? body.code : undefined
  const refusal = { statusCode: 200, data: body }
  if (mark.enveloped && code !== 0) throw failed(refusal, sent)
  const envelope = isObject(body) && !Array.isArray(body) && 'data' in body ? body : undefined
  const isSealed = mark.enveloped || typeof envelope?.code === 'number'
  const [content, other] = isSealed ? [envelope?.data, body] : [body, envelope?.data]
  const isRefused = typeof code === 'number' ? code !== 0 : !isWrite && !envelope && hasOnlyReason(mark, body)
  const matched =
    matchResponse(mark, content) ??
    matchResponse(mark, other) ??
    (isRefused ? undefined : matchWithoutMember(mark, envelope?.data ?? body))
  if (matched !== undefined) return withDefaults(matched, mark.defaults)
  if (!isRefused && mark.optional && isEmpty(envelope ? envelope.data : content)) return null
  // The write succeeded, only its response is unexpected. An error would make the user save the entry again.
  if (!isRefused && isWrite) return mark.kind && content
  throw failed(refusal, sent)
}

/**
 * Whether a response contains a reason but none of the expected fields. That is an error, e.g. of a gateway, and mustn't
 * look like an empty list or a total of 0.
 */
const hasOnlyReason = ({ defaults }: ResponseShape, body: unknown) =>
  serverReason({ data: body }) !== '' && !Object.keys(defaults ?? {}).some((name) => name in Object(body))

/** Fills in fields that the backend omitted. */
function withDefaults(value: unknown, defaults: unknown): unknown {
  if (Array.isArray(defaults)) {
    const items: unknown[] = Array.isArray(value) ? value : []
    return defaults.length ? items.map((item) => withDefaults(item, defaults[0])) : items
  }
  if (!isObject(defaults)) return value ?? defaults
  const given = isObject(value) ? value : {}
  const filled = Object.entries(defaults).map(([name, each]) => [name, withDefaults(given[name], each)])
  return { ...given, ...Object.fromEntries(filled) }
}

const isEmpty = (value: unknown) =>
  value === null || value === undefined || value === '' || (isObject(value) && !Object.keys(value).length)

/** The part of a response that has the expected shape; undefined if there is none. */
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

/**
 * Returns the data of a response that omits even its member, e.g. a list that is empty, if that has a default. An
 * empty list may also be null. A list may also come without the record around it.
 */
function matchWithoutMember({ kind, member, defaults }: ResponseShape, body: unknown): unknown {
  if (!isObject(defaults)) return undefined
  if (kind === 'list') return body === null || isObject(body) ? [] : undefined
  if (!member) return undefined
  if (Array.isArray(body)) return Array.isArray(defaults[member]) ? { [member]: body } : undefined
  return isObject(body) && member in defaults ? body : undefined
}

interface FailedCall {
  errMsg?: string
  statusCode?: number
  data?: unknown
  _errorNotified?: boolean
}

/** Reports an unreadable response like any other error. */
function failed(failure: FailedCall, sent: RequestOptions): FailedCall {
  if (failure.errMsg !== undefined) {
    failure._errorNotified = showTransportError({ errMsg: failure.errMsg }, sent)
  } else if (sent.errorDisplay !== 'silent') {
    showServerError(failure.data, '请求失败')
    failure._errorNotified = true
  }
  return failure
}
