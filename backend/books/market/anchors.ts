import type { PriceAnchor } from '../../../src/api/market'
import type { Account } from '../../accounts/account'
import { findInstrument, type Instrument } from '../../market/instruments'
import { newestPrice, pricesSince } from '../../market/prices'
import type { StoredAnchor } from '../../schema/market'
import { requireHolding } from '../holding'

/** The day up to which the prices of a target were compared, and the result. */
const compared = new WeakMap<StoredAnchor, { until: string; reached: string | undefined }>()

/**
 * The first trading day on which the price crossed the target. If it was beyond the target from the start, it must
 * return first. As targets may wait for years, only compares prices published since the last call. Those of users' own
 * funds can change later, so they are always compared again.
 */
export function reachedOn(anchor: StoredAnchor, instrument: Instrument, today: string): string | undefined {
  const before = instrument.knownPrices ? undefined : compared.get(anchor)
  const known = before && before.until <= today ? before : undefined
  const reached = known?.reached ?? crossedOn(anchor, instrument, known?.until ?? anchor.armed_on, today)
  compared.set(anchor, { until: today, reached })
  return reached
}

function crossedOn(
  { direction, anchor_price }: StoredAnchor,
  instrument: Instrument,
  since: string,
  today: string,
): string | undefined {
  const isReached = (price: number) => (direction === 'buy' ? price <= anchor_price : price >= anchor_price)
  const [first, ...later] = pricesSince(instrument, since, today)
  let wasReached = first !== undefined && isReached(first.price)
  for (const { date, price } of later) {
    const beyond = isReached(price)
    if (beyond && !wasReached) return date
    wasReached = beyond
  }
  return undefined
}

export function anchorRecord(account: Account, anchor: StoredAnchor): PriceAnchor {
  const holding = requireHolding(account, anchor.asset_id)
  const instrument = findInstrument(holding.system_asset_id)!
  const quote = newestPrice(instrument, account.today)
  const reached = reachedOn(anchor, instrument, account.today)
  const { armed_on: _armed, ...rest } = anchor
  return {
    ...rest,
    status: reached ? 'triggered' : 'active',
    triggered_at: reached ?? null,
    current_price: quote.price,
    price_date: quote.date,
    deviation_pct: ((quote.price - anchor.anchor_price) / anchor.anchor_price) * 100,
    original_currency: holding.original_currency,
  }
}
