import type { Instrument, OwnFund } from '../market/instruments'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'
import type { CashBook } from './cash/cashBook'
import type { HoldingDays } from './holdingDays'
import type { DayPosition, Valuation } from './valuation'

/** The holdings of one user with their entries, cached in memory. */
export interface Book {
  readonly cash: CashBook
  /** Incremented by every change. */
  readonly version: number
  holdings(): Holding[]
  holding(id: string): Holding | undefined
  /** The name shown to the user; empty without a holding. */
  nameOf(holding: Holding | undefined): string
  /** Oldest first. Entries of one day are in the order in which they were recorded. */
  entries(holdingId: string): Entry[]
  entry(id: string): Entry | undefined
  valuation(holding: Holding): Valuation
  /**
   * The day of all daily profit totals: today from its first closing prices on, otherwise the latest day with all
   * prices.
   */
  readonly profitDay: string
  /** The state of a listed holding on its last day with a price up to `profitDay`. */
  countedDay(holding: Holding): DayPosition | undefined
  /** The figures of a listed holding on each day with a price. */
  days(holding: Holding): HoldingDays
  /** A listed asset, from the catalogue or the user's own funds. */
  instrument(id: string): Instrument | undefined
  /** Funds that aren't in the catalogue, from the user's imported files. */
  ownFunds(): Instrument[]
  /** Stores the fund and adds its prices, which replace existing ones of the same days. */
  saveFund(fund: OwnFund): Instrument
  saveHolding(holding: Holding): void
  /** Also removes its entries. */
  removeHolding(id: string): void
  saveEntry(entry: Entry): void
  saveEntries(entries: Entry[]): void
  removeEntry(id: string): void
}
