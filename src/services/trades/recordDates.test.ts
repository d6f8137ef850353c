import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { defaultRecordDate, navDateChips, weekdayOf } from './recordDates'

const fund: Asset = { id: 'a1', portfolio_id: 'p1', name: '基金' }
const share: Asset = { ...fund, is_exchange_traded: true }

/** 2026-03-06 is a Friday. */
const tradingDays = new Set(['2026-03-05', '2026-03-06', '2026-03-09', '2026-03-10'])
async function checkTradingDay(date: string) {
  const before = [...tradingDays].filter((day) => day < date).at(-1) ?? ''
  return { is_trading_day: tradingDays.has(date), prev_trading_day: before, next_trading_day: '' }
}

test.each<[string, Asset, string, string, string[], string]>([
  ['a share on a Monday', share, 'buy', '2026-03-09', [], '2026-03-06'],
  ['a share on a Sunday', share, 'buy', '2026-03-08', [], '2026-03-06'],
  ['a share on a Tuesday', share, 'buy', '2026-03-10', ['2026-03-08'], '2026-03-09'],
  ['a fund with a fresh net value', fund, 'buy', '2026-03-10', ['2026-03-01'], '2026-03-01'],
  ['a fund with an old one', fund, 'buy', '2026-03-10', ['2026-02-23'], '2026-03-09'],
  ['a dividend of a share', share, 'dividend', '2026-03-10', ['2026-03-06'], '2026-03-06'],
])('%s begins with its last priced day', async (_, asset, type, today, recentNavDates, expected) => {
  expect(await defaultRecordDate({ asset, type, today, recentNavDates, checkTradingDay })).toBe(expected)
})

test('starts with today if the request fails', async () => {
  const question = { asset: share, type: 'buy', today: '2026-03-10', recentNavDates: [] }
  const checkTradingDay = () => Promise.reject(new Error('offline'))
  expect(await defaultRecordDate({ ...question, checkTradingDay })).toBe('2026-03-10')
})

test('offers today unless its price is already known', () => {
  expect(navDateChips(['2026-03-09'], '2026-03-10').map((chip) => chip.label)).toEqual(['今日', '03-09'])
  expect(navDateChips(['2026-03-10'], '2026-03-10').map((chip) => chip.label)).toEqual(['03-10'])
  expect(weekdayOf('2026-03-06')).toBe('周五')
})
