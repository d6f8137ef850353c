import type { FeedbackStatus, OperatorThread } from '@/api/feedback'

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

/** An unknown status is shown unchanged. */
export const feedbackStatus = (status: string) => ({
  text: feedbackStatusLabels[status as FeedbackStatus] ?? status,
  tone: statusTones[status as FeedbackStatus],
})

export const isHandled = (status: string) => status === 'processed' || status === 'ignored'

/** E.g. "3/7", for feedback older than a week. */
export const monthAndDay = (day: string) => day.slice(5).split('-').map(Number).join('/')

const mailLabels: Record<string, string> = {
  pending: '发送中',
  sent: '已发送',
  failed: '发送失败',
  partial: '部分成功',
}
export const mailLabel = (status = '') => mailLabels[status] ?? status

/** The phone's details by name. A text that isn't JSON is shown unchanged. */
export function deviceFacts(info: object | string | null | undefined): [name: string, value: string][] {
  if (!info) return []
  let facts: unknown = info
  if (typeof info === 'string') {
    try {
      facts = JSON.parse(info)
    } catch {
      // Not JSON: a text written by a person.
    }
  }
  if (typeof facts !== 'object' || facts === null) return [['信息', String(info)]]
  return Object.entries(facts).map(([name, value]) => [
    name,
    typeof value === 'object' ? JSON.stringify(value) : String(value),
  ])
}

/** Appends a link on its own line. */
export const withLink = (text: string, title: string, address: string) =>
  `${text}${text && !text.endsWith('\n') ? '\n' : ''}[${title.trim()}](${address.trim()})`

type HandledState = Pick<OperatorThread, 'status' | 'admin_remark'>
type SeenThread = HandledState & Pick<OperatorThread, 'last_reply_type'>

/** The question if the feedback was changed while the operator had it open; undefined if it wasn't. */
export function handledMeanwhile(
  seen: SeenThread,
  now: OperatorThread,
  change: HandledState,
): string | undefined {
  if (now.last_reply_type === 'user' && seen.last_reply_type !== 'user')
    return `用户刚刚写道：“${now.replies.at(-1)?.content}”\n仍要更新处理状态吗？`
  const equalsLatest = ({ status, admin_remark: remark }: HandledState) =>
    status === now.status && (remark || '') === (now.admin_remark || '')
  if (equalsLatest(seen) || equalsLatest(change)) return undefined
  const remark = now.admin_remark && `，处理意见是“${now.admin_remark}”`
  return `这条反馈刚刚改为“${feedbackStatus(now.status).text}”${remark}。\n仍要按你填的更新吗？`
}

/** The question if somebody replied while the operator was writing `reply`. */
export function newRepliesQuestion(
  seen: OperatorThread['replies'],
  now: OperatorThread['replies'],
  reply: string,
): string | undefined {
  const last = now.at(-1)
  if (!last || now.length <= seen.length) return undefined
  const isOperator = last.sender_type !== 'user'
  if (isOperator && last.content === reply) return undefined
  return `${isOperator ? '管理员' : '用户'}刚刚写道：“${last.content}”\n仍要发送你的回复吗？`
}
