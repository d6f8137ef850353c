import { onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import type { Asset } from '@/api/assets'
import { checkSimpleDuplicates } from '@/api/simpleTransactions'
import { useQuery } from '@/composables/useQuery'
import { duplicateParams, type BackfillRow } from '@/services/bulk/backfill'

const quietFor = 1000

/** Finds rows that may duplicate existing transactions, after the user has stopped typing for a second. */
export function useBackfillDuplicates(
  assetId: string,
  asset: () => Partial<Asset>,
  shownRows: Readonly<Ref<BackfillRow[]>>,
) {
  const checkedRows = shallowRef<BackfillRow[]>([])
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(
    shownRows,
    (shown) => {
      clearTimeout(timer)
      timer = setTimeout(() => (checkedRows.value = [...shown]), quietFor)
    },
    { deep: true },
  )
  onBeforeUnmount(() => clearTimeout(timer))
  const duplicates = useQuery(checkSimpleDuplicates, () => {
    const items = checkedRows.value.map((row) => duplicateParams(row, asset()))
    return assetId && items.some(({ tx_date }) => tx_date)
      ? { body: { asset_id: assetId, items } }
      : undefined
  })
  const indexOfRow = ({ key }: BackfillRow) => checkedRows.value.findIndex((row) => row.key === key)
  const duplicateOf = (row: BackfillRow) =>
    duplicates.data.value?.items.find(({ index }) => index === indexOfRow(row))
  /** Whether a search for duplicates of the row is running. Incomplete rows aren't checked. */
  const needsSearch = (row: BackfillRow) =>
    duplicates.state.value === 'waiting' &&
    indexOfRow(row) >= 0 &&
    duplicateParams(row, asset()).tx_date !== null
  return { duplicateOf, needsSearch }
}
