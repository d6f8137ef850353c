import { showDialog, showToast } from '@/platform/dialogs'

/** How many full-width characters fit into a toast; longer messages are shown in a dialog. */

const maxSuccessLength = 7
const maxToastLength = 14
const fullWidth = /[\u2E80-\u9FFF\uF900-\uFAFF\uFF00-\uFFEF\u3000-\u303F]/

function widthOf(text: string): number {
  return [...text].reduce((width, character) => width + (fullWidth.test(character) ? 1 : 0.5), 0)
}

/** The message for users in an error, a response or a text. */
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

export function explain(title: string, content: string, confirmText = '知道了') {
  return showDialog({ title, content, confirmText, showCancel: false })
}

export function showSuccess(value: unknown): void {
  const text = messageOf(value)
  if (!text) return
  if (widthOf(text) <= maxSuccessLength) showToast({ title: text, icon: 'success' })
  else showInfo(text)
}

export function showInfo(value: unknown): void {
  const text = messageOf(value)
  if (!text) return
  if (widthOf(text) <= maxToastLength) showToast({ title: text, duration: 2000 })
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

/** The reason in an error response, for callers that show it themselves; "" if there is none. */
export function serverReason(failure: unknown): string {
  const body = ((failure ?? {}) as Failure).data
  if (!body || typeof body !== 'object' || body.error?.show_to_user === false) return ''
  return messageOf(body.detail ?? body.message ?? body.error)
}
