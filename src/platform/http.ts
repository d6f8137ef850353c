import { readFile, storeFile } from './files'

export interface HttpCall {
  url: string
  method?: string
  headers?: Record<string, string>
  /** Query parameters of a GET, the JSON body of any other method. */
  data?: unknown
  /** Milliseconds; 60 seconds when absent. */
  timeout?: number
  /** The call goes on when the app is closed meanwhile; browsers take only short bodies for it. */
  outlivesApp?: boolean
  /** Nobody waits for the answer yet. */
  isPrefetch?: boolean
}

export interface HttpResponse {
  statusCode: number
  data: unknown
  /** By name in lower case. */
  headers: Record<string, string>
}

/** What a call rejects with when no answer came; `errMsg` contains "timeout" when it took too long. */
export interface HttpFailure {
  errMsg: string
}

/** One finished call, as observers see it. */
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

/** Tests send every call to a backend in the same process; without an argument calls go out again. */
export function setTransport(replacement: Transport = online): void {
  transport = replacement
}

/** Tells the observer of every call once it has ended. */
export function observeHttp(observer: (record: HttpRecord) => void): () => void {
  observers.add(observer)
  return () => observers.delete(observer)
}

/** How the service answered a call that failed; undefined when no answer came. */
export const statusOf = (failure: unknown) =>
  (failure as { statusCode?: number } | null | undefined)?.statusCode

/** Every status is an answer; only a missing answer rejects, with an `HttpFailure`. */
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
  /** The reference of a picked or kept file. */
  filePath: string
  name: string
  formData?: Record<string, string>
  headers?: Record<string, string>
  timeout?: number
  /** Told on the way, in percent. */
  onProgress?: (percent: number) => void
}

/** Posts one file as a multipart field, behind its form fields. */
export async function uploadFile(upload: Upload): Promise<HttpResponse> {
  const file = await readFile(upload.filePath)
  if (!file) throw { errMsg: 'uploadFile:fail file not found' } satisfies HttpFailure
  const form = new FormData()
  for (const [name, value] of Object.entries(upload.formData ?? {})) form.append(name, value)
  form.append(upload.name, file, 'name' in file ? String(file.name) : 'file')
  const { url, headers, timeout, onProgress } = upload
  const way = onProgress && transport === online ? watched(form, onProgress) : transport
  return send(url, { method: 'POST', headers, body: form }, { timeout }, way)
}

/** Browsers tell how far an upload is only by their older way of calling. */
const watched =
  (form: FormData, onProgress: (percent: number) => void): Transport =>
  (request) =>
    new Promise((resolve, reject) => {
      const call = new XMLHttpRequest()
      call.open(request.method, request.url)
      for (const [name, value] of request.headers)
        if (name !== 'content-type') call.setRequestHeader(name, value)
      call.upload.onprogress = ({ loaded, total }) => onProgress(total ? (loaded / total) * 100 : 0)
      call.onload = () => resolve(new Response(call.responseText || null, { status: call.status }))
      call.onerror = () => reject(new Error('network error'))
      call.onabort = () => reject(new Error('aborted'))
      request.signal.addEventListener('abort', () => call.abort())
      call.send(form)
    })

/** Fetches a file as it is; `path` refers to it like to a picked one. Observers aren't told: its address is private. */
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
  way = transport,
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
    const response = await way(new Request(address, { ...init, signal: abort.signal }))
    const data = parseBody(await response.text())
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

function parseBody(text: string): unknown {
  if (!text) return ''
  try {
    return JSON.parse(text)
  } catch {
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
