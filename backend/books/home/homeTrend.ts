import type { HomeTrendAnswer } from '../../../src/records/home'
import type { Account } from '../../account'
import { cashSettings, cashValuesOn } from '../cash/cash'
import { fromCny, mainCurrency, sum } from '../display'
import { totalsOf } from '../totals'
import { rangeStart, recordedSince, totalValues, trendDates } from '../trend'
import { countedCash } from './homeStats'

/** Total assets over time. */
export function homeTrend(account: Account, range: string): HomeTrendAnswer {
  const { book, today } = account
  const holdings = book.holdings()
  const traced = account.setting('total_trend_trace_history')
  const withEarlier = [true, 'true', 'True', 1, '1'].includes(traced as string)
  const begun = holdings.flatMap((holding) => recordedSince(book, holding, withEarlier) ?? [])
  if (!begun.length) return { empty: true }
  const first = begun.reduce((earliest, date) => (date < earliest ? date : earliest))
  const start = rangeStart(range, today)
  const dates = trendDates(start > first ? start : first, today)
  const totals = totalValues(book, holdings, dates, withEarlier)
  if (cashSettings(account).include_in_total) {
    const cash = cashValuesOn(account, dates, withEarlier)
    cash.forEach((value, place) => (totals[place] = sum([totals[place]!, value])))
  }
  const currency = mainCurrency(account)
  const shown = totals.map((total, place) => fromCny(total, currency, dates[place]!))
  // The last point is the total that stands above the chart.
  const { value } = totalsOf(book, holdings, currency, today)
  const cash = countedCash(account)
  totals[totals.length - 1] = sum([value.cny, cash.cny])
  shown[shown.length - 1] = sum([value.display, cash.display])
  return {
    empty: false,
    categories: dates,
    series: [{ name: '总资产', data: totals }],
    net_worth_series: null,
    liability_series: null,
    has_liability: false,
    display_currency: currency,
    display_series: currency === 'CNY' ? null : [{ name: '总资产', data: shown }],
    display_net_worth_series: null,
    display_liability_series: null,
  }
}
