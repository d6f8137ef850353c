import { computed } from 'vue'
import type { Asset } from '@/api/assets'
import { getInstrumentDates, getInstrumentPrice, type InstrumentQuestion } from '@/api/catalogue'
import { checkTradingDay, getPriceDates, getPriceOn } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { defaultRecordDate, navDateChips } from '@/services/trades/recordDates'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { call, type CallOptions } from '@/utils/call'

/** Long enough for a form: its proposed day doesn't change while it is filled in. */
const staleTime = 10 * 60_000

interface DatesQuestion {
  /** Of a holding; what is only being added is known by its place in the catalogue. */
  id?: string
  instrument: InstrumentQuestion
  type: string
  today: string
}

async function askDates({ id, instrument, type, today }: DatesQuestion, display: CallOptions) {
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

type PriceQuestion = { id?: string; date: string; instrument?: InstrumentQuestion }

const askPrice = ({ id = '', date, instrument }: PriceQuestion, display: CallOptions) =>
  instrument
    ? call(getInstrumentPrice, { ...instrument, price_date: date }, display)
    : call(getPriceOn, { id, date }, display)

/** The day that a trade's form proposes, with its neighbours. */
export function useTradeDates(given: {
  /** Nothing while there is nothing to look up. */
  asset: () => Partial<Asset> | undefined
  type: string
  today: () => string
}) {
  const dates = useQuery(
    askDates,
    () => {
      const asset = given.asset()
      return (
        asset && { id: asset.id, instrument: instrumentOf(asset), type: given.type, today: given.today() }
      )
    },
    { name: 'trade dates', staleTime, about: checkTradingDay },
  )
  return {
    proposed: computed(() => {
      const proposed = dates.data.value?.proposed ?? ''
      // What the holding began with, or was calibrated to, covers the days before.
      const since = given.asset()?.position_anchor_price_date?.slice(0, 10) ?? ''
      return proposed && since > proposed ? since : proposed
    }),
    chips: computed(() => (dates.data.value ? navDateChips(dates.data.value.recent, given.today()) : [])),
    settled: dates.settled,
  }
}

/** The price of one day, in the asset's own currency. */
export function usePriceOfDay(asset: () => Partial<Asset> | undefined, date: () => string) {
  const answer = useQuery<PriceQuestion, { has_price: boolean; original_price: number | null }>(
    askPrice,
    () => {
      const traded = asset()
      if (!traded?.code || !date()) return undefined
      return traded.id ? { id: traded.id, date: date() } : { date: date(), instrument: instrumentOf(traded) }
    },
    { name: getPriceOn.path },
  )
  const { data, state, isFetching } = answer
  return {
    price: computed(() => (data.value?.has_price ? data.value.original_price : null)),
    isMissing: computed(() => state.value === 'failed' || data.value?.has_price === false),
    isFetching,
    settled: answer.settled,
    reload: answer.reload,
  }
}

const instrumentOf = ({ code, type, market, is_exchange_traded }: Partial<Asset>): InstrumentQuestion => ({
  code: code ?? '',
  ...(type && { type }),
  market: toMarketCode(market),
  is_exchange_traded: Boolean(is_exchange_traded),
})
