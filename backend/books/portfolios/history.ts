import { round } from '../../../src/records/numbers'
import type { PortfolioDay, PortfolioDayHolding } from '../../../src/records/portfolios'
import type { Account } from '../../account'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { mainCurrency, showIn, sum } from '../display'
import type { Holding } from '../holding'
import type { Money } from '../ledger'
import { once } from '../once'
import { holdingsOf } from './portfolioRecord'

interface Standing {
  quantity: number
  value: Money
}

interface Recorded {
  holding: Holding
  known: { date: string; quantity: number; value?: Money }[]
}

interface Day {
  date: string
  held: (Standing & { holding: Holding })[]
}

/** What the holding was on each date, oldest first. On a day without a price the one before holds. */
function standingsOn(
  { book }: Account,
  { holding, known }: Recorded,
  dates: string[],
): (Standing | undefined)[] {
  const now = book.valuation(holding)
  let next = 0
  return dates.map((date, place) => {
    // The newest day says what the portfolio's own page says.
    if (place === dates.length - 1) return now
    while (next < known.length && known[next]!.date <= date) next++
    const last = known[next - 1]
    if (!last) return undefined
    if (last.value) return { quantity: last.quantity, value: last.value }
    const cny = round(last.quantity * exchangeRate(holding.original_currency, date), 2)
    return { quantity: last.quantity, value: { own: last.quantity, cny } }
  })
}

/** Every day on which a price came in or the user changed a value, oldest first. */
function portfolioDays(account: Account, portfolioId: string): Day[] {
  const { book } = account
  const recorded = holdingsOf(book, portfolioId).map((holding): Recorded => {
    const known = holding.system_asset_id ? [...book.days(holding)] : book.valuation(holding).steps
    return { holding, known }
  })
  // What was only just bought has no price of its own yet.
  const begun = recorded.flatMap(({ holding, known }): { date: string }[] =>
    known.length ? known : book.valuation(holding).steps,
  )
  const dates = [...new Set(begun.map(({ date }) => date))].sort()
  const days = dates.map((date): Day => ({ date, held: [] }))
  for (const one of recorded) {
    standingsOn(account, one, dates).forEach((standing, place) => {
      if (standing?.value.own) days[place]!.held.push({ ...standing, holding: one.holding })
    })
  }
  return days
}

/** Newest first. */
export function portfolioHistory(account: Account, portfolioId: string): PortfolioDay[] {
  const { book } = account
  const currency = mainCurrency(account)
  const figures = holdingsOf(book, portfolioId).map((holding) => book.valuation(holding))
  return once(account, `history ${currency} ${portfolioId}`, figures, () =>
    portfolioDays(account, portfolioId)
      .map(({ date, held }) => ({
        date,
        assetCount: held.length,
        totalAmount: sum(held.map(({ value }) => value.cny)),
        display_currency: currency,
        display_amount: sum(held.map(({ value, holding }) => showIn(currency, value, holding, date))),
      }))
      .reverse(),
  )
}

/** The holdings of one day, the largest first. */
export function portfolioDay(account: Account, portfolioId: string, asked: string): PortfolioDayHolding[] {
  const currency = mainCurrency(account)
  const day = portfolioDays(account, portfolioId).find(({ date }) => date === asked)
  return (day?.held ?? [])
    .map(({ holding, quantity, value }) => ({
      id: holding.id,
      assetName: account.book.nameOf(holding),
      assetCode: findInstrument(holding.system_asset_id)?.code ?? '',
      isCustom: !holding.system_asset_id,
      // What the user values by hand has no units.
      quantity: holding.system_asset_id ? quantity : null,
      amount: value.cny,
      display_currency: currency,
      display_amount: showIn(currency, value, holding, asked),
    }))
    .sort((one, other) => other.amount - one.amount)
}
