import {
  feedbackStatuses,
  type FeedbackAdminStats,
  type OperatorListItem,
  type OperatorThread,
} from '../../../src/api/feedback'
import type { Account } from '../../accounts/account'
import type { Context } from '../../context'
import { fail } from '../../input/apiError'
import { oneOf, readText } from '../../input/body'
import type { StoredThread } from '../../schema/feedback'
import { markReadAbout, sendNotification } from '../messages/messages'
import { addReply, newestThreads, requireThread, threadRecord } from './threads'

/** The functions below handle the feedback of all users. The routes check that the user is an operator. */

/** Notifies the operators by mail. Without a mail server, the notification stays pending. */
export async function mailOperators(
  { sendMail }: Pick<Context, 'sendMail'>,
  account: Account,
  { id, content }: StoredThread,
): Promise<void> {
  if (!sendMail) return
  const isSent = await sendMail({ subject: '用户反馈', text: content }).then(
    () => true,
    (error: unknown) => console.error('feedback mail', error),
  )
  const thread = account.get('feedback', id)
  if (thread) account.put('feedback', id, { ...thread, mail_status: isSent ? 'sent' : 'failed' })
}

const lastReplyType = ({ replies }: StoredThread) => replies.at(-1)?.sender_type ?? null

const allThreads = ({ store }: Context) => newestThreads(store.listAll<StoredThread>('feedback'))

function findThread({ store, accountOf }: Context, id: string) {
  const account = accountOf(store.ownerOf('feedback', id) ?? fail(404, '反馈不存在'))
  return { account, thread: requireThread(account, id) }
}

export function feedbackStats(context: Context): FeedbackAdminStats {
  const threads = allThreads(context)
  const needsReply = (thread: StoredThread) => lastReplyType(thread) === 'user'
  const count = (matches: (thread: StoredThread) => boolean) => threads.filter(matches).length
  return {
    total: threads.length,
    need_handle: count(
      (thread) => thread.status === 'pending' || (thread.status === 'processing' && needsReply(thread)),
    ),
    pending: count(({ status }) => status === 'pending'),
    processing: count(({ status }) => status === 'processing'),
    processed: count(({ status }) => status === 'processed'),
    user_replied: count(needsReply),
  }
}

export function operatorList(
  context: Context,
  filter: { type?: string; status?: string; last_reply_type?: string },
): OperatorListItem[] {
  return allThreads(context)
    .map((thread) => ({
      id: thread.id,
      type: thread.type,
      status: thread.status,
      user_id: thread.user_id,
      content: thread.content,
      create_time: thread.create_time,
      admin_remark: thread.admin_remark,
      last_reply_type: lastReplyType(thread),
    }))
    .filter(
      (item) =>
        (!filter.type || item.type === filter.type) &&
        (!filter.status || item.status === filter.status) &&
        (!filter.last_reply_type || item.last_reply_type === filter.last_reply_type),
    )
}

export function operatorThread(context: Context & { origin: string }, id: string): OperatorThread {
  const { thread } = findThread(context, id)
  const { user_id, admin_remark, retry_count } = thread
  // Without a mail server, a pending mail will never be sent.
  const mail_status = thread.mail_status === 'pending' && !context.sendMail ? 'failed' : thread.mail_status
  return {
    ...threadRecord(thread, context.origin),
    user_id,
    admin_remark,
    mail_status,
    retry_count,
    last_reply_type: lastReplyType(thread),
  }
}

/** If `admin_remark` is missing, the existing one stays. */
export function handleThread(
  context: Context,
  { id, status, admin_remark }: { id: string; status?: string; admin_remark?: string },
): void {
  const { account, thread } = findThread(context, id)
  account.put('feedback', id, {
    ...thread,
    status: oneOf(status, feedbackStatuses, '处理状态'),
    ...(admin_remark !== undefined && { admin_remark: readText(admin_remark, '处理意见') }),
  })
}

export function answerThread(context: Context, id: string, reply: unknown): void {
  const { account, thread } = findThread(context, id)
  const text = readText(reply, '回复内容', 2000)
  addReply(account, thread, 'admin', text)
  // Older notifications about this feedback are marked as read: the new one leads to all replies.
  markReadAbout(account, id)
  sendNotification(account, {
    date: account.today,
    title: '你的反馈有新回复',
    content: text.trim(),
    page: '/subpages/my/feedback-detail/feedback-detail',
    params: { id },
  })
}
