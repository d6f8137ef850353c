import { newestFirst } from '../../../src/api/days'
import {
  feedbackTypes,
  type FeedbackListItem,
  type FeedbackReply,
  type FeedbackThread,
} from '../../../src/api/feedback'
import type { Account } from '../../accounts/account'
import type { Context } from '../../context'
import { fail } from '../../input/apiError'
import { oneOf, readText, type Body } from '../../input/body'
import type { StoredThread } from '../../schema/feedback'

/** The initial state of feedback. */
const unanswered = {
  status: 'pending',
  admin_remark: '',
  replies: [],
  mail_status: 'pending',
  retry_count: 0,
} as const

/** Adds the fields that are missing in feedback from former versions. */
export function completeThreads({ store, accountOf }: Pick<Context, 'store' | 'accountOf'>): void {
  for (const thread of store.listAll<Partial<StoredThread> & { id: string }>('feedback')) {
    const user_id = thread.replies ? undefined : store.ownerOf('feedback', thread.id)
    if (user_id === undefined) continue
    const complete = { images: [], contact: '', device_info: null, ...unanswered, ...thread, user_id }
    accountOf(user_id).put('feedback', thread.id, complete as unknown as StoredThread)
  }
}

const maxPictures = 3
/** In characters, as JSON. */
const maxDeviceInfoLength = 5000
const maxReplies = 100
const openFor = 30 * 24 * 60 * 60 * 1000

export function addThread(account: Account, body: Body): StoredThread {
  const { images = [], device_info = null } = body
  const type = oneOf(body.type, feedbackTypes, '反馈类型')
  const content = readText(body.content, '反馈内容', 2000)
  if (!content.trim()) fail(422, '请填写反馈内容')
  const isUploaded = (key: unknown) => account.get('uploads', key)?.content !== undefined
  if (!Array.isArray(images) || !images.every(isUploaded)) fail(422, '图片上传未完成，请重新上传')
  if (images.length > maxPictures) fail(422, `最多上传${maxPictures}张图片`)
  if (JSON.stringify(device_info).length > maxDeviceInfoLength) fail(422, '设备信息过长')
  const thread: StoredThread = {
    id: account.newId(),
    user_id: account.id,
    type,
    content,
    images: images as string[],
    contact: readText(body.contact, '联系方式', 200),
    device_info: device_info as StoredThread['device_info'],
    create_time: account.clock.now().toISOString(),
    ...unanswered,
    replies: [],
  }
  account.put('feedback', thread.id, thread)
  return thread
}

export const newestThreads = (threads: StoredThread[]): StoredThread[] =>
  threads.reverse().sort(newestFirst(({ create_time }) => create_time))

export const threadsOf = (account: Account): StoredThread[] => newestThreads(account.list('feedback'))

export const requireThread = (account: Account, id: string): StoredThread =>
  account.get('feedback', id) ?? fail(404, '反馈不存在')

export const listItem = ({ id, type, content, create_time, replies }: StoredThread): FeedbackListItem => {
  const latest = replies.findLast(({ sender_type }) => sender_type === 'admin')
  return { id, type, content, create_time, ...(latest && { reply: latest.content }) }
}

/** The operators' own notes aren't included. */
export const threadRecord = (thread: StoredThread, origin: string): FeedbackThread => ({
  id: thread.id,
  type: thread.type,
  content: thread.content,
  contact: thread.contact,
  status: thread.status,
  create_time: thread.create_time,
  images: thread.images.map((key) => `${origin}/api/v1/uploads/${key}`),
  device_info: thread.device_info,
  replies: thread.replies,
})

export function replyAsUser(account: Account, id: string, text: unknown): void {
  const thread = requireThread(account, id)
  if (account.clock.now().getTime() - Date.parse(thread.create_time) > openFor)
    fail(422, '反馈已超过30天，无法回复')
  if (thread.status === 'ignored') fail(422, '这条反馈暂时无法回复')
  if (thread.replies.length >= maxReplies) fail(422, '对话轮数已达上限')
  // A reply to closed feedback reopens it.
  const status = thread.status === 'processed' ? 'pending' : thread.status
  addReply(account, { ...thread, status }, 'user', readText(text, '回复内容'))
}

export function addReply(
  account: Account,
  thread: StoredThread,
  sender_type: FeedbackReply['sender_type'],
  text: string,
): void {
  const content = text.trim()
  if (!content) fail(422, '请输入回复内容')
  const reply = { id: account.newId(), sender_type, content, create_time: account.clock.now().toISOString() }
  account.put('feedback', thread.id, { ...thread, replies: [...thread.replies, reply] })
}
