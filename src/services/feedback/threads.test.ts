import { expect, test } from 'vitest'
import type { FeedbackReply, FeedbackStatus } from '@/api/feedback'
import { feedbackPreview, feedbackTypeLabel, replyObstacle } from './threads'

test.each([
  ['', ''],
  ['净值不对', '净值不对'],
  ['净'.repeat(80), '净'.repeat(80)],
  ['净'.repeat(81), `${'净'.repeat(80)}...`],
  [`${'净'.repeat(79)}👨‍👩‍👧值`, `${'净'.repeat(79)}👨‍👩‍👧...`],
  ['第一行\n第二行', '第一行 第二行'],
  ['【资产申请】\n资产代码：609001\n市场：A股', '资产代码：609001 市场：A股...'],
  ['【标题】之后还有话\n第二行', '【标题】之后还有话 第二行'],
  ['【只有标题】', '【只有标题】'],
])('previews %j as %j', (content, preview) => expect(feedbackPreview(content)).toBe(preview))

test.each<[string, FeedbackStatus, number, string]>([
  ['2026-12-01T08:00:00Z', 'processed', 99, ''],
  ['2026-12-01T07:59:00Z', 'pending', 0, '反馈已超过30天，无法回复'],
  ['2026-12-01T07:59:00Z', 'ignored', 0, '反馈已超过30天，无法回复'],
  // A time without a zone is China's time.
  ['2026-12-01T16:00:00', 'pending', 0, ''],
  ['2026-12-20T08:00:00Z', 'ignored', 100, '等待回复中'],
  ['2026-12-20T08:00:00Z', 'pending', 100, '对话轮数已达上限'],
])('sent %s, %s, with %i replies: "%s"', (create_time, status, count, obstacle) => {
  const replies = Array<FeedbackReply>(count)
  expect(replyObstacle({ create_time, status, replies }, Date.parse('2026-12-31T08:00:00Z'))).toBe(obstacle)
})

test('shows an unknown type unchanged', () => {
  expect(['ocr_issue', 'new_kind', 'constructor'].map(feedbackTypeLabel)).toEqual([
    ...['图片识别', 'new_kind', 'constructor'],
  ])
})
