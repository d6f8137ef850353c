import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { fundSourceLabel, groupLinkedAssets } from './linkedAssets'

const asset = (id: string, change: Partial<Asset> = {}): Asset => ({
  id,
  name: id,
  portfolio_id: 'p1',
  portfolio_name: '日常',
  is_custom: true,
  ...change,
})

test('only offers suitable holdings in the same currency, those of the current portfolio first', () => {
  const assets = [
    asset('deposit'),
    asset('share', { is_custom: false }),
    asset('dollars', { original_currency: 'USD' }),
    asset('money fund', {
      is_custom: false,
      can_be_linked_asset: true,
      portfolio_id: 'p2',
      portfolio_name: '养老',
    }),
    asset('self', { portfolio_id: 'p2' }),
    asset('loose', { portfolio_id: '', portfolio_name: undefined }),
  ]
  const groups = groupLinkedAssets(assets, { assetId: 'self', currency: 'CNY', portfolioId: 'p2' })
  expect(groups.map((group) => [group.name, group.assets.map(({ id }) => id)])).toEqual([
    ['养老', ['money fund']],
    ['日常', ['deposit']],
    ['其他', ['loose']],
  ])
})

test('the row names the payment account', () => {
  expect(['buy', 'initial', 'dividend', 'adjustment'].map(fundSourceLabel)).toEqual([
    '资金来源',
    '资金来源',
    '资金去向',
    '',
  ])
})
