import type { Context } from '../context'
import { bookOf, type BookWriter } from './book'
import { unlinked } from './editing'

/**
 * Takes a holding out with its trades and all that was set up for it. Money that it moved in other holdings
 * stays moved: those entries go on as entries of their own.
 */
export function removeHolding(context: Context, owner: string, writer: BookWriter, id: string): void {
  const { store } = context
  const book = bookOf(context, owner)
  for (const { linked_transaction_id } of book.entries(id)) {
    const half = book.entry(linked_transaction_id ?? '')
    if (half) writer.saveEntry({ ...half, ...unlinked })
  }
  writer.removeHolding(id)
  for (const collection of ['price_anchors', 'recurring_plans', 'pending_transactions']) {
    for (const own of store.list<{ id: string; asset_id: string }>(collection, owner)) {
      if (own.asset_id === id) store.remove(collection, owner, own.id)
    }
  }
}
