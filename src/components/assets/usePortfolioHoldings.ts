import { useAnswer, type AnswerOptions } from '@/composables/useAnswer'
import { showToast } from '@/platform/dialogs'
import { getAssets, type Asset } from '@/records/assets'
import { isRecalculating } from '@/services/assets/recalculation'

type Options = Pick<AnswerOptions<{ portfolio_id?: string }, Asset[]>, 'copy'>

/** The holdings of one portfolio, asked for again while the backend works out their costs and profits. */
export const usePortfolioHoldings = (portfolioId: () => string, options: Options = {}) =>
  useAnswer('assets', () => (portfolioId() ? { portfolio_id: portfolioId() } : undefined), getAssets, {
    ...options,
    pollWhile: (holdings) => holdings.some(isRecalculating),
    onPollingGivenUp: () => showToast({ title: '收益仍在计算中，稍后下拉刷新', duration: 2500 }),
  })
