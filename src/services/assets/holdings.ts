import type { Asset, PriceRefreshResult } from '@/records/assets'
import type { CashAccount } from '@/records/cash'
import type { Portfolio, PortfolioDisplaySettings } from '@/records/portfolios'
import { request, type RequestOptions } from '@/utils/request'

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

export type CashLinkMode = 'inherit' | 'cash' | 'none'

/** Its caller tells of a failure. */
export function updateAssetCashLink(assetId: string, mode: CashLinkMode): Promise<unknown> {
  return request({
    url: `/cash/assets/${encodeURIComponent(assetId)}/link`,
    method: 'PUT',
    data: { mode },
    errorDisplay: 'silent',
  })
}

/** In per cent; null clears it. */
export function updateAssetSubscriptionFeeRate(
  assetId: string,
  rate: number | null,
  options?: Pick<RequestOptions, 'errorDisplay'>,
): Promise<unknown> {
  return request({
    url: `${assetPath(assetId)}/subscription-fee-rate`,
    method: 'PUT',
    data: { rate },
    ...options,
  })
}

export interface CashAccountQuery {
  ensure?: boolean
  include_disabled?: boolean
  currency?: string
}

/** Bare or in `data`. */
export function getCashAccounts(
  query: CashAccountQuery = {},
): Promise<CashAccount[] | { data?: CashAccount[] }> {
  return request<CashAccount[] | { data?: CashAccount[] }>({ url: '/cash/accounts', params: { ...query } })
}
