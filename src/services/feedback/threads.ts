import { charactersOf } from '@/api/characters'
import type { FeedbackThread, FeedbackType } from '@/api/feedback'
import { withoutLinks } from '@/services/messages/messageText'
import { parseServerDate } from '@/utils/format'
import { serviceNow } from '@/utils/serviceDay'

/** The texts of feedback for users and operators. */

export const feedbackTypeLabels: Record<FeedbackType, string> = {
  suggestion: '功能建议',
  bug: '故障反馈',
  correction: '内容纠错',
  other: '其他',
  asset_apply: '资产申请',
  index_apply: '指数申请',
  price_issue: '净值问题',
  ocr_issue: '图片识别',
  asset_attribute_issue: '基础信息',
}

/** An unknown type is shown unchanged. */
export const feedbackTypeLabel = (type: string): string =>
  Object.hasOwn(feedbackTypeLabels, type) ? feedbackTypeLabels[type as FeedbackType] : type

const maxPreviewLength = 80

/** A preview in one line. The heading of a report is omitted, as the tag says the same. */
export function feedbackPreview(content = ''): string {
  const [first = '', ...rest] = content.split('\n')
  const hasHeading = rest.length > 0 && /^【.*】$/.test(first.trim())
  const characters = charactersOf((hasHeading ? rest : [first, ...rest]).join(' '))
  const isCut = hasHeading || characters.length > maxPreviewLength
  return characters.slice(0, maxPreviewLength).join('') + (isCut ? '...' : '')
}

export function replyPreview(reply: string): string {
  const characters = charactersOf(withoutLinks(reply))
  return characters.slice(0, 20).join('') + (characters.length > 20 ? '...' : '')
}

const day = 24 * 60 * 60 * 1000
const maxReplies = 100

/** Why the user can't reply any more; "" if they can. */
export function replyObstacle(
  { create_time, status, replies }: Pick<FeedbackThread, 'create_time' | 'status' | 'replies'>,
  now = serviceNow(),
): string {
  const sent = parseServerDate(create_time)
  if (sent && now - sent.getTime() > 30 * day) return '反馈已超过30天，无法回复'
  if (status === 'ignored') return '等待回复中'
  return replies.length >= maxReplies ? '对话轮数已达上限' : ''
}
