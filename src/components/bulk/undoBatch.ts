import type { SimpleBatchResult } from '@/api/simpleTransactions'
import { deleteTransactions, maxDeletedAtOnce } from '@/api/trades'
import type { MutationContext } from '@/composables/useMutation'
import { call } from '@/utils/call'

/** Deletes the transactions of a saved batch. `items` is empty if all of them were skipped as conflicts. */
export async function undoBatch(
  { items }: Pick<SimpleBatchResult, 'items'>,
  context: MutationContext,
): Promise<void> {
  const ids = items.map(({ id }) => id)
  for (let done = 0; done < ids.length; done += maxDeletedAtOnce) {
    const body = { ids: ids.slice(done, done + maxDeletedAtOnce) }
    await call(deleteTransactions, { body }, { ...context, key: `${context.key}-${done}` })
  }
}
