import type { PriceAnchor } from '../../../src/records/market'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { toDate, toDay } from '../../market/calendar'
import { findInstrument } from '../../market/instruments'
import { latestQuote, priceOn } from '../../market/prices'
import { requireHolding } from '../holding'

/** An anchor as it is kept; whether the price has crossed it since follows from the prices. */
export interface StoredAnchor {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  anchor_price: number
  remark: string
  notify_enabled: boolean
  /** Only prices of later days can trigger it. */
  armed_on: string
}

export function anchorRecord(account: Account, { armed_on, ...anchor }: StoredAnchor): PriceAnchor {
  const holding = requireHolding(account, anchor.asset_id)
  const instrument = findInstrument(holding.system_asset_id)!
  const quote = latestQuote(instrument, account.today)
  const crossed = (price: number) =>
    anchor.direction === 'buy' ? price <= anchor.anchor_price : price >= anchor.anchor_price
  let triggered: string | null = null
  for (let day = toDay(armed_on) + 1; !triggered && day <= toDay(quote.date); day++) {
    if (crossed(priceOn(instrument, toDate(day)))) triggered = toDate(day)
  }
  return {
    ...anchor,
    status: triggered ? 'triggered' : 'active',
    triggered_at: triggered,
    current_price: quote.price,
    price_date: quote.date,
    deviation_pct: round(((quote.price - anchor.anchor_price) / anchor.anchor_price) * 100, 2),
    original_currency: holding.original_currency,
  }
}
