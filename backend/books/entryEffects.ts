import { oldestFirst } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { Entry } from '../schema/trades'
import {
  add,
  cumulativeProfit,
  earned,
  multiply,
  subtract,
  type Market,
  type Money,
  type Position,
} from './position'

export const isBaseline = (entry: Entry) => entry.type === 'initial' || entry.type === 'calibration'

/** Whether an entry is the state in which the user added the holding. */
export const isOpeningBaseline = (entry: Entry) => isBaseline(entry) && entry.sub_type === 'initial'

const byDate = oldestFirst(({ date }: Entry) => date)
const byTime = oldestFirst(({ create_time = '' }: Entry) => create_time)
/** A comparator for `sort`: oldest first, and entries of one day in the order in which they were recorded. */
export const inOrder = (one: Entry, other: Entry): number => byDate(one, other) || byTime(one, other)

type Effect = (position: Position, entry: Entry, market: Market) => void

/** By entry type. */
export const effects: Partial<Record<string, Effect>> = {
  buy(position, entry) {
    markTraded(position)
    const paid = amountOf(entry)
    position.quantity += entry.quantity ?? 0
    position.paid = add(position.paid, paid)
    if (position.cost) position.cost = add(position.cost, paid)
    withdrawMoney(position, entry.date, multiply(paid, -1))
  },

  /** A sale reduces cost and dividends in proportion to the sold units. */
  sell(position, entry, market) {
    markTraded(position)
    const quantity = entry.quantity ?? 0
    const before = position.quantity
    const part = before > 0 ? Math.min(1, quantity / before) : 1
    if (position.cost) position.cost = multiply(position.cost, 1 - part)
    position.dividends = multiply(position.dividends, 1 - part)
    position.quantity -= quantity
    const received = receivedBy(entry)
    const remaining = position.quantity
    // Money-market funds: the income of the last days isn't published yet, but is paid out with the sale. If only
    // that much is left, everything was sold.
    const unseen = before * market.incomeNotOut(entry.date)
    if (unseen > 0 && remaining > 0 && remaining < unseen + market.smallestQuantity)
      removeUnits(position, remaining, market.valueOn(entry.date, remaining))
    if (remaining <= -market.smallestQuantity) addMissing(position, multiply(received, -remaining / quantity))
    position.sold = true
    withdrawMoney(position, entry.date, received)
  },

  dividend(position, entry) {
    markTraded(position)
    if (entry.sub_type === 'reinvest') {
      position.quantity += entry.quantity ?? 0
      return
    }
    const received = receivedBy(entry)
    // A dividend paid after the last unit was sold belongs to the closed position.
    if (position.quantity > 0) position.dividends = add(position.dividends, received)
    position.allDividends = add(position.allDividends, received)
    withdrawMoney(position, entry.date, received)
  },

  /** A change of units without a price: cost and profit are unknown until the user enters them. */
  adjustment(position, entry, market) {
    markTraded(position)
    const removedUnits = -(entry.quantity ?? 0)
    removeUnits(position, removedUnits, market.valueOn(entry.date, removedUnits))
    if (position.quantity <= -market.smallestQuantity)
      addMissing(position, market.valueOn(entry.date, -position.quantity))
    position.cost = undefined
    position.enteredWith = undefined
    position.corrected = true
    position.flowsComplete = false
  },

  initial: applyBaseline,
  calibration: applyBaseline,
}

const amountOf = (entry: Entry): Money => ({ own: entry.original_amount ?? 0, cny: entry.amount ?? 0 })
const feeOf = (entry: Entry): Money => ({ own: entry.original_fee ?? 0, cny: entry.fee ?? 0 })
const receivedBy = (entry: Entry) => subtract(amountOf(entry), feeOf(entry))

/** An entry with only an amount counts for the annual return, but doesn't change the units. */
export function applyAmountOnly(position: Position, entry: Entry, market: Market): void {
  const money = entry.type === 'buy' ? multiply(amountOf(entry), -1) : receivedBy(entry)
  position.flows.push({ date: entry.date, ...money })
  const units = Math.abs(money.own) / market.valueOn(entry.date, 1).own
  if (entry.type === 'buy') position.unitsBought += units
  else position.unitsSold += units
}

/**
 * Marks the baselines as followed by a trade: cost and profit are then calculated, not exactly as the user stated
 * them.
 */
function markTraded({ costBaseline, profitBaseline }: Position) {
  if (costBaseline) costBaseline.passed = true
  if (profitBaseline) profitBaseline.passed = true
}

function withdrawMoney(position: Position, date: string, money: Money) {
  position.invested = subtract(position.invested, money)
  position.flows.push({ date, ...money })
}

function removeUnits(position: Position, quantity: number, value: Money) {
  position.quantity -= quantity
  position.counted = subtract(position.counted, value)
}

/**
 * More was sold than recorded, so a purchase is missing, unless one with only an amount explains it. The quantity is 0,
 * not negative, and the excess isn't a profit.
 */
function addMissing(position: Position, value: Money) {
  position.missing -= position.quantity
  position.quantity = 0
  position.counted = add(position.counted, value)
  if (!mayExplain(position.unitsBought, position.missing)) position.flowsComplete = false
}

/**
 * Applies a baseline: the user states quantity, unit cost or total profit, or some of them. A figure that is equal to
 * the shown one changes nothing, so that the decimals that weren't shown and the value in CNY are kept.
 */
function applyBaseline(position: Position, entry: Entry, market: Market) {
  const worth = valuation(entry, market)
  if (isOpeningBaseline(entry) && !isExplained(position, entry)) {
    position.cost = undefined
    position.enteredWith = undefined
  }
  const { quantity, original_cost_price: unitCost, cumulative_pnl_original: profit } = entry
  if (hasFigure(quantity)) confirmQuantity(position, entry, quantity, worth, market.smallestQuantity)
  if (hasFigure(unitCost)) confirmUnitCost(position, entry, unitCost, market)
  if (hasFigure(profit)) confirmProfit(position, entry, profit, worth(position.quantity), market)
}

const hasFigure = (figure: number | null | undefined): figure is number =>
  figure !== null && figure !== undefined

type ValueOfUnits = (quantity: number) => Money

/** Uses the price that the user saw, as the price of the day may not have been published. */
function valuation({ date, original_price, price }: Entry, market: Market): ValueOfUnits {
  return (quantity) => {
    const { own, cny } = original_price
      ? { own: quantity * original_price, cny: quantity * (price ?? original_price * market.rateOn(date)) }
      : market.valueOn(date, quantity)
    return { own: round(own, 2), cny: round(cny, 2) }
  }
}

/** Trades explain a stated quantity if they differ by at most 1 %, as platforms round units differently. */
export const isReached = (quantity: number, traded: number) => Math.abs(quantity - traded) <= traded * 0.01

/** Whether trades with only an amount may explain missing units. Their own are estimated from the price of the day. */
const mayExplain = (estimated: number, missing: number) => missing <= estimated * 2

/**
 * Whether transactions that the user added later explain the quantity of the opening baseline. If so, cost and profit
 * are calculated from them.
 */
const isExplained = (position: Position, entry: Entry) =>
  position.quantity > 0 &&
  position.flowsComplete &&
  !position.unitsBought &&
  !position.unitsSold &&
  isReached(entry.quantity ?? 0, position.quantity)

/** Changes the quantity. The unit cost stays, and the difference is neither gain nor loss. */
function confirmQuantity(
  position: Position,
  entry: Entry,
  confirmed: number,
  worth: ValueOfUnits,
  smallest: number,
) {
  const { cost, quantity: before } = position
  const isAsShown = before > 0 && Math.abs(confirmed - before) < smallest / 2
  const quantity = isAsShown ? before : confirmed
  position.cost = cost && before > 0 ? multiply(cost, quantity / before) : undefined
  position.counted = add(position.counted, subtract(worth(quantity), worth(before)))
  // Purchases with only an amount may explain that there are more units than traded, and sales that there are fewer.
  const estimated = quantity > before ? position.unitsBought : position.unitsSold
  if (!isReached(quantity, before) && !mayExplain(estimated, Math.abs(quantity - before)))
    position.flowsComplete = false
  if (isOpeningBaseline(entry) && !isReached(quantity, before)) {
    position.unexplainedUntil = entry.date
    if (quantity < before) position.salesMissingUntil = entry.date
  }
  position.unitsBought = 0
  position.unitsSold = 0
  position.quantity = quantity
  position.quantityBaselineDate = entry.date
  position.missing = 0
}

function confirmUnitCost(position: Position, { date }: Entry, own: number, market: Market) {
  const cny = own * market.rateOn(date)
  const { cost, quantity } = position
  const isAsShown = cost && round(cost.own / quantity, 4) === own
  if (!isAsShown) position.cost = { own: own * quantity, cny: cny * quantity }
  position.costBaseline = { date, own, cny, passed: false }
}

function confirmProfit(position: Position, entry: Entry, own: number, value: Money, market: Market) {
  const { date, settlement_currency } = entry
  const confirmed = { own, cny: own * market.rateOn(date) }
  const shownIn = settlement_currency === 'CNY' ? 'cny' : 'own'
  const shown = cumulativeProfit(position, value)?.[shownIn]
  const isAsShown = shown !== undefined && round(shown, 2) === round(confirmed[shownIn], 2)
  if (!isAsShown) position.enteredWith = subtract(confirmed, earned(position, value))
  position.profitBaseline = { date, ...confirmed, passed: false }
}
