import type {
  AssetCardView,
  AssetSort,
  Portfolio,
  PortfolioDisplaySettings,
  PortfolioPayload,
  PortfolioXirrConfig,
} from '@/records/portfolios'
import type { TagChoice } from '@/records/tags'
import { compareNames, readAssetSort, shareText } from '@/services/assets/holdingLists'
import { parseServerDate } from '@/utils/format'
import { request } from '@/utils/request'

const path = (id: string) => `/portfolios/${encodeURIComponent(id)}`

export function getPortfolio(id: string): Promise<Portfolio> {
  return request<Portfolio>({ url: path(id) })
}

export function createPortfolio(data: PortfolioPayload): Promise<Portfolio> {
  return request<Portfolio>({ url: '/portfolios/', method: 'POST', data })
}

export function updatePortfolio(id: string, data: PortfolioPayload): Promise<unknown> {
  return request({ url: path(id), method: 'PUT', data })
}

export function deletePortfolio(id: string): Promise<unknown> {
  return request({ url: path(id), method: 'DELETE' })
}

export function setPortfolioTags(id: string, tagData: TagChoice[]): Promise<unknown> {
  return request({ url: `${path(id)}/tags`, method: 'PUT', data: { tagData } })
}

export function getPortfolioXirrConfig(id: string): Promise<unknown> {
  return request({ url: `${path(id)}/xirr-config` })
}

export function setPortfolioXirr(id: string, enabled: boolean): Promise<unknown> {
  return request({ url: `${path(id)}/xirr`, method: 'PUT', data: { enabled } })
}

/** What a page shows of an answer that may leave fields out. */
export function readXirrConfig(answer: unknown, portfolioId: string): PortfolioXirrConfig {
  const record = (unwrap(answer) ?? {}) as Partial<PortfolioXirrConfig>
  return {
    portfolio_id: record.portfolio_id ?? portfolioId,
    xirr_enabled: record.xirr_enabled ?? false,
    xirr: record.xirr ?? null,
    holding_asset_count: record.holding_asset_count ?? 0,
    enabled_asset_count: record.enabled_asset_count ?? 0,
    unenabled_asset_count: record.unenabled_asset_count ?? 0,
    unenabled_assets: Array.isArray(record.unenabled_assets) ? record.unenabled_assets : [],
  }
}

/** Some answers come in an envelope with `code` and `data`. */
export function unwrap(answer: unknown): unknown {
  const isEnvelope = answer !== null && typeof answer === 'object' && 'code' in answer
  return isEnvelope ? (answer as { data?: unknown }).data : answer
}

/** How dense the cards of a portfolio's holdings are, from the answer of its display settings. */
export function readCardView(answer: unknown): AssetCardView {
  const settings = unwrap(answer) as Partial<PortfolioDisplaySettings> | null | undefined
  return settings?.asset_card_view === 'compact' ? 'compact' : 'standard'
}

export function readSort(answer: unknown): AssetSort {
  return readAssetSort((unwrap(answer) as Partial<PortfolioDisplaySettings> | null | undefined)?.asset_sort)
}

export type PortfolioSort = 'custom' | 'amount_desc' | 'amount_asc' | 'name_asc'

/** Cleared portfolios are folded away when the user wants that; the others are active. */
export function splitPortfolios(
  portfolios: Portfolio[],
  foldCleared: boolean,
): { active: Portfolio[]; folded: Portfolio[] } {
  const isFolded = (portfolio: Portfolio) => foldCleared && portfolio.is_cleared === true
  return {
    active: portfolios.filter((portfolio) => !isFolded(portfolio)),
    folded: portfolios.filter(isFolded),
  }
}

/** "custom" is the backend's own order. */
export function sortPortfolios(portfolios: Portfolio[], sort: PortfolioSort): Portfolio[] {
  const amount = (portfolio: Portfolio) => portfolio.total_amount ?? 0
  if (sort === 'amount_desc') return portfolios.toSorted((a, b) => amount(b) - amount(a))
  if (sort === 'amount_asc') return portfolios.toSorted((a, b) => amount(a) - amount(b))
  if (sort === 'name_asc') return portfolios.toSorted((a, b) => compareNames(a.name, b.name))
  return portfolios
}

/** A portfolio's part of all that the user owns. */
export function portfolioShare(portfolio: Portfolio, total: number): string {
  const share = total > 0 ? ((portfolio.total_amount ?? 0) / total) * 100 : 0
  return `占比 ${shareText(share)}`
}

const day = 86_400_000

/** Whether the only portfolio is old enough to offer the display without a list. */
export function isSettledPortfolio(portfolio: Portfolio, now: number): boolean {
  const created = parseServerDate((portfolio.create_time ?? '').replace(' ', 'T'))?.getTime()
  return created !== undefined && now - created >= day
}
