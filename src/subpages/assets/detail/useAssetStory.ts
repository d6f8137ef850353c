import { computed } from 'vue'
import { useAsset } from '@/components/assets/useAsset'
import { useAnswer } from '@/composables/useAnswer'
import { getProfitHistory, getQuoteHistory } from '@/records/assetHistory'
import { getPlans } from '@/records/plans'
import { getTransactions } from '@/records/trades'
import type { Trade } from '@/services/assets/assetTrades'
import { call, type CallOptions } from '@/utils/call'
import { lastAnswer } from '@/utils/lastAnswer'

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
  const history = useAnswer(getProfitHistory, question, {
    copy: lastAnswer('asset history', { isGood: ({ backfill_status }) => backfill_status !== 'pending' }),
    pollWhile: ({ backfill_status }) => backfill_status === 'pending',
  })
  const quotes = useAnswer(getQuoteHistory, question, { copy: lastAnswer('asset quotes') })
  const trades = useAnswer(askAllTrades, ofAsset, { name: 'all transactions', about: getTransactions })
  const plans = useAnswer(getPlans, ofAsset)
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
