import type { Portfolio } from '@/records/portfolios'
import { useUserStore } from '@/stores/user'
import { readSwrCache, removeSwrCache, writeSwrCache } from '@/utils/swrCache'

const cacheKey = 'portfolio_list_cache'

/** A portfolio with a currency of its own names the user's beside it. */
const totalsCurrency = (portfolio: Portfolio) =>
  portfolio.secondary_currency || portfolio.display_currency || 'CNY'

/** The list as the device remembers it, for as long as totals are read in the same currency. */
export const portfolioListCopy = {
  read() {
    const { userInfo, mainCurrency } = useUserStore()
    const copy = readSwrCache<Portfolio[]>(cacheKey, userInfo)
    if (!Array.isArray(copy?.data) || !copy.data.length) return undefined
    return copy.data.every((each) => totalsCurrency(each) === mainCurrency) ? copy : undefined
  },
  keep(_: object, portfolios: Portfolio[]) {
    writeSwrCache(cacheKey, useUserStore().userInfo, portfolios)
  },
}

/** After a change: the device must not show the portfolios as they were. */
export const forgetPortfolioList = () => removeSwrCache(cacheKey, useUserStore().userInfo)
