import { API_BASE_URL } from '@/config'
import { emitEvent } from '@/platform/events'
import { phoneHost } from '@/platform/host'
import { httpRequest, type HttpFailure, type HttpResponse } from '@/platform/http'
import { getStoredUserId, getToken } from './credentials'
import { invalidatesAnalysisData, isWrite, markAnalysisDataChanged } from './dataInvalidation'
import { getDeviceHeaders } from './device'
import {
  isSystemErrorCode,
  showClientErrorModal,
  showClientErrorToast,
  showSystemErrorModal,
  type SystemError,
} from './errorCode'
import { ledgerVersion, trackLedgerVersion } from './ledgerVersion'
import { syncServerClock } from './serviceDay'
import { messageOf, showError } from './toast'

export interface RequestOptions {
  /** A path below the API's URL, or a complete URL. */
  url: string
  method?: string
  /** The query parameters of a GET, or the JSON body of other methods. */
  data?: unknown
  /** A list is sent as several parameters with the same name. */
  params?: Record<string, string | number | boolean | string[] | null | undefined>
  header?: Record<string, string>
  /** In milliseconds, for all attempts together. */
  timeout?: number
  retryCount?: number | null
  /** A write that is safe to repeat, so it is retried like a read. */
  idempotent?: boolean
  /** The id of the user who saves. The request isn't sent if somebody else has signed in since. */
  owner?: string
  errorDisplay?: 'silent' | 'toast' | 'modal'
  hideErrorToast?: boolean
  /** For sign-in requests, which handle a 401 themselves. */
  skipAuthHandler?: boolean
  /** A prefetch: no user waits for the response yet. */
  isPrefetch?: boolean
}

/** The error of a request without a response. */
export interface TransportFailure extends HttpFailure {
  /** The user has been told about the error. */
  _errorNotified?: boolean
}

interface ServerError extends SystemError {
  show_to_user?: boolean
}

interface ServerErrorBody {
  error?: ServerError
  detail?: string | (string | { msg?: string })[] | (ServerError & { detail?: string; error?: string })
  message?: string
}

/** Set by the user store, so that this module needn't import it. */
interface Session {
  isLoggedIn: () => boolean
  signOut: () => void
}

let session: Session = { isLoggedIn: () => Boolean(getToken()), signOut: () => {} }
/** Incremented at each sign-in and sign-out, so that responses to the former user are ignored. */
let sessionNumber = 0

export function connectSession(functions: Session): void {
  session = functions
}

export function beginSession(): void {
  sessionNumber += 1
  ledgerVersion.latest = ledgerVersion.handled = undefined
}

/** Whether the backend has announced that it supports idempotency keys. */
let supportsKeys = false
export const supportsIdempotencyKeys = () => supportsKeys

/** Whether there is no connection. Checked before a write, so that the user needn't wonder whether it was stored. */
export async function isOffline(): Promise<boolean> {
  if (phoneHost().networkType() !== 'none') return false
  // A backend on the user's own machine is reachable without a network.
  const health = { url: `${API_BASE_URL}/health`, timeout: 2000 }
  return httpRequest(health).then(
    () => false,
    () => true,
  )
}

const defaultTimeout = 60_000
const backOffStep = 500
const retriedStatuses = [502, 503, 504]
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Sends a request to the backend. Resolves to the response body; rejects with the failed response or a
 * `TransportFailure`.
 */
export async function request<T = unknown>(options: RequestOptions): Promise<T> {
  // Read from the device's storage, like the token: another window may have signed in as somebody else.
  const user = getStoredUserId()
  if (options.owner && user && user !== options.owner) throw outdated
  const currentSession = sessionNumber
  const isCurrent = () => currentSession === sessionNumber
  const call = {
    url: addressOf(options),
    method: options.method ?? 'GET',
    headers: headersOf(options),
    data: options.data,
    isPrefetch: options.isPrefetch,
  }
  // Requests without a token, e.g. a sign-in, don't depend on the session.
  const isOutdated = () => !isCurrent() && 'Authorization' in call.headers
  const retries = options.retryCount ?? (isWrite(options.method) && !options.idempotent ? 0 : 3)
  const endsAt = performance.now() + (options.timeout ?? defaultTimeout)

  for (let attempt = 0; ; attempt++) {
    const timeout = endsAt - performance.now()
    const outcome = await httpRequest({ ...call, timeout }).catch((failure: TransportFailure) => failure)
    if (isOutdated()) throw outdated
    const response = 'statusCode' in outcome ? outcome : undefined
    // Only trust the headers of successful responses: an error page may come from a gateway.
    if (response && response.statusCode < 300 && call.url.startsWith(API_BASE_URL)) {
      supportsKeys = response.headers['idempotency-keys'] === 'kept'
      syncServerClock(response.headers.date)
      trackLedgerVersion(response.headers['ledger-state'])
    }
    if (response && !retriedStatuses.includes(response.statusCode))
      return readResponse<T>(response, options, isCurrent())
    const delay = backOffStep * (attempt + 1)
    if (attempt < retries && performance.now() + delay < endsAt) {
      const kind = response ? 'Server' : 'Network'
      console.warn(
        `[Request] ${kind} failure: ${options.url}, retry ${attempt + 1}/${retries} in ${delay} ms`,
      )
      await wait(delay)
      if (isOutdated()) throw outdated
      continue
    }
    if (retries > 0) console.error('[Request] Failed after retries:', outcome)
    if (response) return readResponse<T>(response, options, isCurrent())
    const failure = outcome as TransportFailure
    if (showTransportError(failure, options)) failure._errorNotified = true
    throw failure
  }
}

/** The user has signed in or out since the request, or the save that it belongs to, began. This error isn't shown. */
const outdated: Readonly<TransportFailure> = Object.freeze({
  errMsg: 'request:fail another session has begun',
  _errorNotified: true,
})

function addressOf({ url, params = {} }: RequestOptions): string {
  const base = url.startsWith('http') ? url : `${API_BASE_URL}${url.startsWith('/') ? '' : '/'}${url}`
  const query = Object.entries(params)
    .flatMap(([name, value]) => (Array.isArray(value) ? value : [value]).map((one) => [name, one] as const))
    .filter((pair): pair is [string, string | number | boolean] => pair[1] !== undefined && pair[1] !== null)
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`)
    .join('&')
  return query ? `${base}${base.includes('?') ? '&' : '?'}${query}` : base
}

function headersOf({ header }: RequestOptions): Record<string, string> {
  const token = getToken()
  return {
    'Content-Type': 'application/json',
    ...header,
    'X-Client-Caps': 'gold',
    ...systemHeaders(),
    ...getDeviceHeaders(),
    ...(token && { Authorization: `Bearer ${token}` }),
  }
}

/** Some phones have Chinese model names, which headers can't contain: encodes them as in URLs. */
const asHeader = (text: string) => text.replace(/[^ -~]+/g, encodeURIComponent)

function systemHeaders(): Record<string, string> {
  try {
    const { model, system, appVersion, platform } = phoneHost().systemInfo()
    const reported = {
      'X-Device-Model': model,
      'X-Device-System': system,
      'X-App-Version': appVersion,
      'X-App-Platform': platform,
    }
    return Object.fromEntries(
      Object.entries(reported).flatMap(([name, value]) => (value ? [[name, asHeader(value)]] : [])),
    )
  } catch {
    return {}
  }
}

/** Returns whether the error was shown. */
export function showTransportError(failure: TransportFailure, options: RequestOptions): boolean {
  const isTimeout = /timeout/i.test(failure.errMsg)
  const code = isTimeout ? 'E902' : 'E901'
  const display = displayOf(options, isTimeout)
  if (display === 'modal') return showClientErrorModal(code)
  if (display === 'toast') return showClientErrorToast(code)
  console.warn('[Request] 静默请求网络失败，不打扰用户:', options.url, failure.errMsg)
  return false
}

function displayOf(options: RequestOptions, isTimeout: boolean): 'silent' | 'toast' | 'modal' {
  const { errorDisplay, hideErrorToast, method, idempotent } = options
  if (errorDisplay === 'modal' || errorDisplay === 'toast') return errorDisplay
  if (errorDisplay && errorDisplay !== 'silent') {
    console.warn('[Request] errorDisplay 取值非法，已按默认档处理:', errorDisplay)
  }
  if (errorDisplay === 'silent' || hideErrorToast) return 'silent'
  // The write may have been stored, so show a dialog: a toast could be missed.
  return isTimeout && method?.toUpperCase() === 'POST' && !idempotent ? 'modal' : 'toast'
}

function readResponse<T>(response: HttpResponse, options: RequestOptions, isCurrent: boolean): T {
  const { statusCode, data } = response
  if (statusCode >= 200 && statusCode < 300) {
    if (invalidatesAnalysisData(options.method, options.url, options.data)) markAnalysisDataChanged()
    return data as T
  }
  if (statusCode === 401) {
    if (!options.skipAuthHandler && isCurrent) expireSession()
    throw response
  }
  const isSilent = options.errorDisplay === 'silent' || options.hideErrorToast
  if (!isSilent) showServerError(data, statusCode === 403 ? '权限不足' : '请求失败')
  throw response
}

/** Signs out, but keeps the pages below the sign-in page, so that the user can return to them. */
export function expireSession(): void {
  const wasLoggedIn = session.isLoggedIn()
  session.signOut()
  emitEvent('auth:expired', { wasLoggedIn })
}

/** The error in a response if it has a code, e.g. "E512". */
export function systemErrorOf(body: unknown): ServerError | undefined {
  const { error, detail } = (body ?? {}) as ServerErrorBody
  const found = [error, detail as ServerError | undefined].find((reason) => isSystemErrorCode(reason?.code))
  return found && { ...found, message: messageOf(found.message) }
}

export function showServerError(body: unknown, fallback: string): void {
  const { detail, message } = (body ?? {}) as ServerErrorBody
  const systemError = systemErrorOf(body)
  if (!systemError) showError(messageOf(detail ?? message), fallback)
  else if (systemError.show_to_user !== false) showSystemErrorModal(systemError)
  else {
    console.warn('[Request] 内部接口错误（不展示给用户）:', systemError.code, systemError.title, detail)
  }
}
