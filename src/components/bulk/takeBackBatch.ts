import type { Once } from '@/composables/useWrite'
import type { SimpleBatchResult } from '@/records/simpleTransactions'
import { deleteTransactions } from '@/records/trades'
import { call } from '@/utils/call'

/** Takes the trades of one batch out of the books again; none are there when all of them clashed. */
export async function takeBackBatch({ items }: Pick<SimpleBatchResult, 'items'>, once: Once): Promise<void> {
  if (items.length) await call(deleteTransactions, { body: { ids: items.map(({ id }) => id) } }, once)
}
