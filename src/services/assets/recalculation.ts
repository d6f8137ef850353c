import type { Asset } from '@/api/assets'

const isUnderWay = (status: unknown) => status === 'pending' || status === 'running'

/** Whether the backend is still calculating the holding's cost or profit, so that it should be requested again. */
export const isRecalculating = (asset: Asset) =>
  isUnderWay(asset.cost_price_status) || isUnderWay(asset.cumulative_pnl_status)
