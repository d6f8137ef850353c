import { beforeEach, expect, test } from 'vitest'
import type { FeedbackType } from '../../../src/api/feedback'
import type { Account } from '../../accounts/account'
import { openAccounts } from '../../accounts/openAccounts'
import { openNewAccount } from '../../accounts/users'
import type { Context } from '../../context'
import { deleteOldPictures, issueTicket } from '../../files/uploads'
import { openStore } from '../../storage/store'
import { answerThread, feedbackStats, handleThread, operatorList, operatorThread } from './operators'
import { addThread, completeThreads, listItem, replyAsUser, requireThread, threadsOf } from './threads'

let now: Date
let context: Context & { origin: string }
let ann: Account
let ben: Account

beforeEach(() => {
  now = new Date('2026-12-01T02:00:00Z')
  const clock = { now: () => now, today: () => now.toISOString().slice(0, 10) }
  const store = openStore(':memory:')
  context = { store, clock, accountOf: openAccounts(store, clock), origin: 'http://here' } as typeof context
  const open = (phone: string) =>
    openNewAccount(context, 'phone', phone, { nick_name: '', since: '2026-12-01' })
  ann = open('1')
  ben = open('2')
})

const write = (type: FeedbackType = 'bug', more = {}) =>
  addThread(ann!, { type, content: '首页打不开', ...more }).id

test('an operator replies to a feedback, and the user is notified and replies', () => {
  ann!.put('uploads', 'feedback/a.png', { key: 'feedback/a.png', content: 'eA==' })
  const id = write('bug', { images: ['feedback/a.png'], contact: 'ann@example.com' })
  write('suggestion')
  answerThread(context, id, ' 已修复，见[说明](https://a.example/x) ')
  expect(ann!.list('notifications').at(-1)).toMatchObject({
    title: '你的反馈有新回复',
    content: '已修复，见[说明](https://a.example/x)',
    action_data: { page: '/subpages/my/feedback-detail/feedback-detail', params: { id } },
  })
  expect(listItem(threadsOf(ann!)[1]!).reply).toBe('已修复，见[说明](https://a.example/x)')

  replyAsUser(ann!, id, '还是不行')
  handleThread(context, { id, status: 'processing', admin_remark: '已复现' })
  handleThread(context, { id, status: 'processed' })
  expect(operatorThread(context, id)).toMatchObject({
    user_id: ann!.id,
    status: 'processed',
    admin_remark: '已复现',
    last_reply_type: 'user',
    contact: 'ann@example.com',
    images: ['http://here/api/v1/uploads/feedback/a.png'],
    replies: [{ sender_type: 'admin' }, { sender_type: 'user', content: '还是不行' }],
  })
  expect(operatorList(context, { last_reply_type: 'user' })).toMatchObject([{ id }])
  expect(feedbackStats(context)).toEqual({
    total: 2,
    need_handle: 1,
    pending: 1,
    processing: 0,
    processed: 1,
    user_replied: 1,
  })
  // A reply to a closed feedback reopens it.
  replyAsUser(ann!, id, '又打不开了')
  expect(feedbackStats(context)).toMatchObject({ need_handle: 2, pending: 2, processed: 0 })
})

test('deletes a picture that was only uploaded after a day, and keeps one that was sent with a feedback', () => {
  const upload = (scene: string) => {
    const { key } = issueTicket(ann, scene, 'png', '')
    ann.put('uploads', key, { ...ann.get('uploads', key)!, content: 'eA==' })
    return key
  }
  const keys = [upload('vision'), upload('feedback')]
  write('bug', { images: [keys[1]] })
  now = new Date('2026-12-02T02:00:00Z')
  keys.push(upload('vision'))
  expect(deleteOldPictures(context, ann.id)).toBe(0)
  now = new Date('2026-12-02T02:01:00Z')
  expect(deleteOldPictures(context, ann.id)).toBe(1)
  expect(keys.map((key) => Boolean(ann.get('uploads', key)))).toEqual([false, true, true])
})

test('only the newest of several replies to a feedback counts as unread', () => {
  const id = write()
  const other = write()
  answerThread(context, other, '收到')
  answerThread(context, id, '在查')
  answerThread(context, id, '已修复')
  const unread = ann!.list('notifications').filter(({ title, is_read }) => title.includes('反馈') && !is_read)
  expect(unread.map(({ content }) => content)).toEqual(['收到', '已修复'])
})

test('feedback from an earlier version can be answered', () => {
  const old = { id: 'v1', type: 'bug', content: '旧的', create_time: '2026-11-30T02:00:00Z' }
  context.store.put('feedback', ann!.id, 'v1', old)
  completeThreads(context)
  answerThread(context, 'v1', '已修复')
  expect(listItem(threadsOf(ann!)[0]!)).toEqual({ ...old, reply: '已修复' })
  expect(operatorThread(context, 'v1')).toMatchObject({ user_id: ann!.id, images: [], status: 'pending' })
})

test('notifies operators by email only if a mail server is configured', () => {
  const id = write()
  const statusWith = (sendMail?: Context['sendMail']) =>
    operatorThread({ ...context, sendMail }, id).mail_status
  expect([statusWith(async () => {}), statusWith()]).toEqual(['pending', 'failed'])
})

test('other users can neither read a feedback nor reply to it', () => {
  const id = write()
  expect(() => requireThread(ben!, id)).toThrow('反馈不存在')
  expect(() => replyAsUser(ben!, id, '你好')).toThrow('反馈不存在')
  expect(requireThread(ann!, id)).toMatchObject({ status: 'pending', replies: [] })
})

test('a feedback accepts replies for thirty days, at most a hundred, unless it was ignored', () => {
  const id = write()
  now = new Date('2026-12-31T02:00:00Z')
  replyAsUser(ann!, id, '第三十天')
  now = new Date('2026-12-31T02:01:00Z')
  expect(() => replyAsUser(ann!, id, '太晚了')).toThrow('反馈已超过30天，无法回复')

  const ignored = write()
  handleThread(context, { id: ignored, status: 'ignored' })
  expect(() => replyAsUser(ann!, ignored, '在吗')).toThrow('无法回复')

  const long = write()
  for (let count = 0; count < 100; count += 1) replyAsUser(ann!, long, `第${count}句`)
  expect(() => replyAsUser(ann!, long, '再来一句')).toThrow('对话轮数已达上限')
})

test.each([
  [{ type: 'praise' }, '反馈类型无效'],
  [{ content: ' \n' }, '请填写反馈内容'],
  [{ images: ['feedback/other.png'] }, '图片上传未完成'],
  [{ device_info: { model: 'x'.repeat(5000) } }, '设备信息过长'],
])('refuses %j as feedback', (wrong, reason) => {
  expect(() => write('bug', wrong)).toThrow(reason)
  expect(ann!.count('feedback')).toBe(0)
})
