import { expect, test } from 'vitest'
import type { HomeStats } from '@/api/home'
import { distributionOf, isEmptyStats } from './homeFigures'

const slice = (name: string, value: number) => ({ name, value, percent: value > 0 ? 1 : 0 })

test.each<[string, HomeStats | undefined, boolean]>([
  ['no answer yet', undefined, false],
  ['nothing recorded', { totalAssets: 0, topAssets: [], distribution: [] }, true],
  ['everything sold', { totalAssets: 0, topAssets: [], distribution: [slice('养老', 0)] }, false],
  ['an overdrawn account', { totalAssets: -5, topAssets: [], distribution: [] }, false],
  ['debts alone', { totalAssets: 0, net_worth: -5, topAssets: [], distribution: [] }, false],
])('the demo stands in for who never recorded anything: %s', (_, stats, isEmpty) => {
  expect(isEmptyStats(stats)).toBe(isEmpty)
})

test('the ring omits empty portfolios, and names overdrawn ones', () => {
  const distribution = [slice('现金账户', -20), slice('旧组合', 0), slice('养老', 100)]
  expect(distributionOf({ distribution }).map(({ name, percentage }) => name + percentage)).toEqual([
    '养老100.0',
    '现金账户0.0',
  ])
})
