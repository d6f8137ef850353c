import { round } from '../../src/api/numbers'
import { exchangeRate } from '../market/currencies'
import type { DayWorth } from '../schema/insurance'
import { fromCny } from './display'

/** An asset in total assets that is neither a holding nor cash, e.g. a home. The user enters its value. */
export interface OtherAsset {
  key: string
  name: string
  /** Its group's name in a breakdown of the total. */
  kind: string
  currency: string
  /** Oldest first. */
  worth: DayWorth[]
  /** The date on which the user added it. */
  recorded_on: string
}

/** The category of every `OtherAsset`. */
export const otherAssetClass = '其他类'

/** Today's value in its own currency, in CNY and in the display currency. */
export function worthToday({ worth, currency }: OtherAsset, display: string, today: string) {
  const own = worth.findLast(({ date }) => date <= today)?.value ?? 0
  const cny = round(own * exchangeRate(currency, today), 2)
  return { own, cny, display: display === currency ? own : fromCny(cny, display, today) }
}
