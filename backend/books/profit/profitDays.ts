import type { Account } from '../../account'
import type { Book } from '../book'
import { mainCurrency, showIn } from '../display'
import type { Holding } from '../holding'
import type { Money } from '../ledger'
import { once } from '../once'
import { holdingsOf, listPortfolios } from '../portfolios/portfolioRecord'

/** All listed holdings together on one day with a price: in CNY, and in the user's currency at the rates of the day. */
export interface ProfitDay {
  date: string
  /** What the day brought; false before the first profit of any of them. */
  hasProfit: boolean
  pnl: number
  displayPnl: number
  /** What everything was worth in the evening, in the user's currency. */
  worth: number
  /** Profit of what was held that evening, and all profit since the beginning. */
  holding: number
  displayHolding: number
  cumulative: number
  displayCumulative: number
}

/** These stand until they change. */
const lasting = ['worth', 'holding', 'displayHolding', 'cumulative', 'displayCumulative'] as const

const emptyDay = {
  hasProfit: false,
  ...{ pnl: 0, displayPnl: 0, worth: 0, holding: 0, displayHolding: 0, cumulative: 0, displayCumulative: 0 },
}

/** Oldest first; of one portfolio or of all. */
export function profitDays(account: Account, portfolioId = ''): ProfitDay[] {
  const { book } = account
  const currency = mainCurrency(account)
  if (!portfolioId) {
    const portfolios = listPortfolios(account).map(({ id }) => profitDays(account, id))
    return once(account, `days ${currency}`, portfolios, () => addUp(portfolios))
  }
  const holdings = holdingsOf(book, portfolioId)
  const figures = holdings.map((holding) => book.valuation(holding))
  return once(account, `days ${currency} ${portfolioId}`, figures, () =>
    addUp(holdings.map((holding) => daysOf(book, holding, currency))),
  )
}

function* daysOf(book: Book, holding: Holding, currency: string): Generator<ProfitDay> {
  const shown = (date: string, money?: Money) => (money ? showIn(currency, money, holding, date) : 0)
  for (const { date, daily, value, position, cumulative } of book.days(holding)) {
    yield {
      date,
      hasProfit: daily !== undefined,
      pnl: daily?.cny ?? 0,
      displayPnl: shown(date, daily),
      worth: shown(date, value),
      holding: position?.cny ?? 0,
      displayHolding: shown(date, position),
      cumulative: cumulative?.cny ?? 0,
      displayCumulative: shown(date, cumulative),
    }
  }
}

function addUp(parts: Iterable<ProfitDay>[]): ProfitDay[] {
  const byDate = new Map<string, ProfitDay>()
  for (const part of parts) {
    let before: Omit<ProfitDay, 'date'> = emptyDay
    for (const now of part) {
      const { date } = now
      let day = byDate.get(date)
      if (!day) byDate.set(date, (day = { date, ...emptyDay }))
      day.hasProfit ||= now.hasProfit
      day.pnl += now.pnl
      day.displayPnl += now.displayPnl
      // A part without a price on a day stands as it did: each adds only what changed.
      for (const figure of lasting) day[figure] += now[figure] - before[figure]
      before = now
    }
  }
  const days = [...byDate.values()].sort((one, other) => (one.date < other.date ? -1 : 1))
  days.forEach((day, place) => {
    for (const figure of lasting) day[figure] += days[place - 1]?.[figure] ?? 0
  })
  return days
}
