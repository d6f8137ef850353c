import type { RecurringPlan } from '../../../src/records/plans'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { StoredPlan } from '../../kept/plans'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'

export const marketOfPlan = (holding: Holding | undefined) =>
  findInstrument(holding?.system_asset_id)?.market ?? 'a'

/** A plan with what its holding is called and worth today. */
export function planRecord(
  { book, today }: Account,
  { last_date: _last, ...plan }: StoredPlan,
): RecurringPlan {
  const holding = book.holding(plan.asset_id)
  if (!holding) return plan
  return {
    ...plan,
    portfolio_id: holding.portfolio_id,
    asset_name: book.nameOf(holding),
    asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
    asset_type: holding.type,
    is_custom: !holding.system_asset_id,
    is_hk_connect: holding.is_hk_connect,
    original_currency: holding.original_currency,
    exchange_rate: exchangeRate(holding.original_currency, today),
  }
}
