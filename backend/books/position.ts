/** An amount in the holding's own currency, and in CNY at that day's exchange rate. */
export interface Money {
  own: number
  cny: number
}

/** Market data for one holding. */
export interface Market {
  valueOn(date: string, quantity: number): Money
  rateOn(date: string): number
  /** The growth factor of the units: above 1 only for money market funds, which pay income in units. */
  growth(from: string, to: string): number
  /** The share of the units that is income not yet published on that day. */
  incomeNotOut(date: string): number
  /** Smaller quantities are rounding errors of a holding that was sold. */
  smallestQuantity: number
}

interface CashFlow {
  date: string
  /** Negative when money is invested, positive when it is withdrawn. */
  own: number
  cny: number
}

export interface Baseline {
  date: string
  own: number
  cny: number
  /** Whether transactions were recorded after the baseline. */
  passed: boolean
}

/** The figures needed to calculate the profit between two days. */
export interface ProfitBasis {
  quantity: number
  /** Net investment: purchases minus sales and cash dividends. */
  invested: Money
  /** The total of all purchases. */
  paid: Money
  /** The value of units that a baseline or adjustment added without a trade; it is neither gain nor loss. */
  counted: Money
}

export interface Position extends ProfitBasis {
  /** The cost basis of the units held now, fees included; undefined if unknown. */
  cost?: Money
  /** Cash dividends on the units held now. */
  dividends: Money
  allDividends: Money
  /**
   * The total profit stated in a baseline, minus the profit calculated up to its date. Undefined if the total profit
   * is unknown.
   */
  enteredWith?: Money
  /** Units were added or removed without a price, so only the user can state cost and profit. */
  corrected: boolean
  costBaseline?: Baseline
  profitBaseline?: Baseline
  quantityBaselineDate?: string
  /** The date of the opening baseline, if trades before it are missing or lack their units. */
  unexplainedUntil?: string
  /** The same, but only if the trades before it add up to more than its quantity. */
  salesMissingUntil?: string
  flows: CashFlow[]
  /**
   * For some purchases since the last baseline of the quantity, only the amount is known. This is about how many units
   * they brought, at the price of the day.
   */
  unitsBought: number
  /** The same for sales. */
  unitsSold: number
  /** The cash flows explain the whole holding, so that an annual return can be calculated from them. */
  flowsComplete: boolean
  sold: boolean
  firstDate?: string
  clearedDate?: string
  /** Units sold that weren't held, since the last baseline. */
  missing: number
  /** The quantity after each date on which it changed. */
  steps: { date: string; quantity: number }[]
}

/**
 * A class is faster than an object literal here: as the first amounts live long, V8 would allocate all others from
 * the same literal in its old space, which only a full garbage collection clears.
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
export const zeroMoney = () => moneyOf(0, 0)
export const multiply = ({ own, cny }: Money, factor: number) => moneyOf(own * factor, cny * factor)

export function emptyPosition(): Position {
  return {
    quantity: 0,
    cost: zeroMoney(),
    dividends: zeroMoney(),
    allDividends: zeroMoney(),
    invested: zeroMoney(),
    paid: zeroMoney(),
    counted: zeroMoney(),
    enteredWith: zeroMoney(),
    corrected: false,
    flows: [],
    unitsBought: 0,
    unitsSold: 0,
    flowsComplete: true,
    sold: false,
    missing: 0,
    steps: [],
  }
}

/** Profit since the beginning, without the profit stated in a baseline. */
export const earned = ({ invested, counted }: ProfitBasis, value: Money): Money =>
  subtract(subtract(value, invested), counted)

/** Profit since the beginning, including the profit stated in a baseline. */
export function cumulativeProfit(position: Position, value: Money): Money | undefined {
  return position.enteredWith && add(earned(position, value), position.enteredWith)
}

/** Profit on the units held now, including their cash dividends. */
export function positionProfit(position: Position, value: Money): Money | undefined {
  return position.cost && add(subtract(value, position.cost), position.dividends)
}
