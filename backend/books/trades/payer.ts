import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import { settlementCurrency } from '../display'
import { requireHolding } from '../holding'

/** An asset that can pay in this currency: a money-market fund or a custom asset. Throws otherwise. */
export function requirePayer(account: Account, id: unknown, currency: string): Holding {
  const payer = requireHolding(account, id)
  const instrument = findInstrument(payer.system_asset_id)
  if (instrument && !isMoneyMarketFund(instrument)) fail(422, '只能关联货币基金或自定义资产')
  if (settlementCurrency(payer) !== currency) fail(422, '只能关联同币种的资产')
  return payer
}

/** Validates the payment account chosen for a holding; null for none. */
export function readPayer(account: Account, holding: Holding, id: unknown): string | null {
  if (id === holding.id) fail(422, '不能关联资产自己')
  return id ? requirePayer(account, id, settlementCurrency(holding)).id : null
}
