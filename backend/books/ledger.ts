import { round } from '../../src/records/numbers'
import type { Entry } from '../kept/trades'

/** One amount in the holding's own currency and, at the rate of its day, in CNY. */
export interface Money {
  own: number
  cny: number
}

/** What the ledger asks the market about one holding. */
export interface Market {
  valueOn(date: string, quantity: number): Money
  rateOn(date: string): number
  /** How many units one unit has become: more than one only where income is paid in units. */
  growth(from: string, to: string): number
  /** The part of the units on a date that came as income nobody could know of on that day. */
  incomeNotOut(date: string): number
  /** A quantity below this is what rounding leaves of a holding that was sold out. */
  smallest: number
}

interface CashFlow {
  date: string
  /** Paid in below zero, taken out above. */
  own: number
  cny: number
}

export interface Baseline {
  date: string
  own: number
  cny: number
  /** Trades were recorded after it. */
  passed: boolean
}

/** What it takes to say what the days of a holding have brought. */
export interface Standing {
  quantity: number
  /** What went in and hasn't come back yet: buys less sales and cash dividends. */
  invested: Money
  /** All that was paid for units since the beginning. */
  paid: Money
  /** What units that were counted, not traded, were worth on their day: they are neither gain nor loss. */
  counted: Money
}

export interface Position extends Standing {
  /** What the units held now have cost, fees included; none when it can't be known. */
  cost?: Money
  /** Cash dividends of the units held now. */
  dividends: Money
  /** All cash dividends since the beginning. */
  allDividends: Money
  /** Profit that a baseline brought along; none when the profit since the beginning can't be known. */
  enteredWith?: Money
  /** A correction came after the last baseline, so that only the user can tell cost and profit. */
  corrected: boolean
  costBaseline?: Baseline
  profitBaseline?: Baseline
  quantityBaselineDate?: string
  flows: CashFlow[]
  /** Some flows are known by their amounts alone. */
  hasAmountsOnly: boolean
  /** The flows tell the whole story: no correction among them, and no baseline that they don't lead to. */
  flowsComplete: boolean
  sold: boolean
  firstDate?: string
  clearedDate?: string
  /** How much more was taken out than held since the last baseline. */
  missing: number
  /** The quantity after each date that changed it. */
  steps: { date: string; quantity: number }[]
}

/**
 * It has a constructor for the many days of a holding: V8 sees that the first amounts, those of today, stay, and would
 * put all that the same literal makes where only a full collection clears it away.
 */
class Amount implements Money {
  readonly own: number
  readonly cny: number
  constructor(own: number, cny: number) {
    this.own = own
    this.cny = cny
  }
}

export const moneyOf = (own: number, cny: number): Money => new Amount(own, cny)
const add = (one: Money, other: Money) => moneyOf(one.own + other.own, one.cny + other.cny)
export const subtract = (one: Money, other: Money) => moneyOf(one.own - other.own, one.cny - other.cny)
const nothing = () => moneyOf(0, 0)
const times = ({ own, cny }: Money, factor: number) => moneyOf(own * factor, cny * factor)

const amountOf = (entry: Entry): Money => ({ own: entry.original_amount ?? 0, cny: entry.amount ?? 0 })
const feeOf = (entry: Entry): Money => ({ own: entry.original_fee ?? 0, cny: entry.fee ?? 0 })

export const isBaseline = (entry: Entry) => entry.type === 'initial' || entry.type === 'calibration'

/** The holding as it stood when the user added it. */
export const isBeginning = (entry: Entry) => isBaseline(entry) && entry.sub_type === 'initial'

function emptyPosition(): Position {
  return {
    quantity: 0,
    cost: nothing(),
    dividends: nothing(),
    allDividends: nothing(),
    invested: nothing(),
    paid: nothing(),
    counted: nothing(),
    enteredWith: nothing(),
    corrected: false,
    flows: [],
    hasAmountsOnly: false,
    flowsComplete: true,
    sold: false,
    missing: 0,
    steps: [],
  }
}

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
  if (entry.is_simple) {
    const money = entry.type === 'buy' ? times(amountOf(entry), -1) : subtract(amountOf(entry), feeOf(entry))
    position.flows.push({ date: entry.date, ...money })
    position.hasAmountsOnly = true
    return
  }
  position.firstDate ??= entry.date
  // Whoever confirms that nothing is left didn't sell it on that day.
  const soldOn = isBaseline(entry) && !position.quantity ? position.clearedDate : undefined
  apply(position, entry, market)
  if (Math.abs(position.quantity) < market.smallest) position.quantity = 0
  if (!position.quantity && entry.type !== 'dividend') closePosition(position, soldOn ?? entry.date)
  position.steps.push({ date: entry.date, quantity: position.quantity })
}

const growth = (market: Market, from: string | undefined, to: string) =>
  from && from < to ? market.growth(from, to) : 1

function apply(position: Position, entry: Entry, market: Market) {
  if (isBaseline(entry)) return setBaseline(position, entry, market)
  if (position.costBaseline) position.costBaseline.passed = true
  if (position.profitBaseline) position.profitBaseline.passed = true
  const quantity = entry.quantity ?? 0
  switch (entry.type) {
    case 'buy':
      return buy(position, entry, quantity)
    case 'sell':
      return sell(position, entry, quantity, market)
    case 'dividend':
      if (entry.sub_type === 'reinvest') position.quantity += quantity
      else {
        const received = subtract(amountOf(entry), feeOf(entry))
        // Paid out after the last unit was sold, it belongs to the position that is closed.
        if (position.quantity > 0) position.dividends = add(position.dividends, received)
        position.allDividends = add(position.allDividends, received)
        takeOut(position, entry.date, received)
      }
      return
    case 'adjustment':
      removeUnits(position, -quantity, market.valueOn(entry.date, -quantity))
      if (position.quantity <= -market.smallest)
        addMissing(position, market.valueOn(entry.date, -position.quantity))
      position.cost = undefined
      position.enteredWith = undefined
      position.corrected = true
      position.flowsComplete = false
  }
}

function buy(position: Position, entry: Entry, quantity: number) {
  const paid = amountOf(entry)
  position.quantity += quantity
  position.paid = add(position.paid, paid)
  if (position.cost) position.cost = add(position.cost, paid)
  takeOut(position, entry.date, times(paid, -1))
  position.clearedDate = undefined
}

/** The units that are sold take their part of the cost with them, and of the dividends. */
function sell(position: Position, entry: Entry, quantity: number, market: Market) {
  const before = position.quantity
  const part = before > 0 ? Math.min(1, quantity / before) : 1
  if (position.cost) position.cost = times(position.cost, 1 - part)
  position.dividends = times(position.dividends, 1 - part)
  position.quantity -= quantity
  const received = subtract(amountOf(entry), feeOf(entry))
  const left = position.quantity
  // Who sold all there was to see has sold out: the income of the last days was paid with it.
  const unseen = before * market.incomeNotOut(entry.date)
  if (unseen > 0 && left > 0 && left < unseen + market.smallest) {
    removeUnits(position, left, market.valueOn(entry.date, left))
  }
  if (left <= -market.smallest) addMissing(position, times(received, -left / quantity))
  position.sold = true
  takeOut(position, entry.date, received)
}

function removeUnits(position: Position, quantity: number, worth: Money) {
  position.quantity -= quantity
  position.counted = subtract(position.counted, worth)
}

/** More was taken out than is recorded to have been there. Nobody holds less than nothing, nor earns by it. */
function addMissing(position: Position, worth: Money) {
  position.missing -= position.quantity
  position.quantity = 0
  position.counted = add(position.counted, worth)
  position.flowsComplete = false
}

function takeOut(position: Position, date: string, money: Money) {
  position.invested = subtract(position.invested, money)
  position.flows.push({ date, ...money })
}

/** With the last unit gone, the next buy begins a position of its own. */
function closePosition(position: Position, date: string) {
  position.clearedDate = date
  position.cost = nothing()
  position.dividends = nothing()
}

/** A figure that is confirmed as it was shown keeps the decimals that were not, and what it is in CNY. */
function setBaseline(position: Position, entry: Entry, market: Market) {
  const { date } = entry
  // The value that the user saw: net values of the day itself may not have been out.
  const worth = (quantity: number): Money => {
    const price = entry.original_price
    const value = price
      ? { own: quantity * price, cny: quantity * (entry.price ?? price * market.rateOn(date)) }
      : market.valueOn(date, quantity)
    return { own: round(value.own, 2), cny: round(value.cny, 2) }
  }
  if (isBeginning(entry) && !isExplained(position, entry)) {
    position.enteredWith = undefined
    position.cost = undefined
  }
  if (entry.quantity !== null && entry.quantity !== undefined) {
    const isShown =
      position.quantity > 0 && Math.abs(entry.quantity - position.quantity) < market.smallest / 2
    setQuantity(position, isShown ? position.quantity : entry.quantity, entry, worth)
  }
  const unit = entry.original_cost_price
  if (unit !== null && unit !== undefined) {
    const unitCny = entry.cost_price ?? unit * market.rateOn(date)
    if (!position.cost || round(position.cost.own / position.quantity, 4) !== unit) {
      position.cost = { own: unit * position.quantity, cny: unitCny * position.quantity }
    }
    position.costBaseline = { date, own: unit, cny: unitCny, passed: false }
  }
  const profit = entry.cumulative_pnl_original
  if (profit !== null && profit !== undefined) {
    const known = { own: profit, cny: profit * market.rateOn(date) }
    const value = worth(position.quantity)
    const settled = entry.settlement_currency === 'CNY' ? 'cny' : 'own'
    const shown = cumulativeProfit(position, value)?.[settled]
    if (shown === undefined || round(shown, 2) !== round(known[settled], 2)) {
      position.enteredWith = subtract(known, earned(position, value))
    }
    position.profitBaseline = { date, ...known, passed: false }
  }
}

/** Trades that come this close to a counted quantity explain it, however the platform rounds its units. */
const isReached = (quantity: number, traded: number) => Math.abs(quantity - traded) <= traded * 0.01

/** The trades that were recorded later lead to what the holding was added with: cost and profit follow from them. */
const isExplained = ({ quantity, flowsComplete, hasAmountsOnly }: Position, entry: Entry) =>
  quantity > 0 && flowsComplete && !hasAmountsOnly && isReached(entry.quantity ?? 0, quantity)

/** The unit cost stays, and units that were miscounted are neither profit nor loss. */
function setQuantity(position: Position, quantity: number, entry: Entry, worth: (quantity: number) => Money) {
  const { cost, quantity: before } = position
  position.cost = cost && before > 0 ? times(cost, quantity / before) : undefined
  position.counted = add(position.counted, subtract(worth(quantity), worth(before)))
  if (!isReached(quantity, before) && !(isBeginning(entry) && position.hasAmountsOnly))
    position.flowsComplete = false
  position.quantity = quantity
  position.quantityBaselineDate = entry.date
  position.missing = 0
  if (quantity > 0) position.clearedDate = undefined
}

/** What all days brought: what is there, less what went in and hasn't come back. */
export const earned = ({ invested, counted }: Standing, value: Money): Money =>
  subtract(subtract(value, invested), counted)

/** Profit since the beginning: what the days brought, with what the holding was entered with. */
export function cumulativeProfit(position: Position, value: Money): Money | undefined {
  return position.enteredWith && add(earned(position, value), position.enteredWith)
}

/** Profit of what is held now, its cash dividends included. */
export function positionProfit(position: Position, value: Money): Money | undefined {
  return position.cost && add(subtract(value, position.cost), position.dividends)
}

/** A custom asset has no units: its entries move its value, in its own currency. */
export function followValue(entries: Entry[]): {
  value: number
  changes: { entry: Entry; amount: number }[]
} {
  let value = 0
  const changes = entries.map((entry) => {
    const amount = valueChange(entry)
    value = Math.round((value + amount) * 1e6) / 1e6
    return { entry, amount }
  })
  return { value, changes }
}

function valueChange(entry: Entry): number {
  if (entry.is_simple) return 0
  const amount = entry.original_amount ?? 0
  // A transfer in brings what is left after its fee; a transfer out takes the whole amount.
  if (entry.type === 'buy') return amount - (entry.original_fee ?? 0)
  return entry.type === 'sell' ? -amount : amount
}
