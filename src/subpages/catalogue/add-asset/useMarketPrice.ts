import { computed } from 'vue'
import { getMarketPrices } from '@/api/catalogue'
import { useQuery } from '@/composables/useQuery'
import {
  instrumentOf,
  marketPriceOf,
  type ChosenAsset,
  type Instrument,
} from '@/services/catalogue/newHolding'
import { call, type CallOptions } from '@/utils/call'
import { getTodayString } from '@/utils/format'

type Report = (event: string, properties: Record<string, unknown>) => void

/** The latest price of an asset and its currency. */
export function useMarketPrice(asset: ChosenAsset, report: Report) {
  /** Whether the backend should fetch a new price instead of returning the stored one. */
  let isForced = false

  async function fetchPrice(instrument: Instrument, display: CallOptions) {
    const body = { asset_infos: [instrument], date: getTodayString(), force_refresh: isForced }
    try {
      const response = await call(getMarketPrices, { body }, display)
      const market = marketPriceOf(instrument, response)
      report(
        'add_asset_price_status',
        market?.price ? { status: 'ok', price_date: market.date } : { status: 'missing' },
      )
      return response
    } catch (failure) {
      const { errMsg, message } = failure as { errMsg?: string; message?: string }
      const error = (errMsg ?? message ?? '').slice(0, 60)
      report('add_asset_price_status', { status: 'error', error })
      throw failure
    }
  }

  const query = useQuery(fetchPrice, () => (asset.code ? instrumentOf(asset) : undefined), {
    name: 'market price',
    about: getMarketPrices,
    staleTime: 5 * 60_000,
  })
  const market = computed(() => marketPriceOf(instrumentOf(asset), query.data.value))

  return {
    market,
    currency: computed(() => (market.value?.original_currency || asset.currency).toUpperCase()),
    isFetching: query.isFetching,
    async refresh(): Promise<boolean> {
      isForced = true
      const isNew = await query.reload()
      isForced = false
      return isNew
    },
  }
}
