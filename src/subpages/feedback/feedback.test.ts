import { expect, test } from 'vitest'
import { getFeedbackDetail, getFeedbackList, sendFeedback } from '@/api/feedback'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../tests/signedInApp'
import FeedbackDetail from './feedback-detail/feedback-detail.vue'

test('clears the field after a reply was sent, but keeps what was typed meanwhile', async () => {
  await openApp('2026-12-23')
  await call(sendFeedback, { body: { type: 'bug', content: '曲线少了一天' } })
  const [{ id } = { id: '' }] = await call(getFeedbackList, {})
  const page = await openPage(`subpages/my/feedback-detail/feedback-detail?id=${id}`, FeedbackDetail)
  await settle()
  const field = page.get('textarea')
  for (const [text, typedOn, left] of [
    ['是昨天', '是昨天，不是今天', '是昨天，不是今天'],
    ['谢谢', '谢谢', ''],
  ] as const) {
    await field.setValue(text)
    network.fault = (_, method) => (method === 'POST' ? 'held' : undefined)
    await press('发送')
    await settle()
    await field.setValue(typedOn)
    await deliverResponses()
    await settle(1000)
    expect(field.element.value).toBe(left)
  }
  const { replies } = await call(getFeedbackDetail, { id })
  expect(replies.map(({ content }) => content)).toEqual(['是昨天', '谢谢'])
  page.unmount()
  closeApp()
})
