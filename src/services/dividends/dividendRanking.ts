import type { RankedDividends, RankedShare } from '@/api/dividends'

/** What a ranking counts: this year's dividends, or those of all years. */
export type RankingMode = 'this_year' | 'cumulative'

export const rankingModes = [
  { value: 'this_year', label: '本年' },
  { value: 'cumulative', label: '累计' },
] as const

interface Counted {
  amount: number
  display: number | null
  /** In percent. */
  ratio: number
}

/** Where there is no figure of this year, the one of all years holds; a year without a dividend has 0. */
export function countedDividends(asset: RankedDividends, mode: RankingMode): Counted {
  const { total_earned, display_total_earned, ratio, this_year_earned, display_this_year_earned } = asset
  const isOfYear = mode === 'this_year'
  return {
    ...(isOfYear && typeof this_year_earned === 'number'
      ? { amount: this_year_earned, display: display_this_year_earned }
      : { amount: total_earned, display: display_total_earned }),
    ratio: (isOfYear ? asset.this_year_ratio : undefined) ?? ratio,
  }
}

/** One portfolio's part, by the same count. */
export const countedShare = (share: RankedShare, mode: RankingMode): Counted =>
  mode === 'this_year' && typeof share.this_year_earned === 'number'
    ? {
        amount: share.this_year_earned,
        display: share.display_this_year_earned,
        ratio: share.this_year_ratio,
      }
    : { amount: share.earned, display: share.display_earned, ratio: share.ratio }

/** The first ones; equal amounts stay in the order in which they came. */
export const firstRanked = (assets: RankedDividends[], mode: RankingMode, count: number): RankedDividends[] =>
  [...assets]
    .sort((one, other) => countedDividends(other, mode).amount - countedDividends(one, mode).amount)
    .slice(0, count)
