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
import { numberOrZero } from '@/utils/numberInput'
import { useExchangeRate } from './useExchangeRate'
import { usePriceOfDay, useTradeDates } from './useTradeDay'

/**
 * The fields of a transaction form: date, price, quantity, amount and fee, as texts. Each returns the user's input,
 * or else a calculated or loaded value. The two are stored separately, so that a late response never overwrites the
 * user's input.
 */
export function useTrade(options: {
  /** Undefined until loaded. A new asset has no id yet: its prices are looked up by its catalogue code. */
  asset: () => Partial<Asset> | undefined
  type?: TransactionType
  /** A date that the user has already chosen, e.g. on the previous page. */
  day?: string
  /** The date of an order that waits for its price. No prices are looked up then. */
  orderDay?: () => string
  /** The values of a stored transaction or order. No date is suggested then. */
  stored?: Partial<TypedTrade>
  needsPrice?: (type: TransactionType) => boolean
}) {
  const { orderDay } = options
  const asset = computed(() => options.asset() ?? {})
  const type = shallowRef<TransactionType>(options.type ?? 'buy')
  const today = computed(getTodayString)
  const typed: TypedTrade = reactive({ ...nothingTyped(), date: options.day, ...options.stored })

  const datedAsset = () => (orderDay ? undefined : options.asset())
  const dates = useTradeDates({
    asset: () => (options.stored ? undefined : datedAsset()),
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
  /** Once the user types a figure, the shown date no longer changes by itself. */
  const fixDate = () => void (typed.date ??= date.value || undefined)

  const priceOfDay = usePriceOfDay(
    () => (options.needsPrice?.(type.value) === false ? undefined : datedAsset()),
    () => date.value,
  )
  /**
   * A typed price applies to the date that was shown at that time, and to dates without a known price. If no date was
   * shown yet, it applies to the suggested one.
   */
  const price = computed({
    get() {
      const publishedPrice = priceOfDay.price.value ?? undefined
      const isOfDay = !typed.priceDay || typed.priceDay === date.value
      const isTyped = typed.price !== undefined && (publishedPrice === undefined || isOfDay)
      return isTyped ? typed.price! : String(publishedPrice ?? '')
    },
    set(text) {
      fixDate()
      // A figure of an order that was calculated with the removed price is unknown again.
      const isCalculated = orderDay && numberOrZero(price.value) > 0
      const kept = isCalculated ? undefined : figuresToKeep(text)
      Object.assign(typed, { price: text, priceDay: date.value, kept })
    },
  })

  /** Replaces the typed price with that of the day, unless the user changes it meanwhile. */
  async function applyPriceOfDay() {
    const before = typed.price
    await priceOfDay.reload()
    if (priceOfDay.price.value === null) showToast({ title: '暂无该日净值' })
    else if (typed.price === before) typed.price = undefined
  }

  // An existing position of a new asset is converted at today's rate. For a first purchase, the backend uses the rate
  // of its date when saving.
  const exchange = useExchangeRate(
    () => datedAsset()?.original_currency,
    () => (asset.value.id ? date.value : undefined),
  )

  const entryMode = shallowRef(getBuyEntryMode())
  /** Which figure the form asks for first; the other one is calculated from it. */
  const defaultLeading = (kind: TransactionType) => {
    const byAmount = orderDay ? kind === 'buy' : entryMode.value === 'amount' && !asset.value.is_hk_connect
    return kind === 'buy' && byAmount ? 'amount' : 'quantity'
  }
  const basis = computed(() => ({ type: type.value, asset: asset.value, price: price.value }))
  const feeByRate = computed(() => automaticFee(typed, basis.value))
  const fee = computed({
    get: () => typed.fee ?? feeByRate.value ?? (orderDay ? '' : '0'),
    set: (text) => Object.assign(typed, { fee: text, kept: figuresToKeep(price.value) }),
  })
  const figures = computed(() => typed.kept ?? sizeOf(typed, { ...basis.value, fee: fee.value }))
  /**
   * The quantity and amount to keep after a change. Without a price, neither can be calculated from the other, so those
   * of an order or a stored trade stay.
   */
  function figuresToKeep(price: string, change = {}) {
    const isKnown = orderDay || options.stored
    return isKnown && numberOrZero(price) <= 0 ? { ...figures.value, ...change } : undefined
  }

  const figure = (name: TypedTrade['leading']) =>
    computed({
      get: () => figures.value[name],
      set(text) {
        fixDate()
        const kept = figuresToKeep(price.value, { [name]: text })
        Object.assign(typed, { leading: name, size: text, kept })
      },
    })

  /** The typed figure that `changeDirection` has replaced with the calculated one. */
  let replaced: Pick<TypedTrade, 'leading' | 'size'> | undefined
  /** Changes the type or entry mode. The figure that the form then asks for first keeps its shown value. */
  function changeDirection(change: () => void) {
    const before = { ...figures.value }
    const { leading: formerly, size } = typed
    change()
    const leading = defaultLeading(type.value)
    if (leading === formerly || !before[leading]) return
    // The calculated figure is rounded. If it is unchanged, restore the typed one instead of calculating it from that.
    const isUnchanged =
      replaced?.leading === leading && sizeOf(replaced, { ...basis.value, fee: fee.value })[formerly] === size
    Object.assign(typed, { leading, size: isUnchanged ? replaced!.size : before[leading] })
    replaced = { leading: formerly, size }
  }

  function changeType(next: TransactionType) {
    if (next === type.value) return
    changeDirection(() => (type.value = next))
    if (automaticFeeRate(basis.value) !== null) typed.fee = undefined
  }

  function toggleEntryMode() {
    if (type.value !== 'buy' || asset.value.is_hk_connect) return
    changeDirection(() => (entryMode.value = entryMode.value === 'amount' ? 'shares' : 'amount'))
    setBuyEntryMode(entryMode.value)
  }

  // The amounts of a Hong Kong Connect trade's contract note.
  const note = computed(() => completeNote(typed.note, type.value))
  const noteFigure = (name: keyof ContractNote) =>
    computed({
      get: () => note.value[name],
      set(text) {
        fixDate()
        typed.note = { ...typed.note, [name]: text }
        // The fee items no longer match a fee that was typed as a total.
        if (name === 'fee') typed.noteItems = null
      },
    })

  function applyNoteItems({ total, detail }: FeeDetailChange) {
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
    applyPriceOfDay,
    clearPrice: () => void (typed.price = undefined),
    /** The exchange rate from the asset's currency to CNY. */
    exchange,
    entryMode,
    toggleEntryMode,
    quantity: figure('quantity'),
    amount: figure('amount'),
    fee,
    defaultFeeRate: computed(() => defaultFeeRateOf(asset.value)),
    isFeeTyped: computed(() => typed.fee !== undefined),
    /** Whether the shown fee was calculated with the default rate. */
    isFeeByRate: computed(() => typed.fee === undefined && feeByRate.value !== undefined),
    takeFeeByRate: () => void Object.assign(typed, { fee: undefined, kept: figuresToKeep(price.value) }),
    /** Suggests saving the rate of the typed fee as default, or setting a default rate. */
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
    applyNoteItems,
    /** Resolves when all requests that fill in fields have finished. */
    async settled() {
      await dates.settled()
      await Promise.all([priceOfDay.settled(), exchange.settled()])
    },
    /** Clears the fields for the next transaction, or fills them with `initial`. */
    begin(kind: TransactionType = type.value, initial: Partial<TypedTrade> = {}) {
      type.value = kind
      replaced = undefined
      const empty = { date: undefined, price: undefined, fee: undefined, kept: undefined }
      Object.assign(typed, empty, nothingTyped(), initial)
    },
  }
}

export type Trade = ReturnType<typeof useTrade>
