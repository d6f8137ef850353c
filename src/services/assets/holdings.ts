import type { Portfolio, PortfolioDisplaySettings } from '@/records/portfolios'
import { request } from '@/utils/request'

/** The calls about portfolios that many areas share. None changes the answer. */

export function getPortfolios(): Promise<Portfolio[]> {
  return request<Portfolio[]>({ url: '/portfolios/' })
}

export function updatePortfolioDisplaySettings(
  portfolioId: string,
  data: Partial<PortfolioDisplaySettings>,
): Promise<unknown> {
  return request({
    url: `/portfolios/${encodeURIComponent(portfolioId)}/display-settings`,
    method: 'PUT',
    data,
  })
}
