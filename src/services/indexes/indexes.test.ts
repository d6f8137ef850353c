// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { IndexAnalysis, IndexCandidate, IndexMember, IndexOverviewItem } from '@/api/indexes'
import { useUserStore } from '@/stores/user'
import { levelFigures } from './analysisFigures'
import {
  candidateGroups,
  candidateTag,
  chosenAtFirst,
  selectionQuestion,
  suggestedUnassigned,
} from './candidates'
import { formatIndexNumber, isIndexNameShort, levelText, moneyText, performanceOf } from './figures'
import { actionFor, emptyWords, sectionsOf, withPreference } from './indexList'
import { rankedMembers } from './members'
import { tradeFilters } from './tradeRecords'
import { indexTrendChart } from './trendChart'

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().userInfo = { id: 'someone' }
})

test.each([
  [1234567.891, '1,234,567.89', '1,234,568'],
  [-1234.5, '-1,234.50', '-1,235'],
  [0, '0.00', '0'],
  ['3945.5', '3,945.50', '3,946'],
  ['1,234', '—', '--'],
  [null, '—', '--'],
  ['', '—', '--'],
])('shows the level %s as %s, and as %s beside a chart', (level, exact, whole) => {
  expect([formatIndexNumber(level), levelText(level)]).toEqual([exact, whole])
})

test('shows a change with its sign, and nothing if there is none', () => {
  const shown = performanceOf({ week_1: 1.5, month_1: -0.25, month_6: 0 })
  expect(shown.map(({ text, tone }) => `${text} ${tone}`)).toEqual([
    ...['+1.50% up', '-0.25% down', '0.00% neutral', '— none'],
  ])
  expect(performanceOf(null).every(({ text }) => text === '—')).toBe(true)
})

test('shows an amount without conversion in CNY, with the sign before the symbol', () => {
  const money = { worth: -1234.5, display_worth: -173.4 }
  expect(moneyText(money, 'worth', 'USD')).toBe('-$173.40')
  expect(moneyText({ worth: 1234.5, display_worth: null }, 'worth', 'USD')).toBe('¥1,234.50')
  expect(moneyText({ worth: 1 }, 'worth', 'CNY', { signed: true })).toBe('+¥1.00')
  expect(moneyText({}, 'worth', 'USD')).toBe('--')
})

test('shortens names to ten Chinese characters or twenty letters, to leave room for a code', () => {
  const names = ['一二三四五六七八九十', '一二三四五六七八九十一', 'x'.repeat(20), 'x'.repeat(21), '']
  expect(names.map(isIndexNameShort)).toEqual([true, false, true, false, true])
})

const item = (more: Partial<IndexOverviewItem>) =>
  withPreference(
    {
      index_code: '990300.SH',
      index_name: '大盘300指数',
      index_short_name: '大盘300',
      has_position: true,
      is_hidden: false,
      force_show: false,
      ...more,
    } as IndexOverviewItem,
    {},
  )

test.each([
  [{}, '隐藏', 'hidden'],
  [{ is_hidden: true }, '显示', 'shown'],
  [{ is_hidden: true, has_position: false }, '显示', 'shown'],
  [{ force_show: true, has_position: false }, '取消显示', 'cleared'],
  [{ has_position: false }, '显示在主列表', 'shown'],
])('for an index that is %o offers "%s" in the section "%s"', (state, text, section) => {
  const before = item(state)
  const action = actionFor(before)
  const after = sectionsOf([withPreference(before, action.change)], [], '')
  expect([action.text, after.find(({ rows }) => rows.length)?.key]).toEqual([text, section])
})

test('searches names and codes of held and other indexes', () => {
  const other = { name: '医疗保健指数', short_name: '', code: '990933.CSI', current_point: 1, as_of_date: '' }
  const found = (query: string) =>
    sectionsOf([item({})], [other, { ...other, code: '990300.SH' }], query).flatMap(({ rows }) =>
      rows.map(({ name, shortCode }) => `${name} ${shortCode}`),
    )
  expect(found('')).toEqual(['大盘300 990300', '医疗保健指数 990933'])
  expect([found(' 医疗 '), found('.sh'), found('美元')]).toEqual([
    ...[['医疗保健指数 990933'], ['大盘300 990300'], []],
  ])
})

test('offers to request an index only if no asset matches', () => {
  const words = (empty_reason: 'no_asset' | 'no_matched_index' | null) =>
    emptyWords({ indexes: [], empty_reason, supported_index_count: 8 })
  expect(words('no_asset')).toMatchObject({ title: '还没有可分析的指数', asks: false })
  expect(words('no_matched_index')).toMatchObject({ asks: true, text: expect.stringContaining('8 个') })
  expect(words(null)).toMatchObject({ title: '暂无已支持的指数', asks: false })
})

const held = { has_position: true, cleared: false, current_point: 3945, as_of_date: '' }
test.each([
  [
    { ...held, cost_point: 3662, deviation_pct: 7.7, cost_candidate_count: 3, cost_included_count: 2 },
    '基于 2/3 个资产 高于成本',
  ],
  [
    { ...held, cost_point: 3662, deviation_pct: 0, cost_candidate_count: 2, cost_included_count: 2 },
    '含已实现盈亏 持平',
  ],
  [{ ...held, cost_point: null, deviation_pct: null, cost_included_count: 0 }, '未计入资产 无法计算'],
  [{ ...held, has_position: false, cleared: true }, '已清仓 已清仓'],
  [{ ...held, has_position: false }, '未建仓 未建仓'],
])('explains the cost of %o', (analysis, notes) => {
  const [, cost, deviation] = levelFigures(analysis as IndexAnalysis)
  expect(`${cost!.note} ${deviation!.note}`).toBe(notes)
})

test('sorts members by profit, with missing figures last, or by value', () => {
  const member = (asset_id: string, market_value: number | null) =>
    ({ asset_id, market_value }) as IndexMember
  const profit = (asset_id: string, cumulative_pnl: number, enabled_cumulative = true) => ({
    asset_id,
    cumulative_pnl,
    display_cumulative_pnl: null,
    enabled_cumulative,
    included_cumulative: true,
  })
  const items = [profit('C', -50), profit('A', 100), profit('D', 500, false)]
  const assets = [member('A', 1), member('B', null), member('C', -3), member('D', 9)]
  const ranked = (order: 'pnl' | 'market_value') =>
    rankedMembers({ assets, pnl_summary: { items } as IndexAnalysis['pnl_summary'] }, order)
      .map((row) => row.member.asset_id)
      .join('')
  expect([ranked('pnl'), ranked('market_value')]).toEqual(['ACDB', 'DABC'])
})

test('names the portfolios of two assets with the same name', () => {
  const asset = (asset_id: string, asset_name: string, portfolio_name: string, tx_count = 1) =>
    ({ asset_id, asset_name, code: '1', portfolio_name, tx_count }) as IndexMember
  const all = [asset('a', '联接A', '养老'), asset('b', '联接A', '孩子'), asset('c', 'ETF', '养老')]
  expect(tradeFilters([...all, asset('d', 'ETF', '孩子', 0)]).map(({ label }) => label)).toEqual([
    ...['全部资产', '联接A · 养老', '联接A · 孩子', 'ETF'],
  ])
})

const candidate = (more: Partial<IndexCandidate>): IndexCandidate => ({
  asset_id: 'x',
  asset_name: '中盘增强',
  code: '980112',
  portfolio_name: '',
  member_source: '',
  status: 'other',
  bound_index_code: '',
  bound_index_name: '',
  has_buy: true,
  possibly_incomplete: false,
  ...more,
})
const index = { code: '990300.SH', name: '大盘300指数' }

test('asks before using an asset of another index, or one that tracks none', () => {
  const elsewhere = { bound_index_code: '990905.SH', bound_index_name: '中盘500' }
  const questionFor = (more: Partial<IndexCandidate>) => selectionQuestion(candidate(more), index, '中盘增强')
  expect(questionFor({ status: 'included' })).toBeUndefined()
  expect(questionFor({})).toMatchObject({ title: '确认关联这个资产？' })
  expect(questionFor(elsewhere)?.content.split('\n')).toEqual([
    '系统没有识别出「中盘增强」跟踪「大盘300指数」。',
    '除非是我们的映射漏了，否则这多半是选错了 —— 请确认它确实跟踪这条指数。',
    '它当前纳入「中盘500」，继续加入会把它移动到本方案。',
  ])
  const suggested = candidate({ status: 'suggested_not_included', ...elsewhere })
  expect(selectionQuestion(suggested, index, '')).toMatchObject({ title: '该资产已在其他指数' })
  expect(suggestedUnassigned([suggested, candidate({ asset_id: 'free' })], index)).toEqual(['free'])
  const tags = [elsewhere, { has_buy: false }, { possibly_incomplete: true }, {}]
  expect(tags.map((more) => candidateTag(candidate(more)))).toEqual([
    ...['已在中盘500', '无买入记录', '交易可能不完整', ''],
  ])
})

test('initially selects the current assets, or for a new index the purchased ones that track it', () => {
  const all = [
    candidate({ asset_id: 'in', status: 'included' }),
    candidate({ asset_id: 'bought', status: 'suggested_not_included', asset_name: 'ETF' }),
    candidate({ asset_id: 'counted', status: 'suggested_not_included', has_buy: false }),
  ]
  expect([chosenAtFirst(all, true), chosenAtFirst(all, false)]).toEqual([['in'], ['bought']])
  expect(candidateGroups(all, 'etf').suggested.map(({ asset_id }) => asset_id)).toEqual(['bought'])
  expect(candidateGroups(all, '没有').isEmpty).toBe(true)
})

const quotes = [
  { date: '2026-12-21', close: 100 },
  { date: '2026-12-22', close: 110 },
]
const trade = { asset_id: '', asset_name: '', code: '', portfolio_name: '', amount: 1, display_amount: 1 }
const analysed = {
  index_name: '大盘',
  quotes,
  has_position: true,
  cost_point: 150,
  timeline: [
    { ...trade, date: '2026-12-19', point_date: '2026-12-21', direction: 'buy' as const, point: 100 },
    { ...trade, date: '2026-12-22', direction: 'sell' as const, point: 110 },
    { ...trade, date: '2020-01-02', direction: 'buy' as const, point: 90 },
  ],
}

test('the axis includes the cost only if it is shown, and transactions are on their dates', () => {
  const chartWith = (cost: boolean, trades: boolean, more = {}) =>
    indexTrendChart({ ...analysed, ...more }, { cost, trades })!
  const axis = ({ options }: ReturnType<typeof chartWith>) => [options.yAxis?.min, options.yAxis?.max]
  expect(axis(chartWith(true, true))).toEqual([96, 154])
  expect(axis(chartWith(false, true))).toEqual([99.2, 110.8])
  expect(axis(chartWith(true, true, { has_position: false }))).toEqual([99.2, 110.8])
  expect(axis(chartWith(false, false, { quotes: [{ date: '2026-12-22', close: 0 }] }))).toEqual([-1, 1])
  const marks = chartWith(true, true).data.series[0]!.markPoint as { data: { coord: number[] }[] }
  expect(marks.data.map(({ coord }) => coord)).toEqual([
    [0, 100],
    [1, 110],
  ])
  expect(chartWith(true, false).data.series[0]!.markPoint).toBeUndefined()
  expect(indexTrendChart({ ...analysed, quotes: [] }, { cost: true, trades: true })).toBeUndefined()
})
