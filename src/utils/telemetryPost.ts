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

/** Whether a request is telemetry itself, which is neither measured nor reported. */
export function isTelemetryAddress(url: string): boolean {
  const [path = ''] = url.split('?')
  return endpoints.some((endpoint) => path.endsWith(endpoint))
}

/**
 * Identifies the user who caused an event. Events keep their headers when they are retried, as somebody else may be
 * signed in by then.
 */
export function telemetryHeaders(): Record<string, string> {
  const token = getToken()
  return {
    'Content-Type': 'application/json',
    ...(token ? { Authorization: `Bearer ${token}` } : {}),
  }
}

/** Sends telemetry without `request`, so without retries and error messages. */
export async function postTelemetry(
  path: (typeof endpoints)[number],
  data: Record<string, unknown>,
  headers = telemetryHeaders(),
): Promise<void> {
  const url = API_BASE_URL + path
  const response = await httpRequest({ url, method: 'POST', headers, data, timeout, outlivesApp: true })
  if (response.statusCode !== 200) throw new Error(`HTTP ${response.statusCode}`)
}
