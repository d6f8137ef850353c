import { sum } from '../../../src/api/numbers'
import type { DailyPortfolioRow, DailyProfitDetail } from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import { heldOn } from '../portfolios/history'
import { contributionsOf, type DayOfHolding } from './contributions'
import { profitOfDay } from './periods'

/** The breakdown of one day's profit. The total is the same as in the profit calendar. */
export function dayDetail(
  account: Account,
  date: string,
  /** Holdings whose profit of the day isn't known yet. */
  waiting: Holding[] = [],
  progressOf: (portfolioId: string) => Partial<DailyPortfolioRow> = () => ({}),
): DailyProfitDetail {
  const { book } = account
  const days = book.holdings().flatMap((holding): DayOfHolding[] => {
    const figures = book.days(holding).on(date)
    if (figures?.daily) return [{ holding, figures }]
    return waiting.includes(holding)
      ? [{ holding, figures: { ...book.valuation(holding), daily: undefined } }]
      : []
  })
  const contributions = contributionsOf(account, date, days, (id) => {
    const held = heldOn(account, id, date)
    return {
      return_rate: profitOfDay(account, date, id).return_rate,
      amount: sum(held.map(({ amount }) => amount)),
      display_amount: sum(held.map(({ display_amount }) => display_amount ?? 0)),
      ...progressOf(id),
    }
  })
  return { ...contributions, total_return_rate: profitOfDay(account, date).return_rate }
}
