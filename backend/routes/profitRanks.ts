import {
  getCumulativeProfitAssets,
  getCumulativeProfitPortfolios,
  getProfitAssets,
  getProfitPortfolios,
  getTodayRanking,
  getUnmaintainedAssets,
  getUpdateStatus,
  getXirrAssets,
  getXirrPortfolios,
} from '../../src/api/profitRanks'
import { mainCurrency } from '../books/display'
import {
  annualReturn,
  cumulativeProfit,
  holdingProfit,
  rankAssets,
  rankPortfolios,
} from '../books/profit/ranks'
import { rankToday, updateStatus } from '../books/profit/ranksToday'
import { unmaintainedAssets } from '../books/profit/unmaintained'
import { totalsOf } from '../books/totals'
import { serve } from '../http/serve'
import { oneOf, readNumber } from '../input/body'

const readLimit = (limit: unknown) => Math.max(0, readNumber(limit, '数量') ?? 999)
const scopeOf = ({ portfolio_id, limit }: { portfolio_id?: string; limit?: string }) => ({
  portfolioId: portfolio_id,
  limit: readLimit(limit),
})
const profitBy = (order = 'pnl') => holdingProfit(oneOf(order, ['pnl', 'rate'], '排序方式'))

export const profitRanks = [
  serve(getProfitPortfolios, ({ account, limit, sort_by }) =>
    rankPortfolios(account, profitBy(sort_by), readLimit(limit)),
  ),
  serve(getProfitAssets, ({ account, sort_by, ...params }) =>
    rankAssets(account, profitBy(sort_by), scopeOf(params)),
  ),
  serve(getCumulativeProfitPortfolios, ({ account, limit }) => {
    const { book, today } = account
    const { cumulativeCounts } = totalsOf(book, book.holdings(), mainCurrency(account), today)
    return { ...rankPortfolios(account, cumulativeProfit, readLimit(limit)), coverage: cumulativeCounts }
  }),
  serve(getCumulativeProfitAssets, ({ account, ...params }) =>
    rankAssets(account, cumulativeProfit, scopeOf(params)),
  ),
  serve(getXirrPortfolios, ({ account, limit }) => rankPortfolios(account, annualReturn, readLimit(limit))),
  serve(getXirrAssets, ({ account, ...params }) => rankAssets(account, annualReturn, scopeOf(params))),
  serve(getTodayRanking, ({ account }) => rankToday(account)),
  serve(getUnmaintainedAssets, ({ account, metric_type }) => unmaintainedAssets(account, metric_type)),
  serve(getUpdateStatus, ({ account }) => updateStatus(account)),
]
