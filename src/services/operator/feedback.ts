import type { FeedbackStatus } from '@/records/feedback'

export const feedbackStatusLabels: Record<FeedbackStatus, string> = {
  pending: '待处理',
  processing: '处理中',
  processed: '已处理',
  ignored: '已忽略',
}
const statusTones = {
  pending: 'warning',
  processing: 'info',
  processed: 'success',
  ignored: undefined,
} as const

/** A status that this app doesn't know yet stands as it came. */
export const feedbackStatus = (status: string) => ({
  text: feedbackStatusLabels[status as FeedbackStatus] ?? status,
  tone: statusTones[status as FeedbackStatus],
})

export const isHandled = (status: string) => status === 'processed' || status === 'ignored'

const mailLabels: Record<string, string> = {
  pending: '发送中',
  sent: '已发送',
  failed: '发送失败',
  partial: '部分成功',
}
export const mailLabel = (status = '') => mailLabels[status] ?? status

/** What the phone told of itself, name by name; a text that is no record stands as it is. */
export function deviceFacts(info: object | string | null | undefined): [name: string, value: string][] {
  if (!info) return []
  let facts: unknown = info
  if (typeof info === 'string') {
    try {
      facts = JSON.parse(info)
    } catch {
      // Somebody's own words.
    }
  }
  if (typeof facts !== 'object' || facts === null) return [['信息', String(info)]]
  return Object.entries(facts).map(([name, value]) => [
    name,
    typeof value === 'object' ? JSON.stringify(value) : String(value),
  ])
}

/** A link on a line of its own, as readers of the reply find it. */
export const withLink = (text: string, title: string, address: string) =>
  `${text}${text && !text.endsWith('\n') ? '\n' : ''}[${title.trim()}](${address.trim()})`
