import type { DailyProfitDetail } from '../../../src/records/profitRanks'
import type { Account } from '../../account'
import { contributionsOf } from './contributions'
import { profitOfDay } from './periods'

/** What made up the profit of one day, with the figures that the calendar has of it. */
export function dayDetail(account: Account, date: string): DailyProfitDetail {
  const { book } = account
  const days = book.holdings().flatMap((holding) => {
    const figures = book.days(holding).findLast((day) => day.date <= date)
    return figures?.date === date && figures.daily ? { holding, figures } : []
  })
  const { return_rate } = profitOfDay(account, date)
  return { ...contributionsOf(account, date, days), total_return_rate: return_rate }
}
