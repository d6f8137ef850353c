import { isDialogOpen, showDialog, showToast } from '@/platform/dialogs'
import { phoneHost } from '@/platform/host'
import { topPage } from '@/platform/pages'
import { formatDateTime, twoDigits } from './format'
import { showInfo } from './toast'

const systemErrorCodes: Record<string, { title: string; message: string }> = {
  E901: {
    title: '网络连接失败',
    message: '请检查网络后重试。如果网络正常仍然失败，请把错误代码反馈给我们。',
  },
  E902: { title: '请求超时', message: '网络有点慢，请稍后重试。' },
  E903: { title: '应用异常', message: '应用遇到了一点问题，请重试；如果反复出现，请把错误代码反馈给我们。' },
}

export const clientErrorToasts: Record<string, string> = {
  E901: '网络不佳，请稍后重试',
  E902: '网络有点慢，请稍后重试',
  E903: '应用遇到问题，请重试',
}

export interface SystemError {
  code?: string
  title?: string
  message?: string
}

/** Minimum time between two messages of a kind, in ms: several requests often fail together. */
const quiet = { systemModal: 3000, clientToast: 5000, clientModal: 5000 }
const lastShown = { systemModal: 0, clientToast: 0, clientModal: 0 }
const wasShownRecently = (kind: keyof typeof quiet) => Math.abs(Date.now() - lastShown[kind]) < quiet[kind]

export function isSystemErrorCode(value: unknown): value is string {
  return typeof value === 'string' && /^E\d{3}$/.test(value)
}

/** A text that users can send to support. */
function buildErrorReport({ code, title, message }: SystemError): string {
  const now = new Date()
  const lines = [
    `错误代码 ${code || '未知'}`,
    title && `错误类型 ${title}`,
    message && `提示信息 ${message}`,
    `发生时间 ${formatDateTime(now)}:${twoDigits(now.getSeconds())}`,
  ]
  try {
    const { appVersion, system, platform } = phoneHost().systemInfo()
    lines.push(appVersion && `App 版本 ${appVersion}`, `系统 ${system} (${platform})`)
  } catch {
    // If the phone's details can't be read, the report leaves them out.
  }
  const page = topPage.value?.route.path
  return [...lines, page && `页面 ${page}`].filter(Boolean).join('\n')
}

/** Returns false if the error wasn't shown, because another one was shown just before. */
export function showSystemErrorModal({ code, title, message }: SystemError): boolean {
  if (wasShownRecently('systemModal')) {
    console.warn('[system-error] 3 秒内已弹过系统错误，本次静默:', code)
    return false
  }
  lastShown.systemModal = Date.now()
  const systemError = systemErrorCodes[code ?? '']
  const shown = {
    code,
    title: title || systemError?.title || '出错了',
    message: message || systemError?.message || '请稍后重试。',
  }
  const dialog = {
    title: shown.title,
    content: `${shown.message}\n\n错误代码 ${code || '未知'}`,
    cancelText: '复制',
    confirmText: '知道了',
    outlivesPage: true,
  }
  // The user hasn't closed the same message yet. `showDialog` would report that as a tap on "复制".
  if (isDialogOpen(dialog)) return true
  // Build the report now, as another page may be open when the user copies it.
  const report = buildErrorReport(shown)
  void showDialog(dialog).then(({ confirm }) => {
    if (confirm) return
    phoneHost()
      .copyText(report)
      .catch(() => showToast({ title: '复制失败，请手动记下错误代码' }))
  })
  return true
}

export function showClientErrorToast(code: string): boolean {
  const text = clientErrorToasts[code]
  if (!text) return false
  if (wasShownRecently('clientToast')) {
    console.warn('[client-error] 5 秒内已提示过网络问题，本次静默:', code)
    return false
  }
  lastShown.clientToast = Date.now()
  showInfo(text)
  return true
}

export function showClientErrorModal(code: string): boolean {
  const systemError = systemErrorCodes[code]
  if (!systemError || wasShownRecently('clientModal')) return false
  const shown = showSystemErrorModal({ code, ...systemError })
  if (shown) lastShown.clientModal = Date.now()
  return shown
}
