import { getFeedbackList, sendFeedback, type FeedbackListItem, type FeedbackSubmission } from '@/api/feedback'
import type { Mutation } from '@/composables/useMutation'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'

/** The mutation that sends feedback, for all pages with a feedback form. */
export const feedbackMutation = (
  body: FeedbackSubmission,
  reported: Record<string, unknown> = {},
): Mutation<void, FeedbackListItem> => ({
  name: '这条反馈',
  draft: body,
  send: (context) => call(sendFeedback, { body }, context),
  async findDuplicate() {
    const sent = await call(getFeedbackList, {}, { errorDisplay: 'silent' })
    return sent.find(({ type, content }) => type === body.type && content === body.content)
  },
  errorText: '提交失败，请稍后重试',
  onSuccess: () => analytics.track('feedback_submit', { feedback_type: body.type, ...reported }),
})
