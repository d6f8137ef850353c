import type { HomeTrendAnswer } from '../../../src/records/home'
import type { Account } from '../../account'
import { mainCurrency } from '../display'
import { wealthTrend } from '../trend'

/** Total assets over time. */
export function homeTrend(account: Account, range: string): HomeTrendAnswer {
  const traced = account.setting('total_trend_trace_history')
  const withEarlier = [true, 'true', 'True', 1, '1'].includes(traced as string)
  const currency = mainCurrency(account)
  const trend = wealthTrend(account, range, currency, withEarlier)
  if (!trend) return { empty: true }
  return {
    empty: false,
    categories: trend.dates,
    series: [{ name: '总资产', data: trend.cny }],
    net_worth_series: null,
    liability_series: null,
    has_liability: false,
    display_currency: currency,
    display_series: currency === 'CNY' ? null : [{ name: '总资产', data: trend.display }],
    display_net_worth_series: null,
    display_liability_series: null,
  }
}
