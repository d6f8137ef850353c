import { analytics } from '@/utils/analytics'
import { messageOf } from '@/utils/toast'

/** The user's progress through one import of holdings, for telemetry. */
export interface ImportAttempt {
  id: string
  channel: 'excel' | 'vision'
  entry: 'my_page' | 'other'
  startedAt: number
  /** 1 opened, 3 file or pictures selected, 4 parsed, 5 preview, 6 confirmed, 7 completed. */
  step: number
  recordId: string | null
}

export type ImportFailureKind =
  | 'file_format'
  | 'file_too_large'
  | 'no_rows'
  | 'upstream'
  | 'timeout'
  | 'rate_limited'
  | 'validation'
  | 'unknown'

export function createImportAttempt(
  channel: ImportAttempt['channel'],
  entry: ImportAttempt['entry'] = 'other',
): ImportAttempt {
  const startedAt = Date.now()
  const id = `${channel}_${startedAt}_${Math.random().toString(36).slice(2, 8)}`
  return { id, channel, entry, startedAt, step: 1, recordId: null }
}

/** Continues the attempt whose id the previous page passed on. */
export function continueImportAttempt(channel: ImportAttempt['channel'], id?: string): ImportAttempt {
  const attempt = createImportAttempt(channel, 'my_page')
  return id ? { ...attempt, id } : attempt
}

export function setImportAttemptStep<Attempt extends ImportAttempt | undefined>(
  attempt: Attempt,
  step: number,
): Attempt {
  if (attempt) attempt.step = step
  return attempt
}

export function setImportAttemptRecord<Attempt extends ImportAttempt | undefined>(
  attempt: Attempt,
  recordId?: string | null,
): Attempt {
  if (attempt) attempt.recordId = recordId || null
  return attempt
}

export function trackImportAttempt(
  attempt: ImportAttempt | undefined,
  event: string,
  more: Record<string, unknown> = {},
): void {
  if (!attempt || !event) return
  const { id, channel, entry, step, startedAt, recordId } = attempt
  analytics.track(event, {
    attempt_id: id,
    channel,
    entry,
    step,
    elapsed_ms: Date.now() - startedAt,
    ...more,
    ...(recordId && { record_id: recordId }),
  })
}

const kinds: Record<number, ImportFailureKind> = {
  408: 'timeout',
  413: 'file_too_large',
  422: 'no_rows',
  429: 'rate_limited',
}

export function classifyImportFailure(
  failure: unknown,
  fallback: ImportFailureKind = 'validation',
): ImportFailureKind {
  const { statusCode, status } = (failure ?? {}) as { statusCode?: unknown; status?: unknown }
  const code = Number(statusCode ?? status) || 0
  if (code === 400) return fallback
  return kinds[code] ?? (code >= 500 ? 'upstream' : 'unknown')
}

export function normalizeImportFileName(name: unknown): string {
  return (typeof name === 'string' && name.trim()) || '未命名文件.xlsx'
}

/** The message for a failed import. Objects are never converted to text. */
export function getImportErrorMessage(failure: unknown, fallback = '导入失败，请重试'): string {
  const { data, message } = (failure ?? {}) as {
    data?: { detail?: unknown; message?: unknown }
    message?: unknown
  }
  const detail = data?.detail
  if (detail) {
    const inner = typeof detail === 'object' ? (detail as { message?: unknown }).message : detail
    return typeof inner === 'string' && inner ? inner : fallback
  }
  return messageOf(message ?? data?.message) || fallback
}
