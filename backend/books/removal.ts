import type { Context } from '../context'
import type { BookWriter } from './book'

/** Takes a holding out with its trades and all that was set up for it. */
export function removeHolding({ store }: Context, owner: string, writer: BookWriter, id: string): void {
  writer.removeHolding(id)
  for (const collection of ['price_anchors', 'recurring_plans', 'pending_transactions']) {
    for (const own of store.list<{ id: string; asset_id: string }>(collection, owner)) {
      if (own.asset_id === id) store.remove(collection, owner, own.id)
    }
  }
}
