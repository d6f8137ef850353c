import type { Account } from '../../account'
import { mainCurrency, showIn } from '../display'
import type { Money } from '../ledger'
import { holdingsOf } from '../portfolios/portfolioRecord'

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

interface Kept {
  state: string
  byPortfolio: Map<string, ProfitDay[]>
}
const kept = new WeakMap<Account, Kept>()

/** Oldest first; of one portfolio or of all. Reckoned once for each state of the books. */
export function profitDays(account: Account, portfolioId = ''): ProfitDay[] {
  const state = `${account.book.version} ${account.today} ${mainCurrency(account)}`
  let known = kept.get(account)
  if (known?.state !== state) kept.set(account, (known = { state, byPortfolio: new Map() }))
  let days = known.byPortfolio.get(portfolioId)
  if (!days) known.byPortfolio.set(portfolioId, (days = addUp(account, portfolioId)))
  return days
}

function addUp(account: Account, portfolioId: string): ProfitDay[] {
  const { book } = account
  const currency = mainCurrency(account)
  const byDate = new Map<string, ProfitDay>()
  for (const holding of portfolioId ? holdingsOf(book, portfolioId) : book.holdings()) {
    const shown = (date: string, money?: Money) => (money ? showIn(currency, money, holding, date) : 0)
    let before = emptyDay
    for (const { date, daily, value, position, cumulative } of book.days(holding)) {
      let day = byDate.get(date)
      if (!day) byDate.set(date, (day = { date, ...emptyDay }))
      const now = {
        hasProfit: daily !== undefined,
        pnl: daily?.cny ?? 0,
        displayPnl: shown(date, daily),
        worth: shown(date, value),
        holding: position?.cny ?? 0,
        displayHolding: shown(date, position),
        cumulative: cumulative?.cny ?? 0,
        displayCumulative: shown(date, cumulative),
      }
      day.hasProfit ||= now.hasProfit
      day.pnl += now.pnl
      day.displayPnl += now.displayPnl
      // A holding without a price on a day stands as it did: each adds only what changed.
      day.worth += now.worth - before.worth
      day.holding += now.holding - before.holding
      day.displayHolding += now.displayHolding - before.displayHolding
      day.cumulative += now.cumulative - before.cumulative
      day.displayCumulative += now.displayCumulative - before.displayCumulative
      before = now
    }
  }
  const days = [...byDate.values()].sort((one, other) => (one.date < other.date ? -1 : 1))
  days.forEach((day, place) => {
    for (const figure of lasting) day[figure] += days[place - 1]?.[figure] ?? 0
  })
  return days
}
