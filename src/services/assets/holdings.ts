import type { Asset, PriceRefreshResult } from '@/records/assets'
import type { Portfolio, PortfolioDisplaySettings } from '@/records/portfolios'
import { request } from '@/utils/request'

/** The calls about portfolios and holdings that many areas share. None changes the answer. */

const assetPath = (id: string) => `/assets/${encodeURIComponent(id)}`
const settingsPath = (id: string) => `/portfolios/${encodeURIComponent(id)}/display-settings`

export function getPortfolios(): Promise<Portfolio[]> {
  return request<Portfolio[]>({ url: '/portfolios/' })
}

export function getAllAssets(): Promise<Asset[]> {
  return request<Asset[]>({ url: '/assets/' })
}

export function getPortfolioAssets(portfolioId: string): Promise<Asset[]> {
  return request<Asset[]>({ url: '/assets/', params: { portfolio_id: portfolioId } })
}

export function getAsset(id: string): Promise<Asset> {
  return request<Asset>({ url: assetPath(id) })
}

export function refreshAssetPrice(id: string): Promise<PriceRefreshResult> {
  return request<PriceRefreshResult>({ url: `${assetPath(id)}/refresh-price`, method: 'POST' })
}

/** Bare or in an envelope with `code`. */
export function getPortfolioDisplaySettings(portfolioId: string): Promise<unknown> {
  return request({ url: settingsPath(portfolioId) })
}

export function updatePortfolioDisplaySettings(
  portfolioId: string,
  data: Partial<PortfolioDisplaySettings>,
): Promise<unknown> {
  return request({ url: settingsPath(portfolioId), method: 'PUT', data })
}
