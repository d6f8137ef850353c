import { shareOf } from '@/api/numbers'
import type { AssetSort, Portfolio, PortfolioXirrConfig } from '@/api/portfolios'
import { compareNames, shareText } from '@/services/assets/holdingLists'
import { parseServerDate } from '@/utils/format'

export function readXirrConfig(response: Partial<PortfolioXirrConfig> = {}): PortfolioXirrConfig {
  return {
    portfolio_id: response.portfolio_id ?? '',
    xirr_enabled: response.xirr_enabled ?? false,
    xirr: response.xirr ?? null,
    holding_asset_count: response.holding_asset_count ?? 0,
    enabled_asset_count: response.enabled_asset_count ?? 0,
    unenabled_asset_count: response.unenabled_asset_count ?? 0,
    unenabled_assets: Array.isArray(response.unenabled_assets) ? response.unenabled_assets : [],
    incomplete_assets: response.incomplete_assets ?? [],
  }
}

/** Separates closed portfolios, if the user wants them collapsed. */
export function splitPortfolios(
  portfolios: Portfolio[],
  collapseCleared: boolean,
): { active: Portfolio[]; collapsed: Portfolio[] } {
  const isCollapsed = (portfolio: Portfolio) => collapseCleared && portfolio.is_cleared === true
  return {
    active: portfolios.filter((portfolio) => !isCollapsed(portfolio)),
    collapsed: portfolios.filter(isCollapsed),
  }
}

/** "custom" keeps the backend's order. */
export function sortPortfolios(portfolios: Portfolio[], sort: AssetSort): Portfolio[] {
  const amount = (portfolio: Portfolio) => portfolio.total_amount ?? 0
  if (sort === 'amount_desc') return portfolios.toSorted((a, b) => amount(b) - amount(a))
  if (sort === 'amount_asc') return portfolios.toSorted((a, b) => amount(a) - amount(b))
  if (sort === 'name_asc') return portfolios.toSorted((a, b) => compareNames(a.name, b.name))
  return portfolios
}

/** The portfolio's share in the value of all portfolios. Cash accounts aren't included. */
export const portfolioShare = (portfolio: Portfolio, owned: number): string =>
  `占组合合计 ${shareText(shareOf(portfolio.total_amount ?? 0, owned))}`

const day = 86_400_000

/** Whether the only portfolio is old enough to suggest showing it without the list. */
export function isSettledPortfolio(portfolio: Portfolio, now: number): boolean {
  const created = parseServerDate((portfolio.create_time ?? '').replace(' ', 'T'))?.getTime()
  return created !== undefined && now - created >= day
}
