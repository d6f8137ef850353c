import { daysBetween } from '@/api/days'
import type { DividendEvent, DividendShare } from '@/api/dividends'
import { settledAmount } from './dividendEvents'

/** Up to this relative difference between their amounts, a typed dividend is probably the due one. */
const maxDifference = 0.5

/**
 * Finds the known dividend that the typed one probably is. Unrecorded dividends take precedence. Dividends that the
 * user recorded by hand are ignored.
 */
export function likelyDividend(
  events: DividendEvent[],
  typed: { asset_id: string; date: string; amount: number },
): { ex_date: string; share: DividendShare } | undefined {
  const candidates = events.flatMap(({ ex_date, pay_date, is_manual, sub_holdings }) => {
    const isNear =
      daysBetween(typed.date, ex_date) <= 10 && daysBetween(pay_date || ex_date, typed.date) <= 20
    const share = sub_holdings.find(({ asset_id }) => asset_id === typed.asset_id)
    if (!isNear || !share || (is_manual && share.has_recorded)) return []
    const difference = Math.abs(typed.amount / settledAmount(share) - 1)
    return difference < maxDifference ? { ex_date, share, difference } : []
  })
  const missing = candidates.filter(({ share }) => !share.has_recorded)
  const [nearest] = (missing.length ? missing : candidates).sort(
    (one, other) => one.difference - other.difference,
  )
  return nearest
}
