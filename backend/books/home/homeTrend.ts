import type { HomeTrendResponse } from '../../../src/api/home'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { mainCurrency } from '../display'
import { owedOn } from '../liabilities/netWorth'
import { wealthTrend } from '../trend'

/** Total assets over time. */
export function homeTrend(account: Account, range: string): HomeTrendResponse {
  const traced = account.setting('total_trend_trace_history')
  const withEarlier = [true, 'true', 'True', 1, '1'].includes(traced as string)
  const currency = mainCurrency(account)
  const trend = wealthTrend(account, range, currency, withEarlier)
  if (!trend) return { empty: true }
  const hasDebts = account.count('liabilities') > 0
  const owed = owedOn(account, trend.dates, withEarlier, currency)
  const subtractDebts = (assets: number[], debts: number[]) =>
    assets.map((value, index) => round(value - debts[index]!, 2))
  const line = (name: string, data: number[]) => (hasDebts ? { name, data } : null)
  const isForeign = currency !== 'CNY'
  return {
    empty: false,
    categories: trend.dates,
    series: [{ name: '总资产', data: trend.cny }],
    net_worth_series: line('净资产', subtractDebts(trend.cny, owed.cny)),
    liability_series: line('总负债', owed.cny),
    has_liability: hasDebts,
    display_currency: currency,
    display_series: isForeign ? [{ name: '总资产', data: trend.display }] : null,
    display_net_worth_series: isForeign ? line('净资产', subtractDebts(trend.display, owed.display)) : null,
    display_liability_series: isForeign ? line('总负债', owed.display) : null,
  }
}
