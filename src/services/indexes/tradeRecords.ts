import type { IndexMember } from '@/api/indexes'

/** The filters by asset. If two have the same name, the portfolio is added. */
export function tradeFilters(assets: IndexMember[]): { value: string; label: string }[] {
  const traded = assets.filter(({ tx_count }) => tx_count > 0)
  const labelOf = ({ asset_name, code }: IndexMember) => asset_name || code || '--'
  const isShared = (label: string) => traded.filter((asset) => labelOf(asset) === label).length > 1
  return [
    { value: 'all', label: '全部资产' },
    ...traded.map((asset) => {
      const label = labelOf(asset)
      const portfolioName = isShared(label) && asset.portfolio_name
      return { value: asset.asset_id, label: portfolioName ? `${label} · ${portfolioName}` : label }
    }),
  ]
}
