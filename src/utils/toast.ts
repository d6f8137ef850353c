import { showDialog, showToast } from '@/platform/dialogs'

/** Short messages pass by, long ones wait to be read. */

const widestSuccess = 7
const widestToast = 14
const fullWidth = /[\u2E80-\u9FFF\uF900-\uFAFF\uFF00-\uFFEF\u3000-\u303F]/

function widthOf(text: string): number {
  return [...text].reduce((width, character) => width + (fullWidth.test(character) ? 1 : 0.5), 0)
}

/** The words for a user in whatever a caller or the service hands over. */
export function messageOf(value: unknown): string {
  if (value === undefined || value === null) return ''
  if (Array.isArray(value)) {
    const texts = value.map((item) =>
      typeof item === 'string' ? item : (item as { msg?: string } | null)?.msg,
    )
    return texts.filter(Boolean).join('；').trim()
  }
  if (typeof value === 'object') {
    const { message, detail, error } = value as Record<string, unknown>
    return messageOf(message || detail || error)
  }
  return String(value).trim()
}

/** Tells in a few lines what something means; there is nothing to decide. */
export function explain(title: string, content: string, confirmText = '知道了') {
  return showDialog({ title, content, confirmText, showCancel: false })
}

export function showSuccess(value: unknown): void {
  const text = messageOf(value)
  if (!text) return
  if (widthOf(text) <= widestSuccess) showToast({ title: text, icon: 'success' })
  else showInfo(text)
}

export function showInfo(value: unknown): void {
  const text = messageOf(value)
  if (!text) return
  if (widthOf(text) <= widestToast) showToast({ title: text, duration: 2000 })
  else void explain('提示', text)
}

export function showError(value: unknown, fallback = '操作失败'): void {
  const text = messageOf(value)
  if (text) console.warn('[toast:error]', value)
  showInfo(text || fallback)
}

interface Failure {
  data?: { error?: { show_to_user?: boolean }; detail?: unknown; message?: unknown }
}

/** The service's own reason in a failed answer, for callers that tell of it themselves; "" without one. */
export function serverReason(failure: unknown): string {
  const body = ((failure ?? {}) as Failure).data
  if (!body || typeof body !== 'object' || body.error?.show_to_user === false) return ''
  return messageOf(body.detail ?? body.message ?? body.error)
}
