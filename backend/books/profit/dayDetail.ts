import type { DailyProfitDetail } from '../../../src/records/profitRanks'
import type { Account } from '../../account'
import { sum } from '../display'
import { portfolioDay } from '../portfolios/history'
import { contributionsOf } from './contributions'
import { profitOfDay } from './periods'

/** What made up the profit of one day, with the figures that the calendar has of it. */
export function dayDetail(account: Account, date: string): DailyProfitDetail {
  const { book } = account
  const days = book.holdings().flatMap((holding) => {
    const figures = book.days(holding).on(date)
    return figures?.daily ? { holding, figures } : []
  })
  const found = contributionsOf(account, date, days, (id) => {
    const held = portfolioDay(account, id, date)
    return {
      return_rate: profitOfDay(account, date, id).return_rate,
      amount: sum(held.map(({ amount }) => amount)),
      display_amount: sum(held.map(({ display_amount }) => display_amount ?? 0)),
    }
  })
  return { ...found, total_return_rate: profitOfDay(account, date).return_rate }
}
