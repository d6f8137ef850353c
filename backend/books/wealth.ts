import { currencySymbols, type Currency } from '../../src/records/market'
import { ownedIn, round, shareOf } from '../../src/records/numbers'
import type { CurrencySummary } from '../../src/records/portfolios'
import type { Account } from '../account'
import { countedCash, type CountedCash } from './cash/cash'
import { sum } from './display'
import { totalsOf, type Total, type Totals } from './totals'

/** All that the user owns: the holdings and, unless it is left out, the cash. Every total and share comes from here. */
export interface Wealth {
  holdings: Totals
  cash: Total
  total: Total
  currencies: CurrencySummary[]
  /** A part's share of all, as a fraction. What is overdrawn lowers the total, and has no share itself. */
  shareOf(cny: number): number
}

export function wealthOf(account: Account, currency: string): Wealth {
  const { book, today } = account
  const all = book.holdings()
  const holdings = totalsOf(book, all, currency, today)
  const accounts = countedCash(account)
  const cash = {
    cny: sum(accounts.map(({ cny }) => cny)),
    display: sum(accounts.map(({ display }) => display)),
  }
  const owned = ownedIn([...all.map((holding) => book.valuation(holding).value.cny), cash.cny])
  return {
    holdings,
    cash,
    total: {
      cny: sum([holdings.value.cny, cash.cny]),
      display: sum([holdings.value.display, cash.display]),
    },
    currencies: withCash(holdings.currencies, accounts),
    shareOf: (cny) => round(shareOf(cny, owned) / 100, 4),
  }
}

function withCash(held: CurrencySummary[], accounts: CountedCash[]): CurrencySummary[] {
  const rows = new Map(held.map((row) => [row.currency, row]))
  for (const { currency, own, cny } of accounts) {
    if (!own) continue
    const symbol = currencySymbols[currency as Currency]
    const row = rows.get(currency) ?? { currency, symbol, amount: 0, original_amount: 0, asset_count: 0 }
    const amount = sum([row.amount, cny])
    rows.set(currency, { ...row, amount, original_amount: sum([row.original_amount, own]) })
  }
  return [...rows.values()].sort((one, other) => other.amount - one.amount)
}
