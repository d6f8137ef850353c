import { getAssets, type Asset } from '@/api/assets'
import { useQuery } from '@/composables/useQuery'
import { showToast } from '@/platform/dialogs'
import { isRecalculating } from '@/services/assets/recalculation'
import { devicePersister } from '@/utils/devicePersister'

/** Drops empty fields, to save storage on the device. */
const withoutGaps = (holding: Asset) =>
  Object.fromEntries(Object.entries(holding).filter(([, value]) => value != null)) as unknown as Asset

/** The holdings of one portfolio, refetched while the backend recalculates their costs and profits. */
export const usePortfolioHoldings = (portfolioId: () => string) =>
  useQuery(getAssets, () => (portfolioId() ? { portfolio_id: portfolioId() } : undefined), {
    persister: devicePersister('assets', { maxCopies: 5, part: (holdings) => holdings.map(withoutGaps) }),
    pollWhile: (holdings) => holdings.some(isRecalculating),
    onPollingTimeout: () => showToast({ title: '收益仍在计算中，稍后下拉刷新', duration: 2500 }),
  })
