import { round } from '../../src/api/numbers'
import { exchangeRate } from '../market/currencies'
import type { DayWorth } from '../schema/insurance'
import { fromCny } from './display'

/** What counts in total assets besides holdings and cash, worth what its owner said. */
export interface OtherAsset {
  key: string
  name: string
  /** As it is called where a total is taken apart. */
  kind: string
  currency: string
  /** Oldest first. */
  worth: DayWorth[]
  /** The day on which it came into the books. */
  recorded_on: string
}

/** The class of assets that all of them belong to. */
export const otherAssetClass = '其他类'

/** Today, in its own currency, in CNY and in the display currency. */
export function worthToday({ worth, currency }: OtherAsset, display: string, today: string) {
  const own = worth.findLast(({ date }) => date <= today)?.value ?? 0
  const cny = round(own * exchangeRate(currency, today), 2)
  return { own, cny, display: display === currency ? own : fromCny(cny, display, today) }
}
