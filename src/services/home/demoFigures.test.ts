import { expect, test } from 'vitest'
import { demoData } from './demoFigures'

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

test('what a guest sees adds up, on the home tab and in the sample charts', () => {
  const { homeStats, analysisCharts } = demoData
  const { totalAssets, net_worth, distribution = [], topAssets = [], liability_summary } = homeStats
  const [pie, line] = analysisCharts.map((chart) => chart.demoData)
  expect([
    sum(distribution.map(({ value }) => value)),
    sum(topAssets.map(({ amount }) => amount)),
    Array.isArray(pie) && sum(pie.map(({ value }) => value)),
    !Array.isArray(line) && line?.series?.[0]?.data.at(-1),
    net_worth! + liability_summary.total_outstanding,
    net_worth! + sum(liability_summary.categories.map(({ amount }) => amount)),
  ]).toEqual(Array(6).fill(totalAssets))
})
