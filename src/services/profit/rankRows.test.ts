import { expect, test } from 'vitest'
import type { TodayProfitRanking } from '@/api/profitRanks'
import { arrangeRanking, everything, portfolioChoices, rankOrders } from './rankings'
import { assetRows, portfolioRows, type Masks, type Ranked, type RankWords } from './rankRows'
import { todayProgress, todayTitle } from './todayRanking'
import { statusTags, unmaintainedGroups } from './unmaintained'

const masks: Masks = {
  maskName: (name) => name || '--',
  maskCode: (code) => code || '--',
  maskFormatted: (text) => text || '--',
}
const asset: Ranked = {
  id: 'a',
  name: '潮声互联',
  code: '09801',
  portfolio_name: '港股',
  amount: 800,
  display_amount: 112.5,
  pnl: 645,
  display_pnl: -50,
  return_rate: -0.0525,
  cost_basis: 700,
  xirr: '7.1',
}
const row = (change: Partial<Ranked>, words: Partial<RankWords>) =>
  assetRows([{ ...asset, ...change }], { kind: 'holding', masks, ...words })[0]

test.each<[string, Partial<Ranked>, Partial<RankWords>, object]>([
  ['in CNY', {}, {}, { figure: '+¥645.00', tone: 'up', notes: ['港股 · 09801 · 市值 ¥800.00'] }],
  [
    'in dollars the colour follows the dollars',
    {},
    { currency: 'USD' },
    { figure: '-$50.00', tone: 'down', rate: '-5.25%', notes: ['港股 · 09801 · 市值 $112.50'] },
  ],
  ['without its twin', { display_pnl: null }, { currency: 'USD' }, { figure: '--', tone: 'neutral' }],
  ['without a cost there is no rate', { cost_basis: null }, {}, { rate: '--', rateTone: undefined }],
  ['nothing gained', { pnl: 0, return_rate: 0 }, {}, { figure: '¥0.00', tone: 'up', rate: '+0.00%' }],
  [
    'a small loss isn\'t "+0.00%"',
    { pnl: -11.16, return_rate: 0 },
    {},
    { figure: '-¥11.16', rate: '0.00%', rateTone: 'down' },
  ],
  ['to be set right', { status: 'need_calibration' }, { kind: 'cumulative' }, { warning: '建议校准' }],
  ['estimated', { status: 'estimated' }, { kind: 'cumulative' }, { warning: undefined }],
  ['without a code, in a full list', { code: '' }, { kind: 'cumulative', isPage: true }, { notes: ['港股'] }],
  ['annual return', {}, { kind: 'annual', isPage: true }, { figure: '+7.10%', notes: ['港股 · 09801'] }],
  ['no annual return', { xirr: null }, { kind: 'annual' }, { figure: '--' }],
  [
    'sold out today',
    { is_cleared: true, amount: 0 },
    { kind: 'daily' },
    { notes: ['09801 · 已清仓', '港股'] },
  ],
  ['waiting for its price', { pnl: null }, { kind: 'daily' }, { figure: '待更新', tone: 'neutral' }],
])('a ranked asset: %s', (_, change, words, expected) => {
  expect(row(change, words)).toMatchObject(expected)
})

test('a portfolio expands to its assets with their values', () => {
  const portfolio = { ...asset, id: 'p', name: '港股', total_amount: 900, updated_count: 1, total_count: 2 }
  const [whole] = portfolioRows([{ ...portfolio, assets: [asset, { ...asset, code: '' }] }], {
    kind: 'holding',
    masks,
  })
  expect(whole).toMatchObject({ name: '港股', notes: ['市值 ¥900.00 · 已更新 1/2'] })
  expect(whole!.parts!.map(({ notes }) => notes)).toEqual([['09801 · 市值 ¥800.00'], []])
  const unvalued = { ...asset, amount: null }
  const [yearly] = portfolioRows([{ ...portfolio, assets: [unvalued] }], { kind: 'annual', masks })
  expect(yearly!.parts![0]!.notes).toEqual(['09801'])
})

test.each([
  ['holding', ['****', '****']],
  ['daily', ['****', '****']],
  ['cumulative', ['****', undefined]],
  ['annual', ['+7.10%', undefined]],
] as const)('masks all figures of the %s ranking, except annual returns', (kind, figures) => {
  const { figure, rate } = row({}, { kind, masks: { ...masks, maskFormatted: () => '****' } })!
  expect([figure, rate]).toEqual(figures)
})

test('masks the names of portfolios in the filter, too, except "all"', () => {
  const portfolios = [
    { id: 'all', name: '全部组合' },
    { id: 'p1', name: '养老' },
  ]
  const hidden = { value: 'p1', label: '*' }
  expect(portfolioChoices(portfolios, () => '*')).toEqual([everything, hidden])
})

test.each([
  ['holding', '按金额降序', [500, 100, -50, -10]],
  ['holding', '按金额升序', [100, 500, -10, -50]],
  ['cumulative', '按金额降序', [500, 100, -10, -50]],
  ['cumulative', '按金额升序', [100, 500, -50, -10]],
  ['annual', '按年化降序', [100, 500, -50, -10]],
] as const)('sorts the gains and losses of the %s ranking: %s', (kind, label, sorted) => {
  const ranked = (pnl: number, xirr: number) => ({ id: '', name: '', pnl, xirr })
  const lists = {
    profit_top: [ranked(500, 0.1), ranked(100, 0.2)],
    loss_top: [ranked(-50, -0.1), ranked(-10, -0.2)],
  }
  const order = rankOrders[kind].find((one) => one.label === label)!
  const { profit_top, loss_top } = arrangeRanking(lists, order, kind)
  expect([...profit_top, ...loss_top].map(({ pnl }) => pnl)).toEqual(sorted)
})

const day = { pnl_mode: 'live', updated_count: 7, total_count: 10 } as TodayProfitRanking
test.each<[Partial<TodayProfitRanking>, object]>([
  [{ pending_no_baseline_count: 3 }, { label: '更新已完成', count: '已更新 7/10', explains: false }],
  [{}, { label: '持续更新中', explains: false }],
  // The day's figures are final, although some funds got no price.
  [{ pnl_mode: 'settled' }, { label: '更新已完成', explains: true }],
  [
    { total_count: 0, updated_count: 0 },
    { label: '更新已完成', count: '', explains: false },
  ],
])('a day with %o', (change, expected) => {
  expect(todayProgress({ ...day, ...change })).toMatchObject(expected)
})

test('the title shows the date of the figures', () => {
  expect(todayTitle({ effective_date: '2024-05-03', date: '2024-05-04' })).toBe('5月3日收益详情')
  expect(todayTitle()).toBe('收益详情')
})

test('an asset needs data if it is held without a cost, or has no cumulative profit', () => {
  const item = {
    id: 'a',
    name: '甲',
    amount: 10,
    display_amount: 10,
    portfolio_id: 'p',
    portfolio_name: '组合',
  }
  const statuses = [
    ['none', 'calibrated', 0],
    ['calibrated', 'need_calibration', 10],
    [null, 'estimated', 10],
    ['estimated', 'estimated', 10],
  ] as const
  const items = statuses.map(([cost_price_status, cumulative_pnl_status, amount], index) => ({
    ...item,
    id: `${index}`,
    cost_price_status,
    cumulative_pnl_status,
    amount,
  }))
  const [group, ...more] = unmaintainedGroups(items)
  expect(more).toEqual([])
  expect(group!.assets.map(({ id }) => id)).toEqual(['1', '2'])
  expect(group!.assets.map(statusTags)).toMatchObject([
    [
      { text: '已校准', isDone: true },
      { text: '待校准', isDone: false },
    ],
    [{ name: '成本', text: '未维护' }],
  ])
})
