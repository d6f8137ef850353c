import { daysBetween } from '@/api/days'
import type { DividendEvent, DividendShare } from '@/api/dividends'

/**
 * Up to these relative differences between their amounts, a typed dividend is probably (`likely`) or certainly
 * (`sure`) the due one.
 */
const likely = 0.5
const sure = 0.01

/**
 * Finds a known dividend that may be the typed one, so that the user can be asked. Unrecorded dividends take
 * precedence; if the amount of one is almost equal, the backend recognises it without a question. Dividends that the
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
    const gap = Math.abs(typed.amount / share.settled_earned - 1)
    return gap < likely ? { ex_date, share, gap, isKnown: gap <= sure && !is_manual } : []
  })
  const missing = candidates.filter(({ share }) => !share.has_recorded)
  const [nearest] = (missing.length ? missing : candidates).sort((one, other) => one.gap - other.gap)
  return nearest && (nearest.share.has_recorded || !nearest.isKnown) ? nearest : undefined
}
