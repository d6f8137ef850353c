import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import { cashSettings } from '../cash/cash'
import { settlementCurrency } from '../display'
import type { Funding } from './recording'

/**
 * The payment account of automatic transactions: the given asset, or else the one of the holding, or else its cash
 * account. An empty text means none. Custom assets only use a cash account if the user has chosen that for them: a
 * salary, for example, comes from outside.
 */
export function usualFunding(account: Account, holding: Holding, named: string | null): Funding {
  if (named === '') return {}
  const { cash_link_mode: ownMode, linked_asset_id: payer } = holding
  // The given asset may have been deleted while an execution waited for its price.
  const linked = account.book.holding(named ?? '') ?? account.book.holding(payer ?? '')
  if (linked) return { linked_asset_id: linked.id }
  const { link_mode, excluded_asset_ids } = cashSettings(account)
  const followsAll =
    link_mode === 'auto' && Boolean(holding.system_asset_id) && !excluded_asset_ids.includes(holding.id)
  if (ownMode === 'none' || (ownMode === 'inherit' && !followsAll)) return {}
  const cash = account.book.cash
    .accounts()
    .find(({ currency, enabled }) => enabled && currency === settlementCurrency(holding))
  return { cash_account_id: cash?.id }
}
