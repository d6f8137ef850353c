import { currencySymbols, type Currency } from '../../src/api/market'
import { shareOf, sum, sumOfPositive } from '../../src/api/numbers'
import type { CurrencySummary } from '../../src/api/portfolios'
import type { Account } from '../accounts/account'
import { countedCash, type CountedCash } from './cash/cash'
import { groupBy } from './groupBy'
import { worthToday } from './otherAsset'
import { otherAssetsOf } from './otherAssets'
import { sumOf, totalsOf, type Total, type Totals } from './totals'

/** Total assets: holdings, cash and other included assets. All totals and percentages come from here. */
export interface Wealth {
  holdings: Totals
  cash: Total
  otherAssets: (Total & { kind: string })[]
  total: Total
  currencies: CurrencySummary[]
  /** A part's share of the total as a fraction. Negative parts reduce the total, and have a share of 0. */
  shareOf(cny: number): number
}

export function wealthOf(account: Account, currency: string): Wealth {
  const { book, today } = account
  const all = book.holdings()
  const holdings = totalsOf(book, all, currency, today)
  const accounts = countedCash(account)
  const cash = sumOf(accounts)
  const others = otherAssetsOf(account).map((each) => ({ ...each, ...worthToday(each, currency, today) }))
  const otherAssets = [...groupBy(others, ({ kind }) => kind)].map(([kind, group]) => ({
    kind,
    ...sumOf(group),
  }))
  const parts = [holdings.value, cash, ...otherAssets]
  const owned = sumOfPositive([
    ...all.map((holding) => book.valuation(holding).value.cny),
    ...[cash, ...otherAssets].map(({ cny }) => cny),
  ])
  return {
    holdings,
    cash,
    otherAssets,
    total: sumOf(parts),
    currencies: addOtherCash(holdings.currencies, [...accounts, ...others]),
    shareOf: (cny) => shareOf(cny, owned) / 100,
  }
}

function addOtherCash(held: CurrencySummary[], others: Omit<CountedCash, 'display'>[]): CurrencySummary[] {
  const rows = new Map(held.map((row) => [row.currency, row]))
  for (const { currency, own, cny } of others) {
    if (!own) continue
    const symbol = currencySymbols[currency as Currency]
    const row = rows.get(currency) ?? { currency, symbol, amount: 0, original_amount: 0, asset_count: 0 }
    const amount = sum([row.amount, cny])
    rows.set(currency, { ...row, amount, original_amount: sum([row.original_amount, own]) })
  }
  return [...rows.values()].sort((one, other) => other.amount - one.amount)
}
