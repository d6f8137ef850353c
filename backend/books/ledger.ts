import type { Entry } from '../kept/trades'
import { effects, isBaseline, isBeginning, takeAmountOnly } from './entryEffects'
import { emptyPosition, nothing, type Market, type Position, type Standing } from './position'

/**
 * Follows a listed holding through its entries, oldest first, and tells how it stood at the end of one day after the
 * other. Each answer holds until the next. Cost is the moving average of all that was paid, fees included; a sale takes
 * its share of the cost out and leaves the unit cost as it was.
 */
export function followHolding(
  entries: Entry[],
  market: Market,
  /** Income of later days isn't out yet. It comes later also to a holding that is traded today. */
  published: string,
): (date: string) => Position {
  const position = emptyPosition()
  let last: string | undefined
  let next = 0
  const upToNews = (date: string) => (date < published ? date : published)
  return (date) => {
    for (; next < entries.length && entries[next]!.date <= date; next++) {
      const entry = entries[next]!
      take(position, entry, market, last, upToNews(entry.date))
      last = entry.date
    }
    const grown = growth(market, last, upToNews(date))
    return grown === 1 ? position : { ...position, quantity: position.quantity * grown }
  }
}

/**
 * Follows a holding up to today, and notes on the way how it stood on the last days: whoever asks for one of them later
 * needn't have it followed again.
 */
export function followToday(
  entries: Entry[],
  market: Market,
  published: string,
  { since, today }: { since: string; today: string },
): { position: Position; standingOn(date: string): Standing } {
  const positionOn = followHolding(entries, market, published)
  const changes = entries.filter(({ date }) => date > since)
  const notes = [since, ...changes.map(({ date }) => date)].map((date) => {
    const { quantity, invested, paid, counted } = positionOn(date)
    return { date, quantity, invested, paid, counted }
  })
  return {
    position: positionOn(today),
    standingOn(date) {
      const note = notes.findLast((one) => one.date <= date)
      if (!note) return followHolding(entries, market, published)(date)
      const grown = growth(market, note.date, date < published ? date : published)
      return grown === 1 ? note : { ...note, quantity: note.quantity * grown }
    },
  }
}

function take(position: Position, entry: Entry, market: Market, last: string | undefined, until: string) {
  position.quantity *= growth(market, last, until)
  if (entry.is_simple) return takeAmountOnly(position, entry)
  position.firstDate ??= entry.date
  const soldOutOn = position.quantity ? undefined : position.clearedDate
  effects[entry.type]?.(position, entry, market)
  if (Math.abs(position.quantity) < market.smallest) position.quantity = 0
  // Whoever confirms that nothing is left didn't sell it on that day.
  const closedOn = (isBaseline(entry) && soldOutOn) || entry.date
  if (!position.quantity && entry.type !== 'dividend') closePosition(position, closedOn)
  position.steps.push({ date: entry.date, quantity: position.quantity })
}

/** With the last unit gone, the next buy begins a position of its own. */
function closePosition(position: Position, date: string) {
  position.clearedDate = date
  position.cost = nothing()
  position.dividends = nothing()
}

const growth = (market: Market, from: string | undefined, to: string) =>
  from && from < to ? market.growth(from, to) : 1

/** A custom asset has no units: its entries move its value, in its own currency. */
export function followValue(entries: Entry[]): {
  value: number
  /** What it was added with. Moves from before that day came out of it. */
  begunWith: number
  changes: { entry: Entry; amount: number }[]
} {
  let value = 0
  let begunWith = 0
  const changes = entries.map((entry) => {
    const amount = valueChange(entry)
    if (isBeginning(entry)) begunWith += amount
    value = Math.round((value + amount) * 1e6) / 1e6
    return { entry, amount }
  })
  return { value, begunWith, changes }
}

function valueChange(entry: Entry): number {
  if (entry.is_simple) return 0
  const amount = entry.original_amount ?? 0
  // A transfer in brings what is left after its fee; a transfer out takes the whole amount.
  if (entry.type === 'buy') return amount - (entry.original_fee ?? 0)
  return entry.type === 'sell' ? -amount : amount
}
