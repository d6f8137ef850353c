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

/** Sums need every transaction, however many there are. */
async function askAllTrades({ asset_id }: { asset_id: string }, display: CallOptions): Promise<Trade[]> {
  const found = new Map<string, Trade>()
  for (;;) {
    const before = found.size
    const next = await call(getTransactions, { asset_id, skip: before, limit: pageSize }, display)
    for (const trade of next) found.set(trade.id, trade)
    // A service that sends fewer at a time still sends all.
    if (found.size === before || next.length < 50) return [...found.values()]
  }
}

/** Everything that the page of one asset tells. Each part is asked for alone, and fails alone. */
export function useAssetStory(id: string) {
  const asset = useAsset(() => (id ? { id } : undefined))
  const question = () => (id ? { id } : undefined)
  const ofAsset = () => (id ? { asset_id: id } : undefined)
  const history = useQuery(getProfitHistory, question, {
    persister: devicePersister('asset history', {
      isGood: ({ backfill_status }) => backfill_status !== 'pending',
    }),
    pollWhile: ({ backfill_status }) => backfill_status === 'pending',
  })
  const quotes = useQuery(getQuoteHistory, question, { persister: devicePersister('asset quotes') })
  const trades = useQuery(askAllTrades, ofAsset, { name: 'all transactions', about: getTransactions })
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
