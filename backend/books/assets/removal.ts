import type { Account } from '../../accounts/account'
import { cashSettings } from '../cash/cash'
import { unlinked } from '../trades/editing'

/**
 * Takes a holding out with its trades and all that was set up for it. Money that it moved in other holdings
 * stays moved: those entries go on as entries of their own.
 */
export function removeHolding(account: Account, id: string): void {
  const { book } = account
  for (const { linked_transaction_id } of book.entries(id)) {
    const half = book.entry(linked_transaction_id ?? '')
    if (half) book.saveEntry({ ...half, ...unlinked })
  }
  book.removeHolding(id)
  for (const own of account.list('price_anchors')) {
    if (own.asset_id === id) account.remove('price_anchors', own.id)
  }
  for (const own of account.list('dividend_records')) {
    if (own.asset_id === id) account.remove('dividend_records', own.id)
  }
  forgetAsSource(account, id)
}

/** Whatever took its money from the holding, or brought it there, goes on without a source. */
function forgetAsSource(account: Account, id: string) {
  const { book } = account
  for (const holding of book.holdings()) {
    if (holding.linked_asset_id === id) book.saveHolding({ ...holding, linked_asset_id: null })
  }
  for (const plan of account.list('recurring_plans')) {
    if (plan.asset_id === id) account.remove('recurring_plans', plan.id)
    else if (plan.linked_asset_id === id) {
      account.put('recurring_plans', plan.id, { ...plan, linked_asset_id: null })
    }
  }
  for (const execution of account.list('plan_executions')) {
    if (execution.asset_id === id) account.remove('plan_executions', execution.id)
  }
  for (const order of account.list('pending_transactions')) {
    if (order.asset_id === id) account.remove('pending_transactions', order.id)
    else if (order.linked_asset_id === id) {
      account.put('pending_transactions', order.id, { ...order, linked_asset_id: null })
    }
  }
  for (const order of account.list('pending_records')) {
    if (order.asset_id === id) account.remove('pending_records', order.id)
  }
  for (const plan of account.list('repayment_plans')) {
    if (plan.linked_asset_id === id) {
      account.put('repayment_plans', plan.id, { ...plan, linked_asset_id: null })
    }
  }
  const settings = cashSettings(account)
  if (settings.excluded_asset_ids.includes(id)) {
    const excluded_asset_ids = settings.excluded_asset_ids.filter((excluded) => excluded !== id)
    account.put('cash_settings', 'settings', { ...settings, excluded_asset_ids })
  }
}
