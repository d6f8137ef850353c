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

/** The holding as it stood when the user added it. */
export const isOpeningBaseline = (entry: Entry) => isBaseline(entry) && entry.sub_type === 'initial'

type Effect = (position: Position, entry: Entry, market: Market) => void

/** What each kind of entry does to a holding. */
export const effects: Partial<Record<string, Effect>> = {
  buy(position, entry) {
    trade(position)
    const paid = amountOf(entry)
    position.quantity += entry.quantity ?? 0
    position.paid = add(position.paid, paid)
    if (position.cost) position.cost = add(position.cost, paid)
    takeOut(position, entry.date, multiply(paid, -1))
    position.clearedDate = undefined
  },

  /** The units that are sold take their part of the cost with them, and of the dividends. */
  sell(position, entry, market) {
    trade(position)
    const quantity = entry.quantity ?? 0
    const before = position.quantity
    const part = before > 0 ? Math.min(1, quantity / before) : 1
    if (position.cost) position.cost = multiply(position.cost, 1 - part)
    position.dividends = multiply(position.dividends, 1 - part)
    position.quantity -= quantity
    const received = receivedBy(entry)
    const left = position.quantity
    // Who sold all there was to see has sold out: the income of the last days was paid with it.
    const unseen = before * market.incomeNotOut(entry.date)
    if (unseen > 0 && left > 0 && left < unseen + market.smallest)
      removeUnits(position, left, market.valueOn(entry.date, left))
    if (left <= -market.smallest) addMissing(position, multiply(received, -left / quantity))
    position.sold = true
    takeOut(position, entry.date, received)
  },

  dividend(position, entry) {
    trade(position)
    if (entry.sub_type === 'reinvest') {
      position.quantity += entry.quantity ?? 0
      return
    }
    const received = receivedBy(entry)
    // Paid out after the last unit was sold, it belongs to the position that is closed.
    if (position.quantity > 0) position.dividends = add(position.dividends, received)
    position.allDividends = add(position.allDividends, received)
    takeOut(position, entry.date, received)
  },

  /** Units came or went without a price: from here on only the user can tell cost and profit. */
  adjustment(position, entry, market) {
    trade(position)
    const gone = -(entry.quantity ?? 0)
    removeUnits(position, gone, market.valueOn(entry.date, gone))
    if (position.quantity <= -market.smallest)
      addMissing(position, market.valueOn(entry.date, -position.quantity))
    position.cost = undefined
    position.enteredWith = undefined
    position.corrected = true
    position.flowsComplete = false
  },

  initial: confirm,
  calibration: confirm,
}

const amountOf = (entry: Entry): Money => ({ own: entry.original_amount ?? 0, cny: entry.amount ?? 0 })
const feeOf = (entry: Entry): Money => ({ own: entry.original_fee ?? 0, cny: entry.fee ?? 0 })
const receivedBy = (entry: Entry) => subtract(amountOf(entry), feeOf(entry))

/** A trade of which only the amount is known says when money came and went, and nothing of units. */
export function takeAmountOnly(position: Position, entry: Entry): void {
  const money = entry.type === 'buy' ? multiply(amountOf(entry), -1) : receivedBy(entry)
  position.flows.push({ date: entry.date, ...money })
  position.hasAmountsOnly = true
}

/** What was confirmed before lies behind now. */
function trade({ costBaseline, profitBaseline }: Position) {
  if (costBaseline) costBaseline.passed = true
  if (profitBaseline) profitBaseline.passed = true
}

function takeOut(position: Position, date: string, money: Money) {
  position.invested = subtract(position.invested, money)
  position.flows.push({ date, ...money })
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

/**
 * The user says how the holding stands: how many units there are, what one has cost, what all has brought, or only some
 * of it. A figure that is confirmed as it was shown changes nothing: it keeps the decimals that were not shown, and what
 * it is in CNY.
 */
function confirm(position: Position, entry: Entry, market: Market) {
  const worth = worthBy(entry, market)
  if (isOpeningBaseline(entry) && !isExplained(position, entry)) {
    position.cost = undefined
    position.enteredWith = undefined
  }
  const { quantity, original_cost_price: unitCost, cumulative_pnl_original: profit } = entry
  if (isTold(quantity)) confirmQuantity(position, entry, quantity, worth, market.smallest)
  if (isTold(unitCost)) confirmUnitCost(position, entry, unitCost, market)
  if (isTold(profit)) confirmProfit(position, entry, profit, worth(position.quantity), market)
}

const isTold = (figure: number | null | undefined): figure is number =>
  figure !== null && figure !== undefined

type Worth = (quantity: number) => Money

/** By the price that the user saw: net values of the day itself may not have been out. */
function worthBy({ date, original_price, price }: Entry, market: Market): Worth {
  return (quantity) => {
    const { own, cny } = original_price
      ? { own: quantity * original_price, cny: quantity * (price ?? original_price * market.rateOn(date)) }
      : market.valueOn(date, quantity)
    return { own: round(own, 2), cny: round(cny, 2) }
  }
}

/** Trades that come this close to a counted quantity explain it, however the platform rounds its units. */
const isReached = (quantity: number, traded: number) => Math.abs(quantity - traded) <= traded * 0.01

/** The trades that were recorded later lead to what the holding was added with: cost and profit follow from them. */
const isExplained = ({ quantity, flowsComplete, hasAmountsOnly }: Position, entry: Entry) =>
  quantity > 0 && flowsComplete && !hasAmountsOnly && isReached(entry.quantity ?? 0, quantity)

/** The unit cost stays, and units that were miscounted are neither profit nor loss. */
function confirmQuantity(position: Position, entry: Entry, told: number, worth: Worth, smallest: number) {
  const { cost, quantity: before } = position
  const isAsShown = before > 0 && Math.abs(told - before) < smallest / 2
  const quantity = isAsShown ? before : told
  position.cost = cost && before > 0 ? multiply(cost, quantity / before) : undefined
  position.counted = add(position.counted, subtract(worth(quantity), worth(before)))
  // Trades of which only the amounts are known may well have led to what the holding began with.
  const mayBeReached = isOpeningBaseline(entry) && position.hasAmountsOnly
  if (!mayBeReached && !isReached(quantity, before)) position.flowsComplete = false
  position.quantity = quantity
  position.quantityBaselineDate = entry.date
  position.missing = 0
  if (quantity > 0) position.clearedDate = undefined
}

function confirmUnitCost(position: Position, { date, cost_price }: Entry, own: number, market: Market) {
  const cny = cost_price ?? own * market.rateOn(date)
  const { cost, quantity } = position
  const isAsShown = cost && round(cost.own / quantity, 4) === own
  if (!isAsShown) position.cost = { own: own * quantity, cny: cny * quantity }
  position.costBaseline = { date, own, cny, passed: false }
}

function confirmProfit(position: Position, entry: Entry, own: number, value: Money, market: Market) {
  const { date, settlement_currency } = entry
  const told = { own, cny: own * market.rateOn(date) }
  const shownIn = settlement_currency === 'CNY' ? 'cny' : 'own'
  const shown = cumulativeProfit(position, value)?.[shownIn]
  const isAsShown = shown !== undefined && round(shown, 2) === round(told[shownIn], 2)
  if (!isAsShown) position.enteredWith = subtract(told, earned(position, value))
  position.profitBaseline = { date, ...told, passed: false }
}
