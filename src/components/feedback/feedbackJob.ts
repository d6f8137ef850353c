import type { WriteJob } from '@/composables/useWrite'
import {
  getFeedbackList,
  sendFeedback,
  type FeedbackListItem,
  type FeedbackSubmission,
} from '@/records/feedback'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'

/** Sends a feedback, of any page. */
export const feedbackJob = (
  body: FeedbackSubmission,
  told: Record<string, unknown> = {},
): WriteJob<void, FeedbackListItem> => ({
  name: '这条反馈',
  draft: body,
  send: (once) => call(sendFeedback, { body }, once),
  async findSame() {
    const sent = await call(getFeedbackList, {}, { errorDisplay: 'silent' })
    return sent.find(({ type, content }) => type === body.type && content === body.content)
  },
  refused: '提交失败，请稍后重试',
  onStored: () => analytics.track('feedback_submit', { feedback_type: body.type, ...told }),
})
