import type { SimpleBatchResult } from '@/api/simpleTransactions'
import { deleteTransactions } from '@/api/trades'
import type { MutationContext } from '@/composables/useMutation'
import { call } from '@/utils/call'

/** Takes the trades of one batch out of the books again; none are there when all of them clashed. */
export async function undoBatch(
  { items }: Pick<SimpleBatchResult, 'items'>,
  context: MutationContext,
): Promise<void> {
  if (items.length) await call(deleteTransactions, { body: { ids: items.map(({ id }) => id) } }, context)
}
