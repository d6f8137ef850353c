import type { UncaughtError } from '@/platform/appLifecycle'
import type { HttpRecord } from '@/platform/http'

/** What telemetry receives about an error: enough to find the cause, but nothing that the user typed or owns. */

const maxTextLength = 200

/** A URL's query may contain names, amounts and tokens. */
function withoutQuery(address: string): string {
  return address.split(/[?#]/, 1)[0] ?? ''
}

function summarizeResponse(body: unknown): string {
  if (body === null || body === undefined) return ''
  if (typeof body !== 'object') return String(body).slice(0, maxTextLength)
  const { detail, message, error, msg } = body as Record<string, unknown>
  const text = [detail, message, error, msg].find(
    (part) => part !== undefined && part !== null && part !== '',
  )
  return text === undefined ? '' : withoutBooks(asText(text)).slice(0, maxTextLength)
}

/** The backend's messages may quote the user's names and amounts. */
const withoutBooks = (words: string) => words.replace(/「[^」]*」/g, '「…」').replace(/\d[\d,]*\.\d+/g, '…')

/** Prefers the messages in a response: its other fields may contain what the user typed. */
export function asText(value: unknown): string {
  if (value instanceof Error) return value.message
  if (value === null || typeof value !== 'object') return String(value ?? '')
  if (Array.isArray(value)) return value.map(asText).join('；')
  const { errMsg, message, msg, statusCode } = value as Record<string, unknown>
  const words = [errMsg, message, msg].find((text) => typeof text === 'string')
  if (typeof words === 'string') return words
  if (typeof statusCode === 'number') return `HTTP ${statusCode}`
  try {
    return JSON.stringify(value)
  } catch {
    return String(value)
  }
}

/** The details of a failed request; undefined if it succeeded. */
export function summarizeCall(call: HttpRecord): Record<string, unknown> | undefined {
  const facts = { url: withoutQuery(call.url), method: call.method }
  if (call.statusCode === undefined)
    return { ...facts, error_msg: call.errMsg ?? 'unknown error', error_code: 0 }
  if (call.statusCode < 400) return undefined
  return {
    ...facts,
    error_msg: `HTTP ${call.statusCode}`,
    error_code: call.statusCode,
    response: summarizeResponse(call.data),
  }
}

export function summarizeUncaught({ kind, error, source, line, column }: UncaughtError): {
  type: 'js_error' | 'promise_error'
  details: Record<string, unknown>
} {
  const stack = error instanceof Error ? (error.stack ?? '') : ''
  if (kind === 'rejection') return { type: 'promise_error', details: { reason: asText(error), stack } }
  return {
    type: 'js_error',
    details: {
      message: asText(error),
      source: withoutQuery(source ?? ''),
      lineno: line ?? 0,
      colno: column ?? 0,
      stack,
    },
  }
}
