import { computed, reactive, shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import type { TransactionType } from '@/api/trades'
import { showToast } from '@/platform/dialogs'
import { getBuyEntryMode, setBuyEntryMode } from '@/services/trades/buyEntryMode'
import type { FeeDetailChange } from '@/services/trades/feeDetail'
import { isOffExchangeFund } from '@/services/trades/feeMath'
import { suggestDefaultFeeRate } from '@/services/trades/feeRate'
import {
  automaticFee,
  automaticFeeRate,
  completeNote,
  defaultFeeRateOf,
  figureText,
  nothingTyped,
  sizeOf,
  type ContractNote,
  type TypedTrade,
} from '@/services/trades/trade'
import { getTodayString } from '@/utils/format'
import { useExchangeRate } from './useExchangeRate'
import { usePriceOfDay, useTradeDates } from './useTradeDay'

/**
 * Day, price, quantity, amount and fee of one trade, as texts to be bound to fields. Each is what the user typed, else
 * what follows from the rest or was looked up: nothing is filled in by hand, and no look-up overwrites a typed text.
 */
export function useTrade(given: {
  /** Nothing until it is known. What is only being added has no id, and is looked up in the catalogue. */
  asset: () => Partial<Asset> | undefined
  type?: TransactionType
  /** Chosen already, such as by the page that led here. */
  day?: string
  /** Of an order that waits for its price: then nothing is looked up. */
  orderDay?: () => string
  /** Of a trade that is in the books, or an order: nothing is proposed. */
  stored?: Partial<TypedTrade>
  /** The price is no part of what is recorded now. */
  needsPrice?: (type: TransactionType) => boolean
}) {
  const { orderDay } = given
  const asset = computed(() => given.asset() ?? {})
  const type = shallowRef<TransactionType>(given.type ?? 'buy')
  const today = computed(getTodayString)
  const typed: TypedTrade = reactive({ ...nothingTyped(), date: given.day, ...given.stored })

  // Day and price

  const traded = () => (orderDay ? undefined : given.asset())
  const dates = useTradeDates({
    asset: () => (given.stored ? undefined : traded()),
    type: type.value,
    today: () => today.value,
  })
  const date = computed({
    get: () => orderDay?.() ?? typed.date ?? dates.proposed.value,
    set(day) {
      typed.priceDay ||= date.value
      typed.date = day
    },
  })
  /** What is typed belongs to the day on screen, so that stays. */
  const keepDay = () => void (typed.date ??= date.value || undefined)

  const priceOfDay = usePriceOfDay(
    () => (given.needsPrice?.(type.value) === false ? undefined : traded()),
    () => date.value,
  )
  /**
   * A typed price holds for the day it was typed for, and for days that have none of their own. Typed before any day stood
   * there, it is for the one that is proposed.
   */
  const price = computed({
    get() {
      const found = priceOfDay.price.value ?? undefined
      const isOfDay = !typed.priceDay || typed.priceDay === date.value
      const isTyped = typed.price !== undefined && (found === undefined || isOfDay)
      return isTyped ? typed.price! : String(found ?? '')
    },
    set(text) {
      keepDay()
      Object.assign(typed, { price: text, priceDay: date.value, kept: undefined })
    },
  })

  /** The price of the day takes the place of a typed one, unless that is typed meanwhile. */
  async function takePriceOfDay() {
    const before = typed.price
    await priceOfDay.reload()
    if (priceOfDay.price.value === null) showToast({ title: '暂无该日净值' })
    else if (typed.price === before) typed.price = undefined
  }

  // What is only being added may be recorded as it stands today; its first buy gets the rate of its day when booked.
  const exchange = useExchangeRate(
    () => traded()?.original_currency,
    () => (asset.value.id ? date.value : undefined),
  )

  // Size and fee

  const entryMode = shallowRef(getBuyEntryMode())
  /** A buy is typed by one of the two, a sell by either. */
  const leadingOf = (kind: TransactionType) => {
    const byAmount = orderDay ? kind === 'buy' : entryMode.value === 'amount' && !asset.value.is_hk_connect
    return kind === 'buy' && byAmount ? 'amount' : 'quantity'
  }
  const basis = computed(() => ({ type: type.value, asset: asset.value, price: price.value }))
  const feeByRate = computed(() => automaticFee(typed, basis.value))
  const fee = computed({
    get: () => typed.fee ?? feeByRate.value ?? (orderDay ? '' : '0'),
    set: (text) => Object.assign(typed, { fee: text, kept: undefined }),
  })
  const figures = computed(() => typed.kept ?? sizeOf(typed, { ...basis.value, fee: fee.value }))

  const figure = (name: TypedTrade['leading']) =>
    computed({
      get: () => figures.value[name],
      set(text) {
        keepDay()
        Object.assign(typed, { leading: name, size: text, kept: undefined })
      },
    })

  /** The trade stays what it came to, while another of its figures leads from now on. */
  function turn(change: () => void) {
    const before = { ...figures.value }
    change()
    const leading = leadingOf(type.value)
    if (before[leading]) Object.assign(typed, { leading, size: before[leading] })
  }

  function changeType(next: TransactionType) {
    if (next === type.value) return
    turn(() => (type.value = next))
    if (automaticFeeRate(basis.value) !== null) typed.fee = undefined
  }

  function toggleEntryMode() {
    if (type.value !== 'buy' || asset.value.is_hk_connect) return
    turn(() => (entryMode.value = entryMode.value === 'amount' ? 'shares' : 'amount'))
    setBuyEntryMode(entryMode.value)
  }

  // Hong Kong Connect

  const note = computed(() => completeNote(typed.note, type.value))
  const noteFigure = (name: keyof ContractNote) =>
    computed({
      get: () => note.value[name],
      set(text) {
        keepDay()
        typed.note = { ...typed.note, [name]: text }
        // Items say nothing of a fee that was typed in one figure.
        if (name === 'fee') typed.noteItems = null
      },
    })

  function takeNoteItems({ total, detail }: FeeDetailChange) {
    if (detail) typed.note = { ...typed.note, fee: figureText(total, 2) }
    typed.noteItems = detail
  }

  return {
    type,
    changeType,
    today,
    date,
    dateChips: dates.chips,
    price,
    priceOfDay,
    takePriceOfDay,
    forgetPrice: () => void (typed.price = undefined),
    /** CNY for one unit of the asset's own currency; null while it isn't known. */
    exchange,
    entryMode,
    toggleEntryMode,
    quantity: figure('quantity'),
    amount: figure('amount'),
    fee,
    defaultFeeRate: computed(() => defaultFeeRateOf(asset.value)),
    isFeeTyped: computed(() => typed.fee !== undefined),
    /** The fee on screen is the one by the default rate. */
    isFeeByRate: computed(() => typed.fee === undefined && feeByRate.value !== undefined),
    takeFeeByRate: () => void Object.assign(typed, { fee: undefined, kept: undefined }),
    /** To keep the rate of a typed fee, or to set one at all. */
    feeRateSuggestion: computed(() =>
      type.value === 'buy' && isOffExchangeFund(asset.value) && !asset.value.is_hk_connect
        ? suggestDefaultFeeRate({
            amount: figures.value.amount,
            fee: fee.value,
            defaultFeeRate: defaultFeeRateOf(asset.value),
            userEdited: typed.fee !== undefined,
            discoverable: true,
          })
        : null,
    ),
    note: { trade: noteFigure('trade'), fee: noteFigure('fee'), settle: noteFigure('settle') },
    noteItems: computed(() => typed.noteItems),
    takeNoteItems,
    /** Once nothing that fills the fields is on its way any more. */
    async settled() {
      await dates.settled()
      await Promise.all([priceOfDay.settled(), exchange.settled()])
    },
    /** Empty again for the next trade, or with what is known of it. */
    begin(kind: TransactionType = type.value, known: Partial<TypedTrade> = {}) {
      type.value = kind
      const empty = { date: undefined, price: undefined, fee: undefined, kept: undefined }
      Object.assign(typed, empty, nothingTyped(), known)
    },
  }
}

export type Trade = ReturnType<typeof useTrade>
