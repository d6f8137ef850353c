import { expect, test } from 'vitest'
import { demoData } from './demoFigures'

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

test("the demo's figures add up", () => {
  const { homeStats } = demoData
  const { totalAssets, net_worth, distribution = [], topAssets = [], liability_summary } = homeStats
  expect([
    sum(distribution.map(({ value }) => value)),
    sum(topAssets.map(({ amount }) => amount)),
    net_worth! + liability_summary.total_outstanding,
    net_worth! + sum(liability_summary.categories.map(({ amount }) => amount)),
  ]).toEqual(Array(4).fill(totalAssets))
})
