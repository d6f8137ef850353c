import type { Entry } from '../schema/trades'
import { effects, isBaseline, isOpeningBaseline, applyAmountOnly } from './entryEffects'
import { emptyPosition, zeroMoney, type Market, type Position, type ProfitBasis } from './position'

/**
 * Replays the entries of a listed holding, oldest first. Returns a function that gives the position at the end of a
 * day: call it with ascending dates, and use each result before the next call, which changes it. The cost basis is a
 * moving average, fees included; a sale reduces it in proportion, so the cost per unit stays the same.
 */
export function replayHolding(
  entries: Entry[],
  market: Market,
  /** The last day with a published price. Until this day, the income of money-market funds is added as units. */
  published: string,
): (date: string) => Position {
  const position = emptyPosition()
  let last: string | undefined
  let next = 0
  const untilPublished = (date: string) => (date < published ? date : published)
  return (date) => {
    for (; next < entries.length && entries[next]!.date <= date; next++) {
      const entry = entries[next]!
      applyEntry(position, entry, market, last, untilPublished(entry.date))
      last = entry.date
    }
    const factor = growth(market, last, untilPublished(date))
    return factor === 1 ? position : { ...position, quantity: position.quantity * factor }
  }
}

/**
 * Replays a holding up to today. Remembers its state on each day after `since`, so that these days need no other
 * replay.
 */
export function replayToToday(
  entries: Entry[],
  market: Market,
  published: string,
  { since, today }: { since: string; today: string },
): { position: Position; basisOn(date: string): ProfitBasis } {
  const positionOn = replayHolding(entries, market, published)
  const changes = entries.filter(({ date }) => date > since)
  const notes = [since, ...changes.map(({ date }) => date)].map((date) => {
    const { quantity, invested, paid, counted } = positionOn(date)
    return { date, quantity, invested, paid, counted }
  })
  return {
    position: positionOn(today),
    basisOn(date) {
      const note = notes.findLast((one) => one.date <= date)
      if (!note) return replayHolding(entries, market, published)(date)
      const factor = growth(market, note.date, date < published ? date : published)
      return factor === 1 ? note : { ...note, quantity: note.quantity * factor }
    },
  }
}

function applyEntry(
  position: Position,
  entry: Entry,
  market: Market,
  last: string | undefined,
  until: string,
) {
  position.quantity *= growth(market, last, until)
  if (entry.is_simple) return applyAmountOnly(position, entry, market)
  position.firstDate ??= entry.date
  const soldOutOn = position.quantity ? undefined : position.clearedDate
  effects[entry.type]?.(position, isBaseline(entry) ? withUnseenIncome(entry, market, until) : entry, market)
  if (Math.abs(position.quantity) < market.smallestQuantity) position.quantity = 0
  // A baseline of 0 units after the last sale doesn't change the day on which the position was closed.
  const closedOn = (isBaseline(entry) && soldOutOn) || entry.date
  if (position.quantity) position.clearedDate = undefined
  else if (entry.type !== 'dividend') closePosition(position, closedOn)
  position.steps.push({ date: entry.date, quantity: position.quantity })
}

/**
 * Adds the income that was published after the user stated the quantity of a money-market fund, but belongs to earlier
 * days.
 */
function withUnseenIncome(entry: Entry, market: Market, until: string): Entry {
  const unseen = market.incomeNotOut(entry.date)
  if (!unseen || !entry.quantity) return entry
  return { ...entry, quantity: entry.quantity / (1 - unseen) / growth(market, until, entry.date) }
}

/** All units are sold: the next purchase starts a new position. */
function closePosition(position: Position, date: string) {
  position.clearedDate = date
  position.cost = zeroMoney()
  position.dividends = zeroMoney()
}

const growth = (market: Market, from: string | undefined, to: string) =>
  from && from < to ? market.growth(from, to) : 1

/** A custom asset has no units: its entries change its value, in its own currency. */
export function replayValue(entries: Entry[]): {
  value: number
  /** The value with which the asset was added. It counts from the start, even if there are earlier transfers. */
  initialValue: number
  changes: { entry: Entry; amount: number }[]
} {
  let value = 0
  let initialValue = 0
  const changes = entries.map((entry) => {
    const amount = valueChange(entry)
    if (isOpeningBaseline(entry)) initialValue += amount
    value = Math.round((value + amount) * 1e6) / 1e6
    return { entry, amount }
  })
  return { value, initialValue, changes }
}

function valueChange(entry: Entry): number {
  if (entry.is_simple) return 0
  const amount = entry.original_amount ?? 0
  // A transfer in adds the amount minus its fee; a transfer out subtracts the full amount.
  if (entry.type === 'buy') return amount - (entry.original_fee ?? 0)
  return entry.type === 'sell' ? -amount : amount
}
