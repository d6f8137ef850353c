import {
  getDailyProfit,
  getProfitCalendar,
  getProfitMaintenance,
  getProfitMonths,
  getProfitOverview,
  getProfitQuarters,
  getProfitTrend,
  getProfitYears,
} from '../../src/api/profit'
import { dayDetail } from '../books/profit/dayDetail'
import { maintenanceReport, profitOverview, profitTrend } from '../books/profit/overview'
import { profitMonth, profitMonths, profitQuarters, profitYears } from '../books/profit/periods'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readDate, readInteger, readYear } from '../input/body'

const readMonth = (value: unknown) => readInteger(value, '月份', 1, 12) ?? fail(422, '请选择月份')

export const profit = [
  serve(getProfitOverview, ({ account, portfolio_id }) => profitOverview(account, portfolio_id)),
  serve(getProfitTrend, ({ account, portfolio_id, range, metric }) =>
    profitTrend(account, {
      range: range ?? '1m',
      metric: oneOf(metric, ['holding', 'cumulative'], '收益类型'),
      portfolioId: portfolio_id,
    }),
  ),
  serve(getProfitCalendar, ({ account, portfolio_id, year, month }) =>
    profitMonth(account, { year: readYear(year), month: readMonth(month) }, portfolio_id),
  ),
  serve(getProfitMonths, ({ account, portfolio_id, year }) =>
    profitMonths(account, readYear(year), portfolio_id),
  ),
  serve(getProfitQuarters, ({ account, portfolio_id, year }) =>
    profitQuarters(account, readYear(year), portfolio_id),
  ),
  serve(getProfitYears, ({ account, portfolio_id }) => profitYears(account, portfolio_id)),
  serve(getProfitMaintenance, ({ account, portfolio_id }) => maintenanceReport(account, portfolio_id)),
  serve(getDailyProfit, ({ account, date }) => dayDetail(account, readDate(date))),
]
