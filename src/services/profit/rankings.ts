import type { Endpoint } from '@/api/endpoint'
import { readFigure } from '@/api/numbers'
import {
  getCumulativeProfitAssets,
  getCumulativeProfitPortfolios,
  getProfitAssets,
  getProfitPortfolios,
  getXirrAssets,
  getXirrPortfolios,
  type ProfitOrder,
  type Ranking,
} from '@/api/profitRanks'
import { shownProfit, type Ranked, type RankingKind } from './rankRows'

export type RankScope = 'portfolio' | 'asset'
export type RankedKind = Exclude<RankingKind, 'daily'>
export const rankScopes = [
  { value: 'portfolio', label: '组合' },
  { value: 'asset', label: '资产' },
] as const

export const everything = { value: 'all', label: '全部组合' }

/** The options for limiting a figure to one portfolio. The backend's entry for all portfolios is replaced. */
export const portfolioChoices = (
  portfolios: readonly { id: string; name: string }[],
  maskName: (name: string) => string,
) => [
  everything,
  ...portfolios
    .filter(({ id }) => id !== everything.value)
    .map(({ id, name }) => ({ value: id, label: maskName(name) })),
]

export const rankingCalls: Record<RankedKind, Record<RankScope, Endpoint>> = {
  holding: { portfolio: getProfitPortfolios, asset: getProfitAssets },
  cumulative: { portfolio: getCumulativeProfitPortfolios, asset: getCumulativeProfitAssets },
  annual: { portfolio: getXirrPortfolios, asset: getXirrAssets },
}

export interface RankOrder {
  label: string
  /** Only for rankings that the backend sorts. */
  by?: ProfitOrder
  descending: boolean
}

const byAmount: RankOrder[] = [
  { label: '按金额降序', descending: true },
  { label: '按金额升序', descending: false },
]
export const rankOrders: Record<RankedKind, RankOrder[]> = {
  holding: [
    ...byAmount.map((order) => ({ ...order, by: 'pnl' as const })),
    { label: '按收益率降序', by: 'rate', descending: true },
    { label: '按收益率升序', by: 'rate', descending: false },
  ],
  cumulative: byAmount,
  annual: [
    { label: '按年化降序', descending: true },
    { label: '按年化升序', descending: false },
  ],
}

type Lists = Pick<Ranking<Ranked>, 'profit_top' | 'loss_top'>

/**
 * Sorts both lists by the signed figure: the descending order begins with the largest gain and the smallest loss.
 * Rankings sorted by the backend are only reversed.
 */
export function arrangeRanking(
  { profit_top, loss_top }: Lists,
  { by, descending }: RankOrder,
  kind: RankedKind,
  currency?: string,
): Lists {
  if (by) {
    return descending
      ? { profit_top, loss_top }
      : { profit_top: [...profit_top].reverse(), loss_top: [...loss_top].reverse() }
  }
  const figure = (row: Ranked) => (kind === 'annual' ? readFigure(row.xirr) : shownProfit(row, currency)) ?? 0
  const sorted = (rows: Ranked[]) =>
    [...rows].sort((one, other) => (figure(other) - figure(one)) * (descending ? 1 : -1))
  return { profit_top: sorted(profit_top), loss_top: sorted(loss_top) }
}
