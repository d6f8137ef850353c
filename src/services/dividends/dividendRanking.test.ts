import { expect, test } from 'vitest'
import type { RankedDividends } from '@/api/dividends'
import { countedDividends, firstRanked } from './dividendRanking'

test("counts this year or all years, and uses the total if this year's figure is missing, but not if it is 0", () => {
  const asset = (id: string, total: number, year: number | null) =>
    ({
      asset_id: id,
      total_earned: total,
      display_total_earned: total,
      ratio: 50,
      this_year_earned: year,
      display_this_year_earned: year,
      this_year_ratio: year === null ? null : 0,
    }) as RankedDividends
  const all = [asset('none', 5, 0), asset('unknown', 8, null), asset('some', 20, 8)]
  expect(countedDividends(all[0]!, 'this_year')).toEqual({ amount: 0, display: 0, ratio: 0 })
  expect(countedDividends(all[1]!, 'this_year')).toEqual({ amount: 8, display: 8, ratio: 50 })
  const order = (mode: 'this_year' | 'cumulative') =>
    firstRanked(all, mode, 3).map(({ asset_id }) => asset_id)
  expect([order('this_year'), order('cumulative')]).toEqual([
    ['unknown', 'some', 'none'],
    ['some', 'unknown', 'none'],
  ])
})
