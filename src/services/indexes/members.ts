import type { CostExcludedReason, IndexAnalysis, IndexMember, IndexProfitItem } from '@/api/indexes'
import { readFigure } from '@/api/numbers'

/** The sort orders for the assets of an index. */

export type MemberOrder = 'pnl' | 'market_value'
export const memberOrders: { value: MemberOrder; label: string }[] = [
  { value: 'pnl', label: '累计收益' },
  { value: 'market_value', label: '持仓市值' },
]
export const readMemberOrder = (stored: unknown): MemberOrder =>
  stored === 'market_value' ? 'market_value' : 'pnl'

export interface RankedMember {
  member: IndexMember
  /** Undefined if the asset's cumulative profit is switched off. */
  profit?: IndexProfitItem
}

/** Assets without a profit come last. Equal ones keep their order. */
export function rankedMembers(
  { assets, pnl_summary }: Pick<IndexAnalysis, 'assets' | 'pnl_summary'>,
  order: MemberOrder,
): RankedMember[] {
  const profits = new Map(pnl_summary?.items.map((item) => [item.asset_id, item]))
  const rows = (assets ?? []).map((member) => {
    const profit = profits.get(member.asset_id)
    return {
      member,
      profit: profit?.enabled_cumulative === true ? profit : undefined,
      earned: readFigure(profit?.cumulative_pnl) ?? -Infinity,
    }
  })
  const marketValueOf = ({ member }: RankedMember) => readFigure(member.market_value) ?? 0
  const descending = (one: number, other: number) => (one === other ? 0 : other - one)
  return rows.sort((one, other) =>
    order === 'market_value'
      ? descending(marketValueOf(one), marketValueOf(other))
      : Number(!one.profit) - Number(!other.profit) || descending(one.earned, other.earned),
  )
}

/** Whether the asset is missing in the average purchase level for a reason that the user can fix. */
export const lacksCost = ({ cost_included, cost_excluded_reason }: IndexMember) =>
  !cost_included && cost_excluded_reason !== 'cleared'

const recomputed = '持仓金额和收益不受影响；补录买入后会重新计算。'
const reasons: Record<CostExcludedReason | 'other', { text: string; note: string; records?: boolean }> = {
  no_buy: {
    text: '它没有买入记录，无法折算成指数点位。如果你有历史买入，可以补录后再看。',
    note: recomputed,
    records: true,
  },
  net_sell: {
    text: '它的卖出金额不低于买入金额，无法计算当前成本点位。如果还有未记录的买入，可以补录后再看。',
    note: recomputed,
    records: true,
  },
  point_missing: {
    text: '这个资产的部分买入/卖出日期没有对应的指数点位（可能是当天没有指数数据，或历史点位还没覆盖到），所以暂时算不出成本点位。点位数据补齐后会自动恢复。',
    note: '持仓金额和收益不受影响；指数点位数据补齐后会自动重算。',
  },
  cleared: { text: '它已清仓，不参与当前成本点位。', note: '持仓金额和收益不受影响。' },
  other: { text: '它当前未计入成本点位。', note: recomputed },
}

/** Why an asset isn't included in the average purchase level, and whether recording purchases would help. */
export const exclusionWords = ({ cost_excluded_reason: reason }: IndexMember) =>
  reasons[reason && Object.hasOwn(reasons, reason) ? reason : 'other']
