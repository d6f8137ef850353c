import { API_BASE_URL } from '@/config'
import { httpRequest } from '@/platform/http'
import { getToken } from './credentials'

const endpoints = [
  '/analytics/events/batch',
  '/analytics/session/start',
  '/analytics/session/end',
  '/analytics/perf/batch',
] as const

const timeout = 5000

/** Telemetry's own calls are neither measured nor reported. */
export function isTelemetryAddress(url: string): boolean {
  const [path = ''] = url.split('?')
  return endpoints.some((endpoint) => path.endsWith(endpoint))
}

/** Who sends; taken once for events that are sent again later, when somebody else may be signed in. */
export function telemetryHeaders(): Record<string, string> {
  const token = getToken()
  return {
    'Content-Type': 'application/json',
    ...(token ? { Authorization: `Bearer ${token}` } : {}),
  }
}

/** Sends straight to the backend, past the request function: no retries, nothing shown. */
export async function postTelemetry(
  path: (typeof endpoints)[number],
  data: Record<string, unknown>,
  headers = telemetryHeaders(),
): Promise<void> {
  const url = API_BASE_URL + path
  const answer = await httpRequest({ url, method: 'POST', headers, data, timeout, outlivesApp: true })
  if (answer.statusCode !== 200) throw new Error(`HTTP ${answer.statusCode}`)
}
