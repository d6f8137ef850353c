import { expect, test } from 'vitest'
import type { DailyQuoteHolding, DailyQuotes } from '@/api/market'
import { getThisYear } from '@/utils/serviceDay'
import {
  compareQuoteChange,
  coverageText,
  gainLabel,
  getQuoteCategory,
  groupQuotes,
  statusText,
  type QuoteView,
} from './operatorQuotes'

const row = (name: string, more: Partial<DailyQuoteHolding> = {}): DailyQuoteHolding => ({
  system_asset_id: name,
  name,
  code: name,
  type: 'fund',
  market: 'a',
  kind: 'published',
  is_exchange_traded: false,
  amount: 100,
  ...more,
})
const none = { kind: 'none' }
const names = (rows: DailyQuoteHolding[]) => rows.map(({ name }) => name)

test('lists gains first, then unchanged holdings, then losses, each followed by rows without a figure', () => {
  const rows = [
    row('+2', { change_pct: 2 }),
    row('up', { change_pct: null, direction: 1 }),
    row('0', { change_pct: 0 }),
    row('-1', { change_pct: -1 }),
    row('+5', { change_pct: 5 }),
  ]
  const sorted = (order: 'asc' | 'desc') =>
    names(rows.toSorted((one, other) => compareQuoteChange(one, other, order)))
  expect(sorted('desc')).toEqual(['+5', '+2', 'up', '0', '-1'])
  expect(sorted('asc')).toEqual(['-1', '0', '+2', '+5', 'up'])
})

test('shows three views of the same rows', () => {
  const rows = [
    row('big', { ...none, amount: 900, type: 'stock', is_exchange_traded: true }),
    row('small', { change_pct: 1, amount: 10, gain_display: 0.1 }),
    row('middle', { change_pct: 2, amount: 50, gain_display: null }),
    row('last', { ...none, amount: 1 }),
  ]
  const groupTexts = (view: QuoteView, onlyValued = true, of = rows) =>
    groupQuotes(of, { view, order: 'desc', onlyValued }).map(({ title, rows: own, count, startsCollapsed }) =>
      [title, count, ...names(own), startsCollapsed && 'collapsed'].filter(Boolean).join(' '),
    )
  expect(groupTexts('pct')).toEqual(['有涨跌 2 middle small', '暂无预估 2 big last collapsed'])
  expect(groupTexts('amount')).toEqual(['全部资产 2 / 4 middle small'])
  expect(groupTexts('amount', false)).toEqual(['全部资产 4 big middle small last'])
  expect(groupTexts('category')).toEqual(['基金 · 场外 3 middle small last', '股票 · A股 1 big'])
  const unknown = [row('one', none), row('two', none)]
  expect(groupTexts('pct', true, unknown)).toEqual(['暂无预估 2 one two'])
  expect(groupTexts('amount', true, unknown)).toEqual(['全部资产 2 one two'])
  expect(groupQuotes(rows, { view: 'category', order: 'desc', onlyValued: true })[0]).toMatchObject({
    sum: 0.1,
    expandText: '展开 3 只（2 只有预估）',
  })
  expect(getQuoteCategory({ type: 'stock', market: '', is_exchange_traded: true }).title).toBe('股票 · 场内')
})

test('summarises all rows', () => {
  const holdings = [...Array.from({ length: 9 }, (_, index) => row(String(index))), row('none', none)]
  const covered = (covered_amount: number) => coverageText(holdings, { covered_amount, total_amount: 1000 })
  expect([covered(999.5), covered(500)]).toEqual([
    '10 只中 9 只有数 · 金额占 99.9%',
    '10 只中 9 只有数 · 金额占 50%',
  ])
  // The last trading day in New York isn't today, so its profit isn't included.
  for (const gain_display of [null, undefined]) {
    const abroad = row('us', { gain: 5, gain_display })
    expect(coverageText([abroad, row('new', { gain: null, gain_display })])).toBe('2 只中 1 只有数')
  }
  expect([coverageText([]), coverageText([row('none', none)])]).toEqual(['', '1 只均未算出今日涨跌'])

  const year = getThisYear()
  expect(gainLabel({ market_status: 'closed', ref_date: `${year}-05-06` }, true)).toBe('05-06 盈亏（含估算）')
  expect(gainLabel({ market_status: 'intraday', ref_date: `${year}-05-06` }, false)).toBe('今日盈亏')

  const hk = { market: 'hk', label: '港股', text: '盘中', time: '10:00' }
  const texts: [DailyQuotes, string][] = [
    [{ market_sessions: [hk] }, '港股 盘中 · 10:00'],
    [{ market_sessions: [hk, hk] }, ''],
    [{ market_status: 'intraday', data_time: '2026-12-22 10:31:00' }, '盘中 · 10:31'],
    [
      { market_status: 'closed', holdings: [row('us', { market: 'us', is_exchange_traded: true })] },
      'A股 休市',
    ],
    [{}, ''],
  ]
  for (const [quotes, text] of texts) expect(statusText(quotes)).toBe(text)
})
