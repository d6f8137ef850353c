import { computed } from 'vue'
import type { Asset } from '@/api/assets'
import { getInstrumentDates, getInstrumentPrice, type InstrumentParams } from '@/api/catalogue'
import { checkTradingDay, getPriceDates, getPriceOn } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { defaultRecordDate, navDateChips } from '@/services/trades/recordDates'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { call, type CallOptions } from '@/utils/call'

/** Long, so that the suggested date doesn't change while the user fills in the form. */
const staleTime = 10 * 60_000

interface DatesParams {
  /** The holding's id; a new asset is identified by `instrument`. */
  id?: string
  instrument: InstrumentParams
  type: string
  today: string
}

async function fetchDates({ id, instrument, type, today }: DatesParams, display: CallOptions) {
  if (!id) {
    const { dates, default_date } = await call(getInstrumentDates, { ...instrument, count: 6 }, display)
    return { recent: dates, proposed: default_date ?? '' }
  }
  const recent = await call(getPriceDates, { id, count: 5 }, display).then(
    ({ dates }) => dates,
    (failure: unknown) => {
      console.error('获取最近净值日失败:', failure)
      return []
    },
  )
  const proposed = await defaultRecordDate({
    asset: instrument,
    type,
    today,
    recentNavDates: recent,
    checkTradingDay: (date) => call(checkTradingDay, { date, market: instrument.market }, display),
  })
  return { recent, proposed }
}

type PriceParams = { id?: string; date: string; instrument?: InstrumentParams }

const fetchPrice = ({ id = '', date, instrument }: PriceParams, display: CallOptions) =>
  instrument
    ? call(getInstrumentPrice, { ...instrument, price_date: date }, display)
    : call(getPriceOn, { id, date }, display)

/** The suggested date for a transaction, and likely alternatives. */
export function useTradeDates(options: {
  /** Undefined if no date is needed. */
  asset: () => Partial<Asset> | undefined
  type: string
  today: () => string
}) {
  const dates = useQuery(
    fetchDates,
    () => {
      const asset = options.asset()
      return (
        asset && { id: asset.id, instrument: instrumentOf(asset), type: options.type, today: options.today() }
      )
    },
    { name: 'trade dates', staleTime, about: checkTradingDay },
  )
  return {
    proposed: computed(() => {
      const proposed = dates.data.value?.proposed ?? ''
      // Don't suggest a date before the holding's last baseline, which already includes earlier transactions.
      const since = options.asset()?.position_anchor_price_date?.slice(0, 10) ?? ''
      return proposed && since > proposed ? since : proposed
    }),
    chips: computed(() => (dates.data.value ? navDateChips(dates.data.value.recent, options.today()) : [])),
    settled: dates.settled,
  }
}

/** The price on a date, in the asset's own currency. */
export function usePriceOfDay(asset: () => Partial<Asset> | undefined, date: () => string) {
  const query = useQuery<PriceParams, { has_price: boolean; original_price: number | null }>(
    fetchPrice,
    () => {
      const traded = asset()
      if (!traded?.code || !date()) return undefined
      return traded.id ? { id: traded.id, date: date() } : { date: date(), instrument: instrumentOf(traded) }
    },
    { name: getPriceOn.path },
  )
  const { data, state, isFetching } = query
  return {
    price: computed(() => (data.value?.has_price ? data.value.original_price : null)),
    isMissing: computed(() => state.value === 'failed' || data.value?.has_price === false),
    isFetching,
    settled: query.settled,
    reload: query.reload,
  }
}

const instrumentOf = ({ code, type, market, is_exchange_traded }: Partial<Asset>): InstrumentParams => ({
  code: code ?? '',
  ...(type && { type }),
  market: toMarketCode(market),
  is_exchange_traded: Boolean(is_exchange_traded),
})
