import { expect, it } from 'vitest'
import type { Asset } from '@/api/assets'
import { preferenceBatches, preferenceRows } from './dividendPreference'

it('sends one request for all holdings, otherwise one per portfolio', () => {
  const held = (portfolio_id: string, is_custom = false) => ({ portfolio_id, is_custom }) as Asset
  const portfolios = [
    { id: 'a', name: '甲' },
    { id: 'b', name: '' },
    { id: 'c', name: '丙' },
  ]
  const rows = preferenceRows(portfolios, [held('a'), held('a', true), held('b'), held('c', true)])
  expect(rows).toEqual([
    { id: 'a', name: '甲', count: 1 },
    { id: 'b', name: '未命名组合', count: 1 },
  ])
  const form = { dividendMode: 'cash', autoRecord: false, overwrites: false } as const
  const plain = { dividend_mode: 'cash', mode: 'only_unset' }
  expect(preferenceBatches(rows, true, form)).toEqual([{ scope: 'account', ...plain }])
  expect(preferenceBatches(rows.slice(1), false, { ...form, autoRecord: true, overwrites: true })).toEqual([
    {
      scope: 'portfolio',
      portfolio_id: 'b',
      dividend_mode: 'cash',
      mode: 'overwrite',
      dividend_auto_record: true,
    },
  ])
})
