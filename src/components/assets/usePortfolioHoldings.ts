import { useAnswer } from '@/composables/useAnswer'
import { showToast } from '@/platform/dialogs'
import { getAssets, type Asset } from '@/records/assets'
import { isRecalculating } from '@/services/assets/recalculation'
import { lastAnswer } from '@/utils/lastAnswer'

/** What a record doesn't tell takes no room on the device either. */
const withoutGaps = (holding: Asset) =>
  Object.fromEntries(Object.entries(holding).filter(([, value]) => value != null)) as unknown as Asset

/** The holdings of one portfolio, asked for again while the backend works out their costs and profits. */
export const usePortfolioHoldings = (portfolioId: () => string) =>
  useAnswer(getAssets, () => (portfolioId() ? { portfolio_id: portfolioId() } : undefined), {
    copy: lastAnswer('assets', { most: 5, part: (holdings) => holdings.map(withoutGaps) }),
    pollWhile: (holdings) => holdings.some(isRecalculating),
    onPollingGivenUp: () => showToast({ title: '收益仍在计算中，稍后下拉刷新', duration: 2500 }),
  })
