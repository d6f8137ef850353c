import { describe, expect, it } from 'vitest'
import type { Asset } from '@/api/assets'
import type { AssetSort } from '@/api/portfolios'
import { arrangeHoldings, isClosed } from './holdingLists'

const holding = (fields: Partial<Asset>): Asset => ({
  id: fields.name ?? 'a',
  portfolio_id: 'p',
  name: 'a',
  ...fields,
})

describe('# closed positions', () => {
  it.each<[string, Partial<Asset>, boolean]>([
    ['the word of the backend', { is_cleared: true, amount: 5 }, true],
    ['its word against an empty value', { is_cleared: false, amount: 0 }, false],
    ['no word and no value', { amount: 0 }, true],
    ['no word but a value', { amount: 12.5 }, false],
    ['a running plan', { is_cleared: true, amount: 0, has_recurring_plan: true }, false],
    [
      'a foreign holding by its own value',
      { original_currency: 'USD', original_amount: 1200, amount: 0 },
      false,
    ],
    ['a foreign holding that only has a value in CNY', { original_currency: 'USD', amount: 80 }, false],
    ['a foreign holding without any value', { original_currency: 'USD', amount: null }, true],
  ])('%s', (_, fields, expected) => {
    expect(isClosed(holding(fields))).toBe(expected)
  })
})

describe('# sort order and shares', () => {
  const holdings = [
    holding({ name: '中证500', amount: 0.05, sort_order: 2 }),
    holding({ name: '阿里巴巴', amount: 100, create_time: '2024-03-01 10:00:00' }),
    holding({ name: '沪深300', amount: 0, is_cleared: false, create_time: '2023-01-01 10:00:00' }),
    holding({ name: 'b', is_cleared: true, cleared_date: '2024-01-01' }),
    holding({ name: 'c', is_cleared: true }),
    holding({ name: 'd', is_cleared: true, cleared_date: '2025-01-01' }),
  ]

  it.each<[AssetSort, string]>([
    ['custom', '中证500 沪深300 阿里巴巴'],
    ['amount_desc', '阿里巴巴 中证500 沪深300'],
    ['amount_asc', '沪深300 中证500 阿里巴巴'],
    // By pronunciation: ali, hushen, zhongzheng.
    ['name_asc', '阿里巴巴 沪深300 中证500'],
  ])('%s', (sort, expected) => {
    const { active, closed } = arrangeHoldings(holdings, sort)
    expect(active.map((item) => item.name).join(' ')).toBe(expected)
    expect(closed.map((item) => item.name).join(' ')).toBe('d b c')
  })

  it("calculates each holding's share, and never shows a small one as 0", () => {
    const shares = arrangeHoldings(holdings, 'amount_desc').active.map((item) => item.ratioStr)
    expect(shares).toEqual(['100.0%', '<0.1%', '0.0%'])
  })
})
