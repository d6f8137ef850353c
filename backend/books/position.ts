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
export const add = (one: Money, other: Money) => moneyOf(one.own + other.own, one.cny + other.cny)
export const subtract = (one: Money, other: Money) => moneyOf(one.own - other.own, one.cny - other.cny)
export const nothing = () => moneyOf(0, 0)
export const times = ({ own, cny }: Money, factor: number) => moneyOf(own * factor, cny * factor)

export function emptyPosition(): Position {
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
