import { shallowRef, watch } from 'vue'
import { getCashEntries } from '@/api/cash'
import type { Transaction } from '@/api/trades'
import { useQuery } from '@/composables/useQuery'
import { call, type CallOptions } from '@/utils/call'

const maxIds = 100

async function fetchLinked({ ids }: { ids: string[] }, display: CallOptions): Promise<string[]> {
  const chunks = Array.from({ length: Math.ceil(ids.length / maxIds) }, (_, index) =>
    ids.slice(index * maxIds, (index + 1) * maxIds),
  )
  const entries = await Promise.all(
    chunks.map((chunk) => call(getCashEntries, { ids: chunk.join(',') }, display)),
  )
  return entries.flat().flatMap(({ transaction_id: id }) => id || [])
}

/**
 * Returns which transactions changed a cash account. While data for more rows is loading, the previous marks remain.
 */
export function useCashLinkedMarks(entries: () => Transaction[]) {
  const query = useQuery(
    fetchLinked,
    () => {
      const ids = entries().flatMap(({ id, is_pending }) => (id && !is_pending ? id : []))
      return ids.length ? { ids } : undefined
    },
    { name: 'cash-linked trades', about: getCashEntries },
  )
  const linked = shallowRef(new Set<string>())
  watch(query.data, (ids) => ids && (linked.value = new Set(ids)), { immediate: true })
  return { isCashLinked: (id: string) => linked.value.has(id) }
}
