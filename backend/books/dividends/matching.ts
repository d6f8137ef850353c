import { daysBetween, toDay } from '../../../src/records/days'
import type { Holding } from '../../kept/assets'
import type { StoredDividend } from '../../kept/dividends'
import type { Entry } from '../../kept/trades'
import type { Money } from '../position'
import { statedMoney } from '../trades/amounts'

/** One dividend that a holding got or will get. */
export interface HoldingDividend {
  id: string
  holding: Holding
  exDate: string
  payDate: string
  /** In `currency`; 0 where only the amount is known. */
  perUnit: number
  currency: string
  quantity: number
  /** Before tax, in the holding's own currency and at the rate of the ex-dividend date in CNY. */
  due: Money
  isManual: boolean
  /** The market paid it on that day. */
  isListed: boolean
  record?: StoredDividend
  /** The one transaction that records it. */
  entry?: Entry
}

/** So many days before its ex-dividend date and after its payment a transaction may still record a dividend. */
const early = 10
const late = 20

export function isNear({ date }: Entry, { exDate, payDate }: HoldingDividend): boolean {
  const day = toDay(date)
  return day >= toDay(exDate) - early && day <= toDay(payDate) + late
}

/** Taxes, fees and rates take their part, but a dividend of another size is another one. */
export function isOfItsSize(entry: Entry, { holding, due }: HoldingDividend): boolean {
  const { cny } = statedMoney(holding, entry)
  return !cny || (cny > due.cny * 0.5 && cny < due.cny * 1.5)
}

/**
 * Gives each dividend the one transaction that names it, and returns those that belong to none. A transaction that names
 * none is proposed for a dividend nearby. Of those entered before they could name one, nearness alone decides.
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
    const near = dividends.filter((dividend) => !dividend.entry && isNear(entry, dividend))
    return near.flatMap((dividend) => {
      const fits = isOfItsSize(entry, dividend)
      if (entry.dividend_id === null && !(fits && dividend.isListed)) return []
      const days = Math.abs(daysBetween(dividend.exDate, entry.date))
      return { entry, dividend, distance: days + (fits ? 0 : 100) + (entry.is_simple ? 1000 : 0) }
    })
  })
  proposals.sort((one, other) => one.distance - other.distance)
  for (const { entry, dividend } of proposals) assign(entry, dividend)
  // An amount alone counts towards the annual return, and nowhere else.
  return entries.filter((entry) => !assigned.has(entry) && !entry.is_simple)
}
