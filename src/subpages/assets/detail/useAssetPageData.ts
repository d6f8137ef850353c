import { computed } from 'vue'
import { getProfitHistory, getQuoteHistory } from '@/api/assetHistory'
import { getPlans } from '@/api/plans'
import { getTransactions } from '@/api/trades'
import { useAsset } from '@/components/assets/useAsset'
import { useQuery } from '@/composables/useQuery'
import type { Trade } from '@/services/assets/assetTrades'
import { call, type CallOptions } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'

const pageSize = 200

/** Loads all pages, as the sums need every transaction. */
async function fetchAllTrades({ asset_id }: { asset_id: string }, display: CallOptions): Promise<Trade[]> {
  const loaded = new Map<string, Trade>()
  for (;;) {
    const before = loaded.size
    const next = await call(getTransactions, { asset_id, skip: before, limit: pageSize }, display)
    for (const trade of next) loaded.set(trade.id, trade)
    // Fewer than 50 transactions are the last page: the backend may shorten pages, but not below 50.
    if (loaded.size === before || next.length < 50) return [...loaded.values()]
  }
}

/** The data of an asset's page. Each part is a query of its own, so that one failure doesn't affect the others. */
export function useAssetPageData(id: string) {
  const asset = useAsset(() => (id ? { id } : undefined))
  const getParams = () => (id ? { id } : undefined)
  const ofAsset = () => (id ? { asset_id: id } : undefined)
  const history = useQuery(getProfitHistory, getParams, {
    persister: devicePersister('asset history', {
      isGood: ({ backfill_status }) => backfill_status !== 'pending',
    }),
    pollWhile: ({ backfill_status }) => backfill_status === 'pending',
  })
  const quotes = useQuery(getQuoteHistory, getParams, { persister: devicePersister('asset quotes') })
  const trades = useQuery(fetchAllTrades, ofAsset, { name: 'all transactions', about: getTransactions })
  const plans = useQuery(getPlans, ofAsset)
  return {
    asset,
    history,
    quotes,
    trades,
    plans,
    series: computed(() => history.data.value?.series ?? []),
    isPending: computed(() => history.data.value?.backfill_status === 'pending'),
  }
}
