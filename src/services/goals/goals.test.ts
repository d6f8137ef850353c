import { expect, test } from 'vitest'
import type { Goal } from '@/api/goals'
import { getTodayString } from '@/utils/format'
import {
  dueText,
  goalMoney,
  goalShare,
  inOrder,
  readGoalOrder,
  ringText,
  savedMoney,
  timeLeft,
} from './goals'

const goal = (more: Partial<Goal>): Goal => ({
  id: '1',
  name: '养老金',
  target_amount: 1_000_000,
  target_currency: 'CNY',
  target_date: null,
  current_amount: 0,
  remaining: 0,
  achieved: false,
  progress: 0,
  days_left: null,
  ...more,
})

test('shortens amounts without a sign, and shows a goal that misses a cent as not reached', () => {
  expect(goalMoney(150_000, 'CNY')).toBe('¥15.0万')
  expect(goalMoney(-250, 'HKD')).toBe('HK$250.00')
  expect(goalMoney(9999.5, 'JPY')).toBe('JP¥9,999.50')
  expect(savedMoney(goal({ current_amount: 999_999.99 }))).toBe('¥99.9万')
  expect(savedMoney(goal({ current_amount: 194_946.76 }))).toBe('¥19.5万')
  expect(savedMoney(goal({ current_amount: 1_000_000, achieved: true }))).toBe('¥100.0万')
})

test.each([
  [0, '0%'],
  [0.05, '<0.1%'],
  [45, '45%'],
  [45.26, '45.3%'],
  [99.99, '99.9%'],
  [130.25, '130.3%'],
])('shows a share of %s percent as %s', (percent, text) => expect(goalShare(percent)).toBe(text))

test('shows whole percentages, and 100 only for a reached goal', () => {
  expect([0, 0.4, 34.9, 99.99, 100, 135.4].map(ringText)).toEqual(['0%', '<1%', '35%', '99%', '100%', '135%'])
})

test('sorts goals by the number of their target, regardless of currency', () => {
  const dollars = goal({ id: 'usd', target_amount: 500, target_currency: 'USD' })
  const yuan = goal({ id: 'cny', target_amount: 600, progress: 3 })
  expect(inOrder([dollars, yuan], 'amount')).toEqual([yuan, dollars])
  expect(inOrder([dollars, yuan], 'progress')).toEqual([yuan, dollars])
  expect(readGoalOrder('size')).toBe('custom')
})

test('describes the remaining time of each goal', () => {
  const texts = [null, 0, 12, 800, -3].map((days_left) => timeLeft(goal({ days_left })))
  expect(texts).toEqual(['未设目标日期', '今天到期', '还有 12 天', '还有 2 年 2 个月', '已过期 3 天'])
  // The service may omit the number of days, e.g. if it is 0.
  expect(timeLeft(goal({ target_date: getTodayString() }))).toBe('今天到期')
  expect(dueText(goal({ target_date: '2030-06-01T00:00:00', days_left: 12 }))).toBe(
    '目标日期 2030-06-01 · 还有 12 天',
  )
})
