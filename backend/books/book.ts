import type { Instrument, OwnFund } from '../market/instruments'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'
import type { CashBook } from './cash/cashBook'
import type { HoldingDays } from './holdingDays'
import type { DayPosition, Valuation } from './valuation'

/** The holdings of one user with their entries, kept in memory beside the store. */
export interface Book {
  readonly cash: CashBook
  /** Grows with every change. */
  readonly version: number
  holdings(): Holding[]
  holding(id: string): Holding | undefined
  /** As the user knows it; empty where there is none. */
  nameOf(holding: Holding | undefined): string
  /** Oldest first; entries of one day in the order in which they were recorded. */
  entries(holdingId: string): Entry[]
  entry(id: string): Entry | undefined
  valuation(holding: Holding): Valuation
  /** The day that every total of a day's profit is of, see `profitDay`. */
  readonly profitDay: string
  /** How a listed holding stood on that day, or on its last one before. */
  countedDay(holding: Holding): DayPosition | undefined
  /** What a listed holding showed on each day with a price. */
  days(holding: Holding): HoldingDays
  /** Of the catalogue, or one of the user's own. */
  instrument(id: string): Instrument | undefined
  /** What the user's files name and the catalogue lacks. */
  ownFunds(): Instrument[]
  /** Beside the prices that are known already; those of the same days give way. */
  saveFund(fund: OwnFund): Instrument
  saveHolding(holding: Holding): void
  /** With all its entries. */
  removeHolding(id: string): void
  saveEntry(entry: Entry): void
  saveEntries(entries: Entry[]): void
  removeEntry(id: string): void
}
