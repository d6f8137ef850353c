import type { Notification, NotificationActionData } from '@/api/messages'
import { isGiven } from '@/utils/figures'

/** The data of a pop-up: a notification, or a notice about an app version. */
export type ImportantNotice = Pick<Notification, 'id' | 'title' | 'content'> &
  Partial<Pick<Notification, 'type' | 'action_type' | 'action_data' | 'detail_url'>>

/** The notification's id in the backend; null for version notices. */
export function reportedId({ id }: Pick<ImportantNotice, 'id'>): number | null {
  const number = Number.parseInt(String(id), 10)
  if (Number.isNaN(number)) {
    console.error('[Notification] 无效的通知ID:', id)
    return null
  }
  return number > 0 ? number : null
}

type Target = Pick<Notification, 'action_data' | 'actionData' | 'extra_data'>

/** Where the notification's button leads. */
export function readTarget({ action_data, actionData, extra_data }: Target): NotificationActionData {
  const data = action_data || actionData || extra_data
  if (typeof data !== 'string') return data ?? {}
  try {
    return Object(JSON.parse(data)) as NotificationActionData
  } catch (error) {
    console.error('[Notification Popup] Failed to parse action_data:', error)
    return {}
  }
}

/**
 * Whether 「」 in the text contains names of the user's data, which may have to be masked. That is the case if the
 * notification leads to a page about that data.
 */
export function quotesNames(notice: Target): boolean {
  const { page } = readTarget(notice)
  return page !== undefined && !page.includes('subpages/my/')
}

/** The path and query of the page that the notification opens. */
export function actionPath({
  page = '',
  asset_id: assetId,
  feedback_id: feedbackId,
  params,
}: NotificationActionData): string {
  const query = new URLSearchParams()
  if (isGiven(assetId)) query.append('assetId', String(assetId))
  if (isGiven(feedbackId)) query.append('id', String(feedbackId))
  for (const [name, value] of Object.entries(params ?? {})) {
    if (isGiven(value)) query.append(name, String(value))
  }
  const path = page.startsWith('/') ? page : `/${page}`
  const text = query.toString()
  return text ? `${path}${path.includes('?') ? '&' : '?'}${text}` : path
}

export interface NoticeButtons {
  cancel?: string
  confirm: string
}

export function noticeButtons(type: string, actionType: string): NoticeButtons {
  if (type === 'urgent') return { cancel: '稍后提醒', confirm: '立即处理' }
  if (type === 'upgraded') return { cancel: '知道了', confirm: '查看完整内容' }
  return actionType === 'none' ? { confirm: '我知道了' } : { cancel: '稍后再说', confirm: '去查看' }
}

/** The tag for the importance; undefined for normal messages. */
export function messageTag({ type }: Pick<Notification, 'type'>) {
  if (type === 'urgent') return { text: '紧急', tone: 'danger' } as const
  return type === 'important' ? ({ text: '重要', tone: 'warning' } as const) : undefined
}

/** The text of the button below a message; empty without an action. */
export function actionButton(type = 'none'): string {
  if (!type || type === 'none') return ''
  return { open_page: '立即查看', open_url: '立即访问' }[type] ?? '立即处理'
}

const factNames = { version: '版本号', time: '维护时间', duration: '预计时长' }

export const messageFacts = (extra: Notification['extra_data']): string[] =>
  Object.entries(factNames).flatMap(([key, name]) => {
    const fact = extra?.[key]
    return isGiven(fact) ? [`${name}：${String(fact)}`] : []
  })
