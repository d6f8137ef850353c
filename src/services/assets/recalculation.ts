import type { Asset } from '@/api/assets'

const isUnderWay = (status: unknown) => status === 'pending' || status === 'running'

/** The backend still works out the holding's cost or profit: it is worth asking again in a moment. */
export const isRecalculating = (asset: Asset) =>
  isUnderWay(asset.cost_price_status) || isUnderWay(asset.cumulative_pnl_status)
