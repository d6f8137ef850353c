import { describe, expect, test } from 'vitest'
import type { ContributionRow } from '@/api/allocation'
import { coverageTone, hhiWording, levelOf } from './concentration'
import {
  breakdownOf,
  contributionLine,
  getIndexDisplayName,
  isLookThrough,
  shortIndexCode,
} from './contribution'
import { amountText, exposureNotes, percentText, ringOf, splitParts, sumOfParts, weightText } from './figures'

describe('figures', () => {
  test.each([
    [{ value: 1234.5, display_value: 170 }, 'CNY', '¥1,234.50'],
    [{ value: 1234.5, display_value: 170 }, 'USD', '$170.00'],
    // An amount in CNY never gets the symbol of another currency.
    [{ value: 1234.5 }, 'USD', '¥1,234.50'],
    [{ value: null, display_value: 170 }, 'USD', '--'],
    [{ value: 0 }, undefined, '¥0.00'],
  ])('shows %o in %s as %s', (record, currency, text) => {
    expect(amountText(record, 'value', currency)).toBe(text)
  })

  test('draws a ring in one currency, with shares of all assets', () => {
    const slice = (display_value: number | null) => ({
      key: 'a',
      name: 'A',
      value: 70,
      display_value,
      ratio: 16.67,
    })
    expect(ringOf([slice(10), slice(20)], 'USD')).toMatchObject({
      data: [{ value: 10, share: 16.67 }, {}],
      currency: 'USD',
    })
    expect(ringOf([slice(10), slice(null)], 'USD')).toMatchObject({
      data: [{ value: 70 }, {}],
      currency: 'CNY',
    })
    expect(ringOf([slice(null)], 'CNY').data[0]!.color).toBe('#0052D9')
  })

  test('returns no sources for a distribution without a value', () => {
    const split = { total_amount: 400, system_amount: 300, custom_amount: 100 }
    expect(splitParts(split, 'CNY').map(({ amount, percent }) => [amount, percent])).toEqual([
      ['¥300.00', '75.0%'],
      ['¥100.00', '25.0%'],
    ])
    expect(splitParts({ total_amount: 0, system_amount: 0, custom_amount: 0 }, 'CNY')).toEqual([])
    expect(splitParts(undefined, 'CNY')).toEqual([])
  })

  test('rounds the total of several shares once, so that it equals that of a single part', () => {
    const shareOfAll = (...ratios: number[]) =>
      percentText(sumOfParts(ratios.map((ratio) => ({ value: 1, ratio }))).ratio)
    expect([shareOfAll(5.146), shareOfAll(3, 1.5), shareOfAll(2.04, 2.04)]).toEqual(['5.1%', '4.5%', '4.1%'])
  })

  test.each([
    [{ direct_exposure: 5, fund_exposure: 3 }, ['股票', '基金']],
    [{ direct_exposure: 5, fund_exposure: 0 }, ['股票']],
    // The service may omit 0.
    [{ fund_exposure: 3 }, ['基金']],
    [{}, []],
  ])('names the kinds of holdings behind an industry with %o', (industry, kinds) => {
    expect(exposureNotes(industry).map(([kind]) => kind)).toEqual(kinds)
  })

  test('gives weights the decimals that they need', () => {
    expect([12.5, 30, 0.05, null].map(weightText)).toEqual(['12.5%', '30%', '0.05%', '--'])
    expect([12.345, null].map(percentText)).toEqual(['12.3%', '0.0%'])
  })
})

test('returns the rating at each limit, and none without data', () => {
  expect([2500, 2499.9, 1500, 1499.9, null].map(hhiWording)).toEqual([
    ...['高度集中', '中度集中', '中度集中', '相对分散', '相对分散'],
  ])
  expect([80, 79.9, 50, 49.9, undefined].map(coverageTone)).toEqual([
    ...['success', 'warning', 'warning', 'danger', 'danger'],
  ])
  const metrics = { industry_hhi: 1, top10_ratio: 1, top3_industry_ratio: 1, effective_count: 1 }
  const label = (level?: string, second?: string) =>
    levelOf({ level, level_v2: { level: second }, metrics }).label
  expect([label('low', 'mid'), label('low'), label('low', ''), label(), label('huge')]).toEqual([
    ...['适度集中', '较为分散', '较为分散', '--', '--'],
  ])
})

test('omits the exchange from index names', () => {
  expect([' 990300.CSI ', '.SH', '990300', undefined].map(shortIndexCode)).toEqual([
    ...['990300', '.SH', '990300', ''],
  ])
  expect([getIndexDisplayName('大盘300指数 ', ' '), getIndexDisplayName('大盘300指数', '大盘300')]).toEqual([
    ...['大盘300指数', '大盘300'],
  ])
})

describe('contributions', () => {
  const row: ContributionRow = {
    key: 'a',
    asset_id: 'a',
    name: '大盘ETF',
    code: '519801',
    portfolio_name: '养老',
    value: 150,
    ratio: 10,
    asset_amount: 1000,
    weight_pct: 15,
    weight_date: '2024-03-05',
  }
  const index = { source_type: '指数穿透', index_code: '990300.SH', index_name: '大盘300指数' }
  const stale = { is_stale: true, stale_days: 120 }
  const active = { source_type: '主动基金穿透', weight_kind: 'fund' }
  const plain = (text: string | null | undefined) => text ?? ''
  const masks = { maskName: plain, maskCode: plain, maskFigure: plain }

  test.each<[string, Partial<ContributionRow>, string, [string, string]]>([
    ['overview-market', index, 'source', ['养老', '']],
    ['equity-industry', index, 'source', ['指数穿透 · 990300', '']],
    ['equity-industry', index, 'underlying', ['', '']],
    ['equity-industry', { source_type: '指数穿透' }, 'source', ['指数穿透（前十大）', '']],
    ['concentration-stock', { ...active, ...stale }, 'source', ['主动基金穿透', '持仓 3-5']],
    [
      'concentration-stock',
      { ...index, ...stale, weight_date: '一季度' },
      'source',
      ['指数穿透 · 990300', '权重 一季度'],
    ],
  ])('in %s %o of the view %s says %j', (type, more, view, [detail, badge]) => {
    const line = contributionLine({ ...row, ...more }, type, view as 'source')
    expect([line.detail, line.stale]).toEqual([detail, badge])
  })

  const textsOfBreakdown = (more: Partial<ContributionRow>, type = 'concentration-stock') => {
    const found = breakdownOf(
      { ...row, ...more },
      { title: '澜川银行', display_currency: 'CNY' },
      type,
      masks,
    )
    return {
      facts: found.facts.map(({ value }) => value),
      sum: [found.asset, found.weightLabel, found.weight, found.contribution],
      actions: found.actions.map(({ key, isMain }) => (isMain ? `${key}!` : key)),
    }
  }
  test.each<[string, Partial<ContributionRow>, string, ReturnType<typeof textsOfBreakdown>]>([
    [
      'an index fund',
      index,
      'concentration-industry',
      {
        facts: ['指数穿透', '大盘300指数（990300）', '15%', '2024-03-05'],
        sum: ['¥1,000.00', '该行业合计权重', '15%', '¥150.00'],
        actions: ['index!', 'asset'],
      },
    ],
    [
      'an index fund without its index',
      { source_type: '指数穿透', weight_kind: 'fund', ...stale },
      'concentration-stock',
      {
        facts: ['指数穿透（前十大兜底）', '15%', '2024-03-05（120 天未更新）'],
        sum: ['¥1,000.00', '澜川银行占净值比', '15%', '¥150.00'],
        actions: ['fund!', 'asset'],
      },
    ],
    [
      'the share itself',
      { source_type: '直接持仓', weight_pct: 100, asset_amount: null },
      'concentration-stock',
      {
        facts: ['直接持仓', '100%'],
        sum: ['¥150.00', '计入比例', '100%', '¥150.00'],
        actions: ['asset!'],
      },
    ],
    [
      'a fund of which little is known',
      { ...active, value: null, weight_pct: null, weight_date: undefined, asset_id: undefined },
      'concentration-stock',
      {
        facts: ['主动基金穿透', '--', '—'],
        sum: ['¥1,000.00', '澜川银行占净值比', '--', '--'],
        actions: ['fund!'],
      },
    ],
  ])('%s tells how its part was worked out', (_, more, type, expected) => {
    expect(textsOfBreakdown(more, type)).toEqual(expected)
  })

  test("masks a stock's name in the sum, too", () => {
    const hidden = { ...masks, maskName: () => '**' }
    const weightLabelOf = (title: string) =>
      breakdownOf({ ...row, ...active }, { title, display_currency: 'CNY' }, 'concentration-stock', hidden)
        .weightLabel
    expect(['澜川银行', ''].map(weightLabelOf)).toEqual(['**占净值比', '该股票占净值比'])
  })

  test('only explains the calculation for stocks in funds', () => {
    const types = ['overview-risk', 'equity-industry', 'concentration-stock', 'underlying-asset']
    expect(types.map(isLookThrough)).toEqual([false, true, true, true])
  })
})
