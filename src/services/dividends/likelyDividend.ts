import { daysBetween } from '@/api/days'
import type { DividendEvent, DividendShare } from '@/api/dividends'

/** So far from what was due a typed dividend is still likely to be that one, and so close to it surely. */
const likely = 0.5
const sure = 0.01

/**
 * The dividend that the typed one may be: one that isn't recorded yet, unless the service knows it by its amount, or else one
 * of the market that is on record already. What the user typed before is another one.
 */
export function likelyDividend(
  events: DividendEvent[],
  typed: { asset_id: string; date: string; amount: number },
): { ex_date: string; share: DividendShare } | undefined {
  const found = events.flatMap(({ ex_date, pay_date, is_manual, sub_holdings }) => {
    const isNear =
      daysBetween(typed.date, ex_date) <= 10 && daysBetween(pay_date || ex_date, typed.date) <= 20
    const share = sub_holdings.find(({ asset_id }) => asset_id === typed.asset_id)
    if (!isNear || !share || (is_manual && share.has_recorded)) return []
    const gap = Math.abs(typed.amount / share.settled_earned - 1)
    return gap < likely ? { ex_date, share, gap, isKnown: gap <= sure && !is_manual } : []
  })
  const missing = found.filter(({ share }) => !share.has_recorded)
  const [nearest] = (missing.length ? missing : found).sort((one, other) => one.gap - other.gap)
  return nearest && (nearest.share.has_recorded || !nearest.isKnown) ? nearest : undefined
}
