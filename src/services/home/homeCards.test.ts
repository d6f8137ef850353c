import { expect, test } from 'vitest'
import type { HomeStats } from '@/api/home'
import type { LiabilitySummary } from '@/api/liabilities'
import { fromFirstValue } from '@/services/charts/chartResponse'
import { dividendMoney, dividendRecordQuery, onlyShare } from '@/services/dividends/dividendEvents'
import { readArticles } from '@/services/help/articles'
import { getAnchorStatusText } from '@/services/market/priceAnchors'
import { describeDebts } from './liabilityBrief'
import { profitRows } from './profitRows'
import { missingAnswer, surveyAnswers } from './survey'

const stats: HomeStats = {
  holdingPnl: -645,
  displayHoldingPnl: 50,
  holdingPnlOriginal: -90,
  originalCurrency: 'USD',
  dailyPnlRate: 0.5,
  updatedCount: 3,
  totalCount: 4,
  cumulativePnl: 12,
  cumulativeCoverage: 12,
  fxPnl: -706,
}

test('shows a profit in one currency, with the colour of the shown figure', () => {
  const [day, whole] = profitRows(stats)
  expect(day).toMatchObject({ amount: '-645.00', sign: 'down', own: '-90.00 USD', note: '更新 3/4' })
  expect(day?.fx).toEqual({ text: '-¥706.00', sign: 'down' })
  expect(whole).toMatchObject({ label: '累计收益', amount: '+12.00', note: '覆盖 12 项', rate: '' })
  const [inDollars] = profitRows({ ...stats, displayCurrency: 'USD' })
  expect(inDollars).toMatchObject({ amount: '+$50.00', sign: 'up', own: '' })
  const [lost] = profitRows({ ...stats, displayCurrency: 'USD', displayHoldingPnl: -50 })
  expect(lost).toMatchObject({ amount: '-$50.00', sign: 'down' })
})

test.each([
  // The difference between price and target price, in percent of the target price.
  ['buy', 100, '需跌 50.00%', 'neutral'],
  ['sell', -50, '需涨 100.00%', 'neutral'],
  ['sell', -10, '需涨 11.11%', 'neutral'],
  ['buy', 5, '需跌 4.76%', 'near'],
  ['buy', -3.5, '已跌破 3.50%', 'triggered'],
  ['sell', 2, '已涨破 2.00%', 'triggered'],
  ['sell', null, '--', 'neutral'],
])('a target price to %s at a gap of %s: %s', (direction, gap, text, className) => {
  expect(getAnchorStatusText(direction, gap)).toEqual({ text, className })
})

test('shows a debt without a converted amount in CNY', () => {
  const summary: LiabilitySummary = {
    used_liability: true,
    has_active: true,
    total_outstanding: 700,
    active_count: 5,
    top_items: [
      { id: 'l', name: '房贷', principal: 1000, outstanding: 250, cny_amount: 250, display_outstanding: 35 },
    ],
    next_monthly_amount: null,
    display_currency: 'USD',
    display_total_outstanding: null,
    display_next_monthly_amount: null,
  }
  expect(describeDebts(summary)).toEqual({
    total: '¥700.00',
    next: '',
    remaining: 4,
    items: [{ id: 'l', name: '房贷', amount: '$35.00', repaid: '已还本金 75.0%' }],
  })
})

test("records a dividend in the holding's settlement currency", () => {
  const share = {
    dividend_id: 'a_2026-03-02',
    asset_id: 'a',
    portfolio_name: '',
    quantity: 10,
    earned: 176.5,
    display_earned: 176.5,
    settled_earned: 25,
    has_recorded: false,
    ratio: 100,
  }
  const event = {
    asset_id: 'a',
    system_asset_id: 'us-a',
    asset_name: '',
    asset_code: '',
    ex_date: '2026-03-02',
    record_date: '',
    pay_date: '',
    cash_div_tax: 2.5,
    quantity: 10,
    amount: 176.5,
    display_amount: 176.5,
    original_currency: 'USD',
    status: 'unrecorded',
    sub_holdings: [share],
  }
  expect(dividendRecordQuery(event, share)).toMatchObject({
    amount: '25',
    date: '2026-03-02',
    dividendId: 'a_2026-03-02',
  })
  // A backend that names the holding differently, and converts no amount.
  const sent = { ...event, asset_id: undefined, assetId: 'b', sub_holdings: [] } as never
  expect(dividendRecordQuery(sent, onlyShare(sent))).toEqual({
    assetId: 'b',
    type: 'dividend',
    date: '2026-03-02',
    amount: '176.5',
    cashDivTax: '2.5',
    quantity: '10',
  })
  // It may also state the parts of a dividend without these figures.
  const part = { portfolio_name: '', asset_id: 'b' }
  const partly = { ...event, cash_div_tax: null, sub_holdings: [part] } as never
  expect(dividendRecordQuery(partly, onlyShare(partly))).toMatchObject({
    assetId: 'b',
    amount: '176.5',
    cashDivTax: '',
    quantity: '10',
  })
  expect(dividendMoney({ amount: 176.5, display: null }, 'USD')).toBe('¥176.50')
})

test("a chart begins one point before its first value, and isn't cut without any", () => {
  const data = { xAxis: ['1', '2', '3', '4'], series: [{ name: '', data: [0, null, 0, 5] }] }
  expect(fromFirstValue(data)).toMatchObject({ xAxis: ['3', '4'], series: [{ data: [0, 5] }] })
  const none = { xAxis: ['1', '2'], series: [{ name: '', data: [0, 0] }] }
  expect(fromFirstValue(none)).toBe(none)
})

test('keeps the order of articles, and ignores invalid data', () => {
  const list = [2, undefined, 1].map((sort, index) => ({ path: `/${index}`, title: 'a', sort }))
  expect(readArticles({ articles: list })?.map(({ path }) => path)).toEqual(['/1', '/2', '/0'])
  expect(readArticles('<html>')).toBeUndefined()
  expect(readArticles({ articles: [null, { title: 'a' }] })).toEqual([])
})

test('a survey can be sent although it requires an answer of an unknown type', () => {
  const questions = [
    { id: 'a', title: '甲', question_type: 'slider', required: true },
    { id: 'b', title: '乙', question_type: 'text', required: true },
    {
      id: 'c',
      title: '丙',
      question_type: 'single_choice',
      required: true,
      options: [
        { id: '1', content: '是' },
        { id: '2', content: '其他', allow_custom: true },
      ],
    },
  ]
  const entries = {
    a: { optionIds: [], text: '' },
    b: { optionIds: [], text: ' ' },
    c: { optionIds: [] as string[], text: ' 说明 ' },
  }
  expect(missingAnswer(questions, entries)).toBe('请填写：乙')
  entries.b.text = '好 '
  expect(missingAnswer(questions, entries)).toBe('请选择：丙')
  entries.c.optionIds = ['1']
  expect(missingAnswer(questions, entries)).toBe('')
  expect(surveyAnswers(questions, entries)).toEqual([
    { question_id: 'a', option_ids: [] },
    { question_id: 'b', text_content: '好 ' },
    { question_id: 'c', option_ids: ['1'] },
  ])
  entries.c.optionIds = ['2']
  expect(surveyAnswers(questions, entries)[2]).toMatchObject({ text_content: '说明' })
})
