import { onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import type { Asset } from '@/api/assets'
import { checkSimpleDuplicates, type DuplicateHit, type DuplicateParams } from '@/api/simpleTransactions'
import { useQuery } from '@/composables/useQuery'
import { duplicateParams, type BackfillRow } from '@/services/bulk/backfill'

const quietFor = 1000

/** Finds rows that may duplicate existing transactions, after the user has stopped typing for a second. */
export function useBackfillDuplicates(
  assetId: string,
  asset: () => Partial<Asset>,
  shownRows: Readonly<Ref<BackfillRow[]>>,
) {
  const paramsOf = (row: BackfillRow) => duplicateParams(row, asset())
  const items = shallowRef<DuplicateParams[]>([])
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(
    [shownRows, asset],
    ([rows]) => {
      clearTimeout(timer)
      timer = setTimeout(() => (items.value = rows.map(paramsOf)), quietFor)
    },
    { deep: true },
  )
  onBeforeUnmount(() => clearTimeout(timer))
  const duplicates = useQuery(checkSimpleDuplicates, () =>
    assetId && items.value.some(({ tx_date }) => tx_date)
      ? { body: { asset_id: assetId, items: items.value } }
      : undefined,
  )

  /** The results by the data that was sent, so that they remain valid while other rows are searched. */
  const results = shallowRef(new Map<string, DuplicateHit | undefined>())
  watch(duplicates.data, (found) => {
    const sent = duplicates.shown.value?.body.items
    if (!found || !sent) return
    results.value = new Map(
      sent.map((item, index) => [JSON.stringify(item), found.items.find((hit) => hit.index === index)]),
    )
  })
  const duplicateOf = (row: BackfillRow) => results.value.get(JSON.stringify(paramsOf(row)))
  /** Whether the first search for duplicates of the row is running. Incomplete rows aren't checked. */
  const needsSearch = (row: BackfillRow) =>
    duplicates.state.value === 'waiting' &&
    paramsOf(row).tx_date !== null &&
    !results.value.has(JSON.stringify(paramsOf(row)))
  return { duplicateOf, needsSearch }
}
