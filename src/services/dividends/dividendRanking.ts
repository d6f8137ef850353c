import type { RankedDividends, RankedShare } from '@/api/dividends'

/** Whether the ranking counts the dividends of this year or of all years. */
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

/** If `this_year_earned` is null, it equals the total of all years; without dividends this year, it is 0. */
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

/** One portfolio's dividends in the chosen mode. If those of this year are unknown, returns those of all years. */
export const countedShare = (share: RankedShare, mode: RankingMode): Counted =>
  mode === 'this_year' && typeof share.this_year_earned === 'number'
    ? {
        amount: share.this_year_earned,
        display: share.display_this_year_earned,
        ratio: share.this_year_ratio,
      }
    : { amount: share.earned, display: share.display_earned, ratio: share.ratio }

/** The top entries. Equal amounts keep their order. */
export const firstRanked = (assets: RankedDividends[], mode: RankingMode, count: number): RankedDividends[] =>
  [...assets]
    .sort((one, other) => countedDividends(other, mode).amount - countedDividends(one, mode).amount)
    .slice(0, count)
