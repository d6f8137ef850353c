import type { DailyProfitDetail } from '../../../src/records/profitRanks'
import type { Account } from '../../account'
import { portfolioHistory } from '../portfolios/history'
import { contributionsOf } from './contributions'
import { profitOfDay } from './periods'

/** What made up the profit of one day, with the figures that the calendar has of it. */
export function dayDetail(account: Account, date: string): DailyProfitDetail {
  const { book } = account
  const days = book.holdings().flatMap((holding) => {
    const [figures] = book.days(holding, date)
    return figures?.date === date && figures.daily ? { holding, figures } : []
  })
  const found = contributionsOf(account, date, days, (id) => {
    const held = portfolioHistory(account, id).find((day) => day.date === date)!
    return {
      return_rate: profitOfDay(account, date, id).return_rate,
      amount: held.totalAmount,
      display_amount: held.display_amount ?? null,
    }
  })
  return { ...found, total_return_rate: profitOfDay(account, date).return_rate }
}
