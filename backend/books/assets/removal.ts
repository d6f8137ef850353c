import type { Account } from '../../account'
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
  for (const collection of ['price_anchors', 'recurring_plans', 'pending_transactions'] as const) {
    for (const own of account.list(collection)) {
      if (own.asset_id === id) account.remove(collection, own.id)
    }
  }
}
