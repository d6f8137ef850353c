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
import { pageOf } from '../input/paging'

export const feedback = [
  serve(sendFeedback, ({ account, body }, context) => {
    void mailOperators(context, account, addThread(account, body))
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
    serve(getFeedbackAdminStats, (_, context) => feedbackStats(context)),
    serve(getAdminFeedbackList, ({ page, size, ...filter }, context) => {
      const threads = operatorList(context, filter)
      return { items: pageOf(threads, page, size), total: threads.length }
    }),
    serve(getAdminFeedbackDetail, ({ id }, context) => operatorThread(context, id)),
    serve(updateFeedbackStatus, (change, context) => handleThread(context, change)),
    serve(replyAdminFeedback, ({ id, reply }, context) => answerThread(context, id, reply)),
  ].map(forOperators),
]
