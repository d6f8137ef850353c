import { daysBetween, toDay } from '../../../src/api/days'
import type { Holding } from '../../schema/assets'
import type { StoredDividend } from '../../schema/dividends'
import type { Entry } from '../../schema/trades'
import type { Money } from '../position'
import { statedMoney } from '../trades/amounts'

/** A past or future dividend of one holding. */
export interface HoldingDividend {
  id: string
  holding: Holding
  exDate: string
  payDate: string
  /** In `currency`; 0 if only the total is known. */
  perUnit: number
  currency: string
  quantity: number
  /** Trades from that time are missing, so the quantity and the total may be wrong. */
  isUncertain?: boolean
  /** The total before tax; in CNY at the exchange rate of the ex-dividend date. */
  due: Money
  isManual: boolean
  /** The market data has a dividend on this ex-dividend date. */
  isListed: boolean
  record?: StoredDividend
  /** The transaction that records the payment. */
  entry?: Entry
}

/**
 * A transaction may belong to a dividend from `maxDaysEarly` days before the ex-dividend date to `maxDaysLate` days
 * after payment.
 */
const maxDaysEarly = 10
const maxDaysLate = 20

export function isNear({ date }: Entry, { exDate, payDate }: HoldingDividend): boolean {
  const day = toDay(date)
  return day >= toDay(exDate) - maxDaysEarly && day <= toDay(payDate) + maxDaysLate
}

/** Taxes, fees and exchange rates change the amount, but not by more than half. */
export function hasSimilarAmount(entry: Entry, { holding, due }: HoldingDividend): boolean {
  const { cny } = statedMoney(holding, entry)
  return !cny || (cny > due.cny * 0.5 && cny < due.cny * 1.5)
}

/**
 * Links each dividend to the transaction with its id, and returns the transactions that belong to none. Transactions
 * without an id are matched to the nearest dividend. If `dividend_id` is null, the dividend must come from the market
 * data and have a similar amount; if it is undefined (recorded before ids existed), a near date is enough.
 */
export function assignEntries(entries: Entry[], dividends: HoldingDividend[]): Entry[] {
  const byId = new Map(dividends.map((dividend) => [dividend.id, dividend]))
  const assigned = new Set<Entry>()
  const assign = (entry: Entry, dividend: HoldingDividend | undefined) => {
    if (!dividend || dividend.entry || assigned.has(entry)) return
    dividend.entry = entry
    assigned.add(entry)
  }
  for (const entry of entries) assign(entry, byId.get(entry.dividend_id ?? '') ?? byId.get(entry.id))
  const proposals = entries.flatMap((entry) => {
    if (entry.dividend_id || assigned.has(entry)) return []
    const candidates = dividends.filter((dividend) => !dividend.entry && isNear(entry, dividend))
    return candidates.flatMap((dividend) => {
      const fits = dividend.isUncertain || hasSimilarAmount(entry, dividend)
      if (entry.dividend_id === null && !(fits && dividend.isListed)) return []
      const days = Math.abs(daysBetween(dividend.exDate, entry.date))
      return { entry, dividend, distance: days + (fits ? 0 : 100) + (entry.is_simple ? 1000 : 0) }
    })
  })
  proposals.sort((one, other) => one.distance - other.distance)
  for (const { entry, dividend } of proposals) assign(entry, dividend)
  // Entries with only an amount count towards the annual return, not as dividends.
  return entries.filter((entry) => !assigned.has(entry) && !entry.is_simple)
}
