import { readFile, storeFile } from './files'

export interface HttpCall {
  url: string
  method?: string
  headers?: Record<string, string>
  /** The query parameters of a GET, or the JSON body of other methods. */
  data?: unknown
  /** In milliseconds. Default: 60 seconds. */
  timeout?: number
  /** The request continues if the app is closed. Browsers limit its body to 64 kB. */
  outlivesApp?: boolean
  /** A prefetch: no user waits for the response yet. */
  isPrefetch?: boolean
}

export interface HttpResponse {
  statusCode: number
  data: unknown
  /** With names in lower case. */
  headers: Record<string, string>
}

/** The error of a request without a response. `errMsg` contains "timeout" if it took too long. */
export interface HttpFailure {
  errMsg: string
}

/** A finished request, for observers. */
export interface HttpRecord {
  url: string
  method: string
  startedAt: number
  duration: number
  statusCode?: number
  errMsg?: string
  data?: unknown
  isPrefetch?: boolean
}

type Transport = (request: Request) => Response | Promise<Response>

const defaultTimeout = 60_000
const online: Transport = (request) => fetch(request)
const observers = new Set<(record: HttpRecord) => void>()
let transport = online

/** Replaces the network: tests send requests to a backend in the same process. Without an argument, restores it. */
export function setTransport(replacement: Transport = online): void {
  transport = replacement
}

/** Calls the observer after every request. */
export function observeHttp(observer: (record: HttpRecord) => void): () => void {
  observers.add(observer)
  return () => observers.delete(observer)
}

/** The status code of a failed request; undefined if there was no response. */
export const statusOf = (failure: unknown) =>
  (failure as { statusCode?: number } | null | undefined)?.statusCode

/** Resolves for every status code. Rejects with an `HttpFailure` only if there was no response. */
export function httpRequest(call: HttpCall): Promise<HttpResponse> {
  const method = (call.method ?? 'GET').toUpperCase()
  const isRead = method === 'GET' || method === 'HEAD'
  const url = isRead ? withQuery(call.url, call.data) : call.url
  const body = isRead || call.data === undefined ? undefined : JSON.stringify(call.data)
  const keepalive = call.outlivesApp === true && (body?.length ?? 0) < 20_000
  return send(url, { method, headers: call.headers, body, keepalive }, call)
}

export interface Upload {
  url: string
  /** A reference from files.ts. */
  filePath: string
  name: string
  formData?: Record<string, string>
  headers?: Record<string, string>
  timeout?: number
  onProgress?: (percent: number) => void
}

/** Sends a file as multipart form data, after the other fields. */
export async function uploadFile(upload: Upload): Promise<HttpResponse> {
  const file = await readFile(upload.filePath)
  if (!file) throw { errMsg: 'uploadFile:fail file not found' } satisfies HttpFailure
  const form = new FormData()
  for (const [name, value] of Object.entries(upload.formData ?? {})) form.append(name, value)
  form.append(upload.name, file, 'name' in file ? String(file.name) : 'file')
  const { url, headers, timeout, onProgress } = upload
  const usedTransport = onProgress && transport === online ? withProgress(form, onProgress) : transport
  return send(url, { method: 'POST', headers, body: form }, { timeout }, usedTransport)
}

/** `fetch` doesn't report upload progress, so this uses `XMLHttpRequest`. */
const withProgress =
  (form: FormData, onProgress: (percent: number) => void): Transport =>
  (request) =>
    new Promise((resolve, reject) => {
      const call = new XMLHttpRequest()
      call.open(request.method, request.url)
      for (const [name, value] of request.headers)
        if (name !== 'content-type') call.setRequestHeader(name, value)
      call.upload.onprogress = ({ loaded, total }) => onProgress(total ? (loaded / total) * 100 : 0)
      call.onload = () => {
        const headers = { 'Content-Type': call.getResponseHeader('Content-Type') ?? '' }
        resolve(new Response(call.responseText || null, { status: call.status, headers }))
      }
      call.onerror = () => reject(new Error('network error'))
      call.onabort = () => reject(new Error('aborted'))
      request.signal.addEventListener('abort', () => call.abort())
      call.send(form)
    })

/** Downloads a file and returns a reference from files.ts. Observers aren't notified, as the URL is private. */
export async function downloadFile({
  url,
  headers,
  timeout = 5 * defaultTimeout,
}: Pick<HttpCall, 'url' | 'headers' | 'timeout'>): Promise<{ statusCode: number; path: string }> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), timeout)
  try {
    const response = await transport(
      new Request(new URL(url, location.href), { headers, signal: abort.signal }),
    )
    return { statusCode: response.status, path: storeFile(await response.blob()) }
  } catch {
    throw { errMsg: `request:fail ${abort.signal.aborted ? 'timeout' : 'no answer'}` } satisfies HttpFailure
  } finally {
    clearTimeout(timer)
  }
}

async function send(
  url: string,
  init: RequestInit,
  { timeout = defaultTimeout, isPrefetch }: Pick<HttpCall, 'timeout' | 'isPrefetch'>,
  usedTransport = transport,
): Promise<HttpResponse> {
  const startedAt = Date.now()
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), timeout)
  const report = (outcome: Partial<HttpRecord>) => {
    const record = {
      url,
      method: init.method ?? 'GET',
      startedAt,
      duration: Date.now() - startedAt,
      isPrefetch,
      ...outcome,
    }
    for (const observer of observers) observer(record)
  }
  try {
    const address = new URL(url, location.href)
    const response = await usedTransport(new Request(address, { ...init, signal: abort.signal }))
    const data = await readBody(response)
    report({ statusCode: response.status, data })
    const headers = Object.fromEntries(
      [...response.headers].map(([name, value]) => [name.toLowerCase(), value]),
    )
    return { statusCode: response.status, data, headers }
  } catch (error) {
    const reason = abort.signal.aborted ? 'timeout' : error instanceof Error ? error.message : String(error)
    const failure: HttpFailure = { errMsg: `request:fail ${reason}` }
    report(failure)
    throw failure
  } finally {
    clearTimeout(timer)
  }
}

/**
 * If the connection breaks within a response, Safari may report no error. Then JSON is cut off or missing. That doesn't
 * matter for an error, as its status is known.
 */
async function readBody(response: Response): Promise<unknown> {
  const { status, headers } = response
  const text = await response.text()
  try {
    return JSON.parse(text)
  } catch (error) {
    const isEmpty = status === 204 || headers.get('Content-Length') === '0'
    const isJson = headers.get('Content-Type')?.startsWith('application/json')
    if (response.ok && isJson && !isEmpty) throw error
    return text
  }
}

function withQuery(url: string, data: unknown): string {
  if (data === null || typeof data !== 'object') return url
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(data)) {
    if (value !== undefined && value !== null) query.append(name, String(value))
  }
  const text = query.toString()
  return text ? `${url}${url.includes('?') ? '&' : '?'}${text}` : url
}
