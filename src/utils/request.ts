import { API_BASE_URL } from '@/config'
import { emitEvent } from '@/platform/events'
import { phoneHost } from '@/platform/host'
import { httpRequest, type HttpFailure, type HttpResponse } from '@/platform/http'
import { getToken } from './credentials'
import { invalidatesAnalysisData, isWrite, markAnalysisDataChanged } from './dataInvalidation'
import { getDeviceHeaders } from './device'
import {
  isSystemErrorCode,
  showClientErrorModal,
  showClientErrorToast,
  showSystemErrorModal,
} from './errorCode'
import { ledgerVersion, trackLedgerVersion } from './ledgerVersion'
import { syncServerClock } from './serviceDay'
import { messageOf, showError } from './toast'

export interface RequestOptions {
  /** A path under the API base, or a whole address. */
  url: string
  method?: string
  /** Query parameters of a GET, the JSON body of any other method. */
  data?: unknown
  /** A list goes as so many pairs of one name. */
  params?: Record<string, string | number | boolean | string[] | null | undefined>
  header?: Record<string, string>
  /** How long its user waits, in milliseconds: for all attempts together. */
  timeout?: number
  retryCount?: number | null
  /** A write that may be repeated: it is retried like a read. */
  idempotent?: boolean
  errorDisplay?: 'silent' | 'toast' | 'modal'
  hideErrorToast?: boolean
  /** The sign-in calls take their own 401. */
  skipAuthHandler?: boolean
  /** Nobody waits for the answer yet. */
  isPrefetch?: boolean
}

/** What a call without an answer rejects with. */
export interface TransportFailure extends HttpFailure {
  /** The user has been told. */
  _errorNotified?: boolean
}

interface ServerError {
  code?: unknown
  title?: string
  message?: string
  show_to_user?: boolean
}

/** The body of a failed answer. */
interface ServerErrorBody {
  error?: ServerError
  detail?: string | (string | { msg?: string })[] | (ServerError & { detail?: string; error?: string })
  message?: string
}

/** What the user store hands over: requests know nothing else of who is signed in. */
interface Session {
  isLoggedIn: () => boolean
  signOut: () => void
}

let session: Session = { isLoggedIn: () => Boolean(getToken()), signOut: () => {} }
/** Raised by every sign-in and sign-out: what was asked before is no answer for whoever is here now. */
let sessionNumber = 0

export function connectSession(functions: Session): void {
  session = functions
}

export function beginSession(): void {
  sessionNumber += 1
  ledgerVersion.latest = ledgerVersion.handled = undefined
}

/** The backend has said that it stores an entry once, however often it is sent under one key. */
let supportsKeys = false
export const supportsIdempotencyKeys = () => supportsKeys

/** The phone has no network, and nothing goes out: what is not even tried needs no doubt about its end. */
export async function isOffline(): Promise<boolean> {
  if (phoneHost().networkType() !== 'none') return false
  // A backend on the same machine needs none.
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

/** The road to the backend: resolves with the answer's body, rejects with the failed answer or a `TransportFailure`. */
export async function request<T = unknown>(options: RequestOptions): Promise<T> {
  const mine = sessionNumber
  const isCurrent = () => mine === sessionNumber
  const call = {
    url: addressOf(options),
    method: options.method ?? 'GET',
    headers: headersOf(options),
    data: options.data,
    isPrefetch: options.isPrefetch,
  }
  // A call without a token, such as a sign-in, belongs to no session that could end.
  const isOutdated = () => !isCurrent() && 'Authorization' in call.headers
  const retries = options.retryCount ?? (isWrite(options.method) && !options.idempotent ? 0 : 3)
  const endsAt = performance.now() + (options.timeout ?? defaultTimeout)

  for (let attempt = 0; ; attempt++) {
    const timeout = endsAt - performance.now()
    const outcome = await httpRequest({ ...call, timeout }).catch((failure: TransportFailure) => failure)
    if (isOutdated()) throw outdated
    const answer = 'statusCode' in outcome ? outcome : undefined
    // An error page of a gateway on the way says nothing of the backend.
    if (answer && answer.statusCode < 300 && call.url.startsWith(API_BASE_URL)) {
      supportsKeys = answer.headers['idempotency-keys'] === 'kept'
      syncServerClock(answer.headers.date)
      trackLedgerVersion(answer.headers['ledger-state'])
    }
    if (answer && !retriedStatuses.includes(answer.statusCode)) return settle<T>(answer, options, isCurrent())
    const delay = backOffStep * (attempt + 1)
    if (attempt < retries && performance.now() + delay < endsAt) {
      const kind = answer ? 'Server' : 'Network'
      console.warn(
        `[Request] ${kind} failure: ${options.url}, retry ${attempt + 1}/${retries} in ${delay} ms`,
      )
      await wait(delay)
      if (isOutdated()) throw outdated
      continue
    }
    if (retries > 0) console.error('[Request] Failed after retries:', outcome)
    if (answer) return settle<T>(answer, options, isCurrent())
    const failure = outcome as TransportFailure
    if (tellTransportFailure(failure, options)) failure._errorNotified = true
    throw failure
  }
}

/** Nobody waits for this answer any more, so nobody tells of it. */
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
      Object.entries(reported).filter((pair): pair is [string, string] => Boolean(pair[1])),
    )
  } catch {
    return {}
  }
}

/** True when the user was told. */
export function tellTransportFailure(failure: TransportFailure, options: RequestOptions): boolean {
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
  // Such a write may have been stored: a passing message would be missed.
  return isTimeout && method?.toUpperCase() === 'POST' && !idempotent ? 'modal' : 'toast'
}

function settle<T>(answer: HttpResponse, options: RequestOptions, isCurrent: boolean): T {
  const { statusCode, data } = answer
  if (statusCode >= 200 && statusCode < 300) {
    if (invalidatesAnalysisData(options.method, options.url, options.data)) markAnalysisDataChanged()
    return data as T
  }
  if (statusCode === 401) {
    if (!options.skipAuthHandler && isCurrent) expire()
    throw answer
  }
  const isSilent = options.errorDisplay === 'silent' || options.hideErrorToast
  if (!isSilent) showServerError(data, statusCode === 403 ? '权限不足' : '请求失败')
  throw answer
}

function expire(): void {
  const wasLoggedIn = session.isLoggedIn()
  session.signOut()
  emitEvent('auth:expired', { wasLoggedIn })
}

/** Tells the user what the service said of a failure. */
export function showServerError(body: unknown, fallback: string): void {
  const { error, detail, message } = (
    typeof body === 'object' && body !== null ? body : {}
  ) as ServerErrorBody
  if (error && isSystemErrorCode(error.code)) {
    if (error.show_to_user === false) {
      console.warn('[Request] 内部接口错误（不展示给用户）:', error.code, error.title, detail)
    } else showSystemErrorModal({ code: error.code, title: error.title, message: error.message })
    return
  }
  const reason = detail ?? message ?? ''
  if (typeof reason === 'object' && !Array.isArray(reason) && isSystemErrorCode(reason.code)) {
    showSystemErrorModal({ code: reason.code, title: reason.title, message: messageOf(reason.message) })
  } else showError(messageOf(reason), fallback)
}
