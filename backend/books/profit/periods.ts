import { daysInMonth } from '../../../src/api/days'
import { round, sum } from '../../../src/api/numbers'
import type {
  ProfitMonth,
  ProfitMonths,
  ProfitOfPeriod,
  ProfitQuarters,
  ProfitYears,
} from '../../../src/api/profit'
import { rateOfReturn } from '../../../src/api/rateOfReturn'
import type { Account } from '../../accounts/account'
import { mainCurrency } from '../display'
import { profitDays, type ProfitDay } from './profitDays'

/** Adds up the days of a period. */
function profitOfPeriod(days: ProfitDay[]): ProfitOfPeriod {
  if (!days.length) return { pnl: null, display_pnl: null, return_rate: null }
  const display_pnl = sum(days.map(({ displayPnl }) => displayPnl))
  const rate = rateOfReturn(days.map(({ displayPnl, ...day }) => ({ ...day, profit: displayPnl })))
  return {
    pnl: sum(days.map(({ pnl }) => pnl)),
    display_pnl,
    return_rate: rate === null ? null : round(rate, 4),
  }
}

export function profitOfDay(account: Account, date: string, portfolioId?: string): ProfitOfPeriod {
  return profitOfPeriod(profitDays(account, { portfolioId, from: date, to: date }))
}

export function profitMonth(
  account: Account,
  { year, month }: { year: number; month: number },
  portfolioId?: string,
): ProfitMonth {
  const prefix = `${year}-${String(month).padStart(2, '0')}`
  const days = profitDays(account, {
    portfolioId,
    from: `${prefix}-01`,
    to: `${prefix}-${daysInMonth(year, month)}`,
  })
  const { pnl, display_pnl, return_rate } = profitOfPeriod(days)
  return {
    year,
    month,
    days: days.map((day) => ({ date: day.date, ...profitOfPeriod([day]) })),
    month_total: pnl,
    display_month_total: display_pnl,
    month_return_rate: return_rate,
    currency: 'CNY',
    display_currency: mainCurrency(account),
  }
}

/** Splits a year into parts of `monthsOfPart` months, including those without a profit. */
function splitYear(account: Account, year: number, monthsOfPart: number, portfolioId?: string) {
  const days = profitDays(account, { portfolioId, from: `${year}-01-01`, to: `${year}-12-31` })
  const partOf = ({ date }: ProfitDay) => Math.ceil(Number(date.slice(5, 7)) / monthsOfPart)
  const { pnl, display_pnl, return_rate } = profitOfPeriod(days)
  return {
    parts: Array.from({ length: 12 / monthsOfPart }, (_, index) =>
      profitOfPeriod(days.filter((day) => partOf(day) === index + 1)),
    ),
    totals: {
      year,
      year_total: pnl,
      display_year_total: display_pnl,
      year_return_rate: return_rate,
      display_currency: mainCurrency(account),
    },
  }
}

export function profitMonths(account: Account, year: number, portfolioId?: string): ProfitMonths {
  const { parts, totals } = splitYear(account, year, 1, portfolioId)
  return { ...totals, months: parts.map((part, index) => ({ month: index + 1, ...part })) }
}

export function profitQuarters(account: Account, year: number, portfolioId?: string): ProfitQuarters {
  const { parts, totals } = splitYear(account, year, 3, portfolioId)
  return { ...totals, quarters: parts.map((part, index) => ({ quarter: index + 1, ...part })) }
}

export function profitYears(account: Account, portfolioId?: string): ProfitYears {
  const days = profitDays(account, { portfolioId })
  const yearOf = ({ date }: ProfitDay) => Number(date.slice(0, 4))
  const years = [...new Set(days.map(yearOf))]
  const { pnl, display_pnl } = profitOfPeriod(days)
  return {
    total: pnl,
    display_total: display_pnl,
    display_currency: mainCurrency(account),
    years: years.map((year) => ({ year, ...profitOfPeriod(days.filter((day) => yearOf(day) === year)) })),
  }
}
