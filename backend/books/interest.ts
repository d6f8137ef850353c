import type { InterestDay, InterestDetail, InterestMonth } from '../../src/api/assets'
import { toDate, toDay } from '../../src/api/days'
import { round, sum } from '../../src/api/numbers'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'
import { isOpeningBaseline } from './entryEffects'
import { replayValue } from './ledger'

const isLeap = (year: number) => (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0

/** The days in a year; a basis of 366 means the actual number. */
export const daysOfYear = (basis: number, date: string) =>
  basis === 366 ? (isLeap(Number(date.slice(0, 4))) ? 366 : 365) : basis

/**
 * The simple interest of each day from the start up to today, on that day's balance. The opening balance counts from
 * the start, even if it was entered later. Not rounded, as a small deposit earns less than a cent per day.
 */
export function interestDays(holding: Holding, entries: Entry[], today: string): InterestDay[] {
  const { annual_rate: rate, interest_days_basis, former_terms = [] } = holding
  if (!holding.interest_enabled || !holding.custom_start_date || !rate) return []
  const { initialValue, changes: all } = replayValue(entries)
  const changes = all.filter(({ entry }) => !isOpeningBaseline(entry))
  let principal = initialValue
  let next = 0
  const days: InterestDay[] = []
  const end = holding.custom_maturity_date ? toDay(holding.custom_maturity_date) - 1 : Infinity
  for (let day = toDay(holding.custom_start_date); day <= Math.min(toDay(today), end); day++) {
    const date = toDate(day)
    for (let change = changes[next]; change && change.entry.date <= date; change = changes[++next]) {
      principal += change.amount
    }
    const term = former_terms.find(({ until }) => date < until) ?? { annual_rate: rate, interest_days_basis }
    const { annual_rate } = term
    const days_basis = daysOfYear(term.interest_days_basis, date)
    const interest = (principal * annual_rate) / days_basis
    days.push({ day: date, principal: round(principal, 2), annual_rate, days_basis, interest })
  }
  return days
}

export const totalInterest = (days: InterestDay[]) => sum(days.map(({ interest }) => interest))

/** Rounds daily interest to cents. Rounding errors are carried over, so that the days add up to the exact total. */
export function inCents(interest: number[]): number[] {
  let earned = 0
  let written = 0
  return interest.map((each) => {
    earned += each
    const cents = round(earned - written, 2)
    written = round(written + cents, 2)
    return cents
  })
}

/** Months and their days, newest first. */
export function interestDetail(days: InterestDay[]): InterestDetail {
  const months = new Map<string, InterestMonth>()
  const cents = inCents(days.map(({ interest }) => interest))
  const items = days.map((day, index) => ({ ...day, interest: cents[index]! }))
  for (const day of items.toReversed()) {
    const label = day.day.slice(0, 7)
    const month = months.get(label) ?? { label, days: 0, interest: 0, items: [] }
    months.set(label, month)
    month.days++
    month.interest = round(month.interest + day.interest, 2)
    month.items.push(day)
  }
  const total = totalInterest(days)
  return { total, paid: 0, unpaid: total, months: [...months.values()] }
}
