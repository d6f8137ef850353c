import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readNumber, type Body } from '../../input/body'
import type { Holding } from '../../schema/assets'
import type { ManualProfits } from '../../schema/trades'

/**
 * Stores the profit that the user enters for a custom asset. If it was entered with a correction, it is deleted with
 * the correction; otherwise, it replaces the profits of all corrections.
 */
export function saveManualProfits(account: Account, id: string, body: Body): Partial<Holding> {
  const { book, clock } = account
  const position = readNumber(body.manual_holding_pnl_original, '持仓收益')
  const cumulative = readNumber(body.cumulative_pnl_original, '累计收益')
  const profits: ManualProfits = {
    ...(position !== undefined && { position }),
    ...(cumulative !== undefined && { cumulative }),
  }
  if (!Object.keys(profits).length) return {}
  // Users who state a figure want to see it.
  const shown = {
    ...(position !== undefined && { enable_cost_pnl: true }),
    ...(cumulative !== undefined && { enable_cumulative_pnl: true }),
  }
  const entries = book.entries(id)
  if (body.transaction_id) {
    const correction =
      entries.find((entry) => entry.id === body.transaction_id) ?? fail(404, '交易不存在或已删除')
    book.saveEntry({ ...correction, told_profits: profits })
    return shown
  }
  for (const entry of entries) {
    if (!entry.told_profits) continue
    const others = Object.entries(entry.told_profits).filter(([name]) => !(name in profits))
    book.saveEntry({ ...entry, told_profits: Object.fromEntries(others) })
  }
  const now = clock.now().toISOString()
  return {
    ...shown,
    ...(position !== undefined && { manual_holding_pnl_original: position, manual_pnl_updated_at: now }),
    ...(cumulative !== undefined && {
      manual_cumulative_pnl_original: cumulative,
      manual_cumulative_updated_at: now,
    }),
  }
}
