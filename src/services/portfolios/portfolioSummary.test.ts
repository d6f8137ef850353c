import { describe, expect, it } from 'vitest'
import type { Portfolio } from '@/api/portfolios'
import {
  detailSummary,
  hasSummary,
  profitRows,
  summaryViews,
  tabSummary,
  totalText,
  type ProfitDensity,
} from './portfolioSummary'

const portfolio = (fields: Partial<Portfolio>): Portfolio => ({ id: '1', name: '稳健', ...fields })
const held = (currency: string, amount: number) => ({
  currency,
  symbol: '',
  amount,
  original_amount: amount / 7,
  asset_count: amount ? 1 : 0,
})

describe('the views of a summary', () => {
  it.each([
    ['only CNY', [held('CNY', 100)], false, false],
    ['only USD', [held('USD', 100)], false, false],
    ['CNY and USD', [held('CNY', 100), held('USD', 50)], true, true],
    // A currency without holdings is still listed, so only the detail page knows that one currency remains.
    ['USD beside an empty CNY', [held('CNY', 0), held('USD', 100)], false, false],
  ])('%s', (_, currency_summaries, inTab, inDetail) => {
    const shown = portfolio({ currency_summaries, total_amount: 150 })
    const offers = (rules: typeof tabSummary) =>
      summaryViews(shown, rules).some((view) => view.value === 'currency')
    expect([offers(tabSummary), offers(detailSummary)]).toEqual([inTab, inDetail])
  })

  it('calculates shares of the listed currencies on the tab, and of the portfolio on its page', () => {
    const shown = portfolio({
      total_amount: 200,
      currency_summaries: [held('USD', 25), held('CNY', 75)],
    })
    expect(tabSummary.currencyRows(shown).map((row) => row.label + row.share)).toEqual([
      'CNY75.0%',
      'USD25.0%',
    ])
    expect(detailSummary.currencyRows(shown).map((row) => row.label + row.share)).toEqual([
      'USD12.5%',
      'CNY37.5%',
    ])
  })

  it('gives an overdrawn currency no share, and none more than 100 %', () => {
    const shown = portfolio({
      total_amount: 75,
      currency_summaries: [held('USD', 100), held('CNY', -25)],
    })
    for (const rules of [tabSummary, detailSummary]) {
      expect(rules.currencyRows(shown).map(({ share }) => share)).toEqual(['100.0%', '0.0%'])
    }
  })

  it('shows nothing for a portfolio without figures', () => {
    expect(hasSummary(portfolio({}), tabSummary)).toBe(false)
    expect(hasSummary(portfolio({ position_pnl: 0 }), tabSummary)).toBe(true)
  })
})

describe('the profit rows', () => {
  const read = (fields: Partial<Portfolio>, density: ProfitDensity, rules = tabSummary) =>
    profitRows(portfolio(fields), density, rules).map(({ label, value, colour, note }) =>
      [label, value, colour, note].filter(Boolean).join(' '),
    )

  it.each<[string, Partial<Portfolio>, ProfitDensity, string[]]>([
    ['custom holdings alone', {}, 'smart', ['收益 暂无可计算项 neutral']],
    [
      'no costs yet, everything shown',
      { has_system_assets: true, total_count: 3, updated_count: 2 },
      'full',
      ['每日收益 -- neutral 已更新 2/3', '持仓收益 暂无可计算项 neutral', '累计收益 暂无可计算项 neutral'],
    ],
    [
      'some costs known',
      {
        has_system_assets: true,
        holding_pnl: -12.5,
        position_coverage: { X: 2, Y: 5 },
        cumulative_pnl_counts: { calibrated: 2, estimated: 1, need_calibration: 3, total: 0 },
      },
      'full',
      ['每日收益 -¥12.50 down', '持仓收益 待计算 neutral 已覆盖 2/5', '累计收益 未校准 neutral 已覆盖 3/6'],
    ],
    [
      'no costs of five',
      { has_system_assets: true, holding_pnl: 1, position_coverage: { X: 0, Y: 5 } },
      'smart',
      ['每日收益 +¥1.00 up'],
    ],
    [
      'the least of it',
      { has_system_assets: true, holding_pnl: 1, position_pnl: 5, cumulative_pnl: 6 },
      'minimal',
      ['每日收益 +¥1.00 up'],
    ],
    [
      'interest in the display currency',
      {
        has_deposit_interest: true,
        deposit_interest_calculated: true,
        deposit_interest: 70,
        display_deposit_interest: 10,
        display_currency: 'USD',
        position_pnl: 0,
      },
      'smart',
      ['存款利息 +$10.00 up', '持仓收益 ¥0.00 neutral'],
    ],
  ])('%s', (_, fields, density, expected) => {
    expect(read(fields, density)).toEqual(expected)
  })

  it('uses amount and colour of the shown figure', () => {
    const fields = {
      has_system_assets: true,
      holding_pnl: -285.9,
      holding_pnl_original: -1,
      original_currency: 'HKD',
      display_holding_pnl: 38.6,
      holding_pnl_rate: 0.97,
      display_currency: 'USD',
    }
    for (const rules of [tabSummary, detailSummary]) {
      expect(profitRows(portfolio(fields), 'minimal', rules)).toMatchObject([
        { value: '+$38.60', colour: 'up', rate: '+0.97%' },
      ])
    }
    // Without a rate in the response, it is calculated from the total.
    const inYuan = { ...fields, display_currency: 'CNY', display_holding_pnl: null, total_amount: 30_000 }
    const incomplete = { ...inYuan, holding_pnl_rate: undefined }
    expect(profitRows(portfolio(incomplete), 'minimal', tabSummary)).toMatchObject([
      { value: '-¥285.90', colour: 'down', rate: '-0.95%' },
    ])
  })
})

it('keeps the sign of a total in every currency', () => {
  expect(totalText(portfolio({ total_amount: -1234.5 }))).toBe('¥-1,234.50')
  expect(totalText(portfolio({ display_total_amount: -200, display_currency: 'USD' }))).toBe('$-200.00')
})
