import type { SimpleBatchResult } from '@/api/simpleTransactions'
import { deleteTransactions } from '@/api/trades'
import type { MutationContext } from '@/composables/useMutation'
import { call } from '@/utils/call'

/** Deletes the transactions of a saved batch. `items` is empty if all of them were skipped as conflicts. */
export async function undoBatch(
  { items }: Pick<SimpleBatchResult, 'items'>,
  context: MutationContext,
): Promise<void> {
  if (items.length) await call(deleteTransactions, { body: { ids: items.map(({ id }) => id) } }, context)
}
