import type { CashInterestDay, CashInterestYear } from '../../../src/api/cash'
import { toDate, toDay } from '../../../src/api/days'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readNumber, type Body } from '../../input/body'
import type { InterestTerm } from '../../schema/cash'
import { groupBy } from '../groupBy'
import { daysOfYear, inCents } from '../interest'
import { findCashAccount } from './cash'

const termsOf = ({ book }: Account, currency: string): InterestTerm[] =>
  book.cash.accounts().find((cash) => cash.currency === currency)?.interest_terms ?? []

/**
 * The terms of merged cash accounts until today: average rates, so that the joint balance earns as much interest as the
 * separate ones did. An overdrawn account doesn't count: a small joint balance would get an absurd rate, which would
 * stay when the user corrects the entries.
 */
export function jointTerms(accounts: Account[], currency: string): InterestTerm[] {
  const parts = accounts.map((account) => ({
    terms: termsOf(account, currency),
    days: account.book.cash.days(currency),
  }))
  const changes = parts.flatMap(({ terms, days }) => [
    ...terms.map(({ since }) => since),
    ...days.map(({ date }) => date),
  ])
  const dates = [...new Set(changes)].filter((date) => date < accounts[0]!.today).sort()
  return dates.map((since) => {
    let total = 0
    let interest = 0
    for (const { terms, days } of parts) {
      const balance = Math.max(0, days.findLast(({ date }) => date <= since)?.balance ?? 0)
      const { annual_rate = 0, days_basis = 365 } = terms.findLast((term) => term.since <= since) ?? {}
      total += balance
      interest += (balance * annual_rate) / daysOfYear(days_basis, since)
    }
    return { since, annual_rate: total > 0 ? (interest * 365) / total : 0, days_basis: 365 }
  })
}

/** The interest of each day, newest first, calculated from the balance and the terms of the previous day. */
export function cashInterest(account: Account, currency: string): CashInterestDay[] {
  const { book, today } = account
  const terms = termsOf(account, currency)
  if (!terms[0]) return []
  const balances = book.cash.days(currency)
  const days: { record_date: string; principal: number; interest: number }[] = []
  let term = -1
  let balance = -1
  for (let day = toDay(terms[0].since); day < toDay(today); day++) {
    const date = toDate(day)
    const record_date = toDate(day + 1)
    while (terms[term + 1] && terms[term + 1]!.since <= date) term++
    while (balances[balance + 1] && balances[balance + 1]!.date <= date) balance++
    const principal = balances[balance]?.balance ?? 0
    const { annual_rate, days_basis } = terms[term]!
    // An overdrawn account neither earns nor costs interest.
    if (principal <= 0 || !annual_rate) continue
    const interest = (principal * annual_rate) / daysOfYear(days_basis, record_date)
    days.push({ record_date, principal, interest })
  }
  const cents = inCents(days.map(({ interest }) => interest))
  return days
    .map(({ record_date, principal }, index) => ({ record_date, principal, daily_interest: cents[index]! }))
    .reverse()
}

const totalOf = (days: CashInterestDay[]) => ({
  total_interest: sum(days.map(({ daily_interest }) => daily_interest)),
  days: days.length,
})

export const interestYears = (days: CashInterestDay[]): CashInterestYear[] =>
  [...groupBy(days, ({ record_date }) => record_date.slice(0, 4))].map(([year, ofYear]) => ({
    year,
    ...totalOf(ofYear),
    months: [...groupBy(ofYear, ({ record_date }) => record_date.slice(0, 7))].map(([month, ofMonth]) => ({
      month,
      ...totalOf(ofMonth),
    })),
  }))

export function interestTotals(account: Account, currency: string) {
  const days = cashInterest(account, currency)
  const month = account.today.slice(0, 7)
  return {
    total_interest: totalOf(days).total_interest,
    month_interest: totalOf(days.filter(({ record_date }) => record_date.startsWith(month))).total_interest,
  }
}

export function setCashInterest(account: Account, currency: string, body: Body): void {
  const cash = findCashAccount(account, currency)
  const interest_enabled = body.interest_enabled === true
  const annual_rate = interest_enabled ? (readNumber(body.annual_rate, '年利率') ?? 0) : null
  if (annual_rate !== null && !(annual_rate > 0 && annual_rate <= 1)) fail(422, '年利率无效')
  const days_basis = Number(oneOf(String(body.interest_days_basis ?? 360), ['360', '365', '366'], '计息基数'))
  const { today: since } = account
  const earlier = (cash.interest_terms ?? []).filter((term) => term.since < since)
  account.book.cash.saveAccount({
    ...cash,
    interest_enabled,
    annual_rate,
    interest_days_basis: days_basis,
    interest_terms: [...earlier, { since, annual_rate: annual_rate ?? 0, days_basis }],
  })
}
