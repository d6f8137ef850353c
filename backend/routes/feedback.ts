import {
  getAdminFeedbackDetail,
  getAdminFeedbackList,
  getFeedbackAdminStats,
  getFeedbackDetail,
  getFeedbackList,
  getFeedbackUpload,
  replyAdminFeedback,
  replyFeedback,
  sendFeedback,
  updateFeedbackStatus,
} from '../../src/api/feedback'
import {
  answerThread,
  feedbackStats,
  handleThread,
  mailOperators,
  operatorList,
  operatorThread,
} from '../books/feedback/operators'
import {
  addThread,
  listItem,
  replyAsUser,
  requireThread,
  threadRecord,
  threadsOf,
} from '../books/feedback/threads'
import { markReadAbout } from '../books/messages/messages'
import { issueTicket } from '../files/uploads'
import { forOperators, inEnvelope, serve } from '../http/serve'
import { readNumber } from '../input/body'

/** Feedback from users, and the operators' replies. */
export const feedback = [
  serve(sendFeedback, ({ account, body }, around) => {
    void mailOperators(around, account, addThread(account, body))
  }),
  serve(getFeedbackList, ({ account }) => threadsOf(account).map(listItem)),
  serve(getFeedbackDetail, ({ account, id }, { origin }) => {
    const thread = requireThread(account, id)
    markReadAbout(account, id)
    return threadRecord(thread, origin)
  }),
  ...[
    serve(getFeedbackUpload, ({ account, file_ext }, { origin }) =>
      issueTicket(account, 'feedback', file_ext, origin),
    ),
    serve(replyFeedback, ({ account, id, content }) => replyAsUser(account, id, content)),
  ].map(inEnvelope),
  ...[
    serve(getFeedbackAdminStats, (_, around) => feedbackStats(around)),
    serve(getAdminFeedbackList, ({ page, size, ...filter }, around) => {
      const found = operatorList(around, filter)
      const count = Math.min(readNumber(size, '条数') ?? 20, 100)
      const from = ((readNumber(page, '页码') ?? 1) - 1) * count
      return { items: found.slice(from, from + count), total: found.length }
    }),
    serve(getAdminFeedbackDetail, ({ id }, around) => operatorThread(around, id)),
    serve(updateFeedbackStatus, (change, around) => handleThread(around, change)),
    serve(replyAdminFeedback, ({ id, reply }, around) => answerThread(around, id, reply)),
  ].map(forOperators),
]
