import { expect, test } from 'vitest'
import { rateOfReturn, type InvestedDay } from './rateOfReturn'

const day = (before: number, bought: number, profit: number): InvestedDay => ({
  before,
  opening: before + bought,
  profit,
})
/** A month with hardly any money. */
const month = Array.from({ length: 20 }, () => day(300, 0, 0))

test.each<[trades: string, days: InvestedDay[], rate: number]>([
  ['a large purchase on the last day', [...month, day(300, 10_000, -200)], -0.02],
  ['units sold on the day of their purchase', [day(0, 10_000, 200), day(0, 10_000, 200)], 0.04],
  ['the same beside a small holding', [...month, day(300, 10_000, 200), ...month], 0.02],
  [
    'a sale that pays for a purchase',
    [day(300, 0, -30), day(10_000, 10_000, 0), day(10_000, 0, 500), ...month],
    0.047,
  ],
])('relates the profit to the money invested: %s', (_trades, days, rate) => {
  expect(rateOfReturn(days)).toBeCloseTo(rate, 3)
})
