import type { ProfitStatus } from '@/api/assets'
import { readFigure } from '@/api/numbers'
import type { UnmaintainedAsset } from '@/api/profitRanks'

export type MetricFilter = 'all' | 'cost_price' | 'cum_pnl'
export const metricFilters = [
  { value: 'all', label: '全部' },
  { value: 'cost_price', label: '成本未维护' },
  { value: 'cum_pnl', label: '累计未校准' },
] as const

type Status = ProfitStatus | null | undefined
/** Without a status, the user has never entered the figure. */
const isMissing = (status: Status) => !status || status === 'none' || status === 'need_calibration'

function isUnmaintained(asset: UnmaintainedAsset): boolean {
  const isHeld = (readFigure(asset.amount) ?? 0) > 0
  return (isHeld && isMissing(asset.cost_price_status)) || isMissing(asset.cumulative_pnl_status)
}

export interface UnmaintainedGroup {
  id: string
  name: string
  assets: UnmaintainedAsset[]
}

/** Groups the assets with missing figures by portfolio, in the order in which the portfolios occur. */
export function unmaintainedGroups(items: UnmaintainedAsset[]): UnmaintainedGroup[] {
  const groups = new Map<string, UnmaintainedGroup>()
  for (const asset of items.filter(isUnmaintained)) {
    const id = asset.portfolio_id || 'unknown'
    const group = groups.get(id) ?? { id, name: asset.portfolio_name || '未分组', assets: [] }
    group.assets.push(asset)
    groups.set(id, group)
  }
  return [...groups.values()]
}

const texts: Partial<Record<string, string>> = { need_calibration: '待校准', calibrated: '已校准' }

/** Estimated figures are fine, so they get no tag. */
export function statusTags({ cost_price_status, cumulative_pnl_status }: UnmaintainedAsset) {
  const tag = (name: string, status: Status) =>
    status === 'estimated'
      ? []
      : [
          {
            name,
            text: !status || status === 'none' ? '未维护' : (texts[status] ?? status),
            isDone: status === 'calibrated',
          },
        ]
  return [...tag('成本', cost_price_status), ...tag('累计', cumulative_pnl_status)]
}
