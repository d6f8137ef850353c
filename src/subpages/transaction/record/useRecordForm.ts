/*
 * Keeps the record form and fills in what the user doesn't type: date, price, exchange rate, fee
 * and the field that follows from the others. loadAsset comes first; the date it sets at its end
 * triggers the price look-up through a watcher. Input handlers mark what was typed and which field
 * is derived, then call refill, or recalculate when the fee must stay as it is. The contract note
 * and the tax calculator keep their own state, which watchers copy into the form.
 */
import { computed, reactive, ref, watch } from 'vue'
import { useDividendTaxCalc } from '@/components/trades/useDividendTaxCalc'
import { stale, useLatest } from '@/composables/useLatest'
import { useTradeFeeSettleLink, type TradeField } from '@/components/trades/useTradeFeeSettleLink'
import { showToast } from '@/platform/dialogs'
import type { Asset, DividendMode } from '@/records/assets'
import type { TransactionType } from '@/records/trades'
import type { FeeDetailChange } from '@/services/trades/feeDetail'
import { isOffExchangeFund } from '@/services/trades/feeMath'
import { suggestDefaultFeeRate } from '@/services/trades/feeRate'
import { defaultRecordDate, navDateChips } from '@/services/trades/recordDates'
import {
  amountOf,
  defaultFee,
  defaultFeeRateOf,
  derive,
  holdingOf,
  isHkConnect,
  isReinvestment,
  reinvestedQuantity,
  shownRows,
  type RecordForm,
} from '@/services/trades/recordForm'
import {
  checkTradingDay,
  fetchRecentNavDates,
  fetchSnapshotPrice,
  findExchangeRate,
} from '@/services/trades/trades'
import { toMarketCode } from '@/services/trades/transactionLabels'
import { getBuyEntryMode, setBuyEntryMode } from '@/services/trades/buyEntryMode'
import { getTodayString } from '@/utils/format'
import { request } from '@/utils/request'

const loadingAsset: Asset = {
  id: '',
  portfolio_id: '',
  name: '加载中...',
  code: '------',
  original_currency: 'CNY',
}

/** The form for recording a trade or dividend, with everything that fills it in before a preview. */
export function useRecordForm() {
  const entryMode = getBuyEntryMode()
  // derivedField names the field that is computed from the rest: whoever enters an amount leaves
  // the quantity to follow, and the other way round.
  const form: RecordForm = reactive({
    asset: loadingAsset,
    assetLoaded: false,
    type: 'buy',
    date: '',
    originalAmount: '',
    quantity: '',
    fee: '0',
    remark: '',
    price: '',
    exchangeRate: 1,
    buyEntryMode: entryMode,
    derivedField: entryMode === 'amount' ? 'quantity' : 'amount',
    feeUserEdited: false,
    dividendType: 'cash',
    dividendCashMode: 'total',
    dividendUnitPrice: '',
    dividendBaseQuantity: '',
    reinvestBaseAmount: '',
    taxInput: '',
    actualInput: '',
    dividendActualAmount: '',
    hkTradeAmount: '',
    hkFee: '',
    hkSettleAmount: '',
    hkFeeDetail: null,
    linkedAssetId: null,
    cashAccountId: null,
  })

  // The contract note and the tax calculator keep their own texts; the form shows them as its fields.
  const hkLink = useTradeFeeSettleLink(() => form.type)
  const taxCalc = useDividendTaxCalc(() => amountOf(form))
  // The sync flush makes the form current as soon as the link changes, so a calculation in the
  // same step reads no old figures.
  watch(
    [hkLink.trade, hkLink.fee, hkLink.settle],
    ([trade, fee, settle]) =>
      Object.assign(form, { hkTradeAmount: trade, hkFee: fee, hkSettleAmount: settle }),
    { flush: 'sync' },
  )
  // Only the text of the active field is copied and the other is blanked, so the form holds at
  // most one of the two entries.
  watch(
    [taxCalc.activeField, taxCalc.taxInput, taxCalc.actualInput, taxCalc.effectiveActual],
    ([active, tax, actual, effective]) =>
      Object.assign(form, {
        taxInput: active === 'tax' ? tax : '',
        actualInput: active === 'actual' ? actual : '',
        dividendActualAmount: effective,
      }),
    { flush: 'sync' },
  )

  const today = getTodayString()
  const rows = computed(() => shownRows(form))
  const recentNavDates = ref<string[]>([])
  const dateChips = computed(() => navDateChips(recentNavDates.value, today))
  // Tells a looked-up price from a typed one; takePrice may clear only the former.
  const priceFromSnapshot = ref(false)
  const priceLoading = ref(false)
  const priceMissing = ref(false)
  const feeFromDefaultRate = ref(false)

  const offExchangeFund = computed(() => isOffExchangeFund(form.asset))
  const defaultFeeRate = computed(() => defaultFeeRateOf(form.asset))
  const feeRateSuggestion = computed(() =>
    form.type === 'buy' && offExchangeFund.value && !isHkConnect(form)
      ? suggestDefaultFeeRate({
          amount: amountOf(form),
          fee: form.fee,
          defaultFeeRate: defaultFeeRate.value,
          userEdited: form.feeUserEdited,
          discoverable: true,
        })
      : null,
  )

  /** Every change ends here: first the fee by rate, then the field that follows. */
  function recalculate() {
    Object.assign(form, derive(form))
  }

  function refill() {
    // Null leaves the present fee alone. A fee of '0' is filled in but isn't marked as coming from
    // the default rate.
    const fee = defaultFee(form)
    if (fee !== null) {
      form.fee = fee
      feeFromDefaultRate.value = fee !== '0'
    }
    recalculate()
  }

  // Typing

  function onQuantityInput() {
    // A typed quantity replaces the one worked out from the reinvested amount; if that amount were
    // kept, the next price look-up could overwrite it.
    form.reinvestBaseAmount = ''
    form.derivedField = 'amount'
    refill()
  }

  function onAmountInput() {
    form.derivedField = 'quantity'
    refill()
  }

  function onPriceInput() {
    // From here the price counts as typed, so a date without a price won't clear it. A price found
    // for a new date still replaces it.
    priceFromSnapshot.value = false
    refill()
  }

  function onFeeInput() {
    // Marks the fee as the user's own, and recalculates without refill so that the default isn't
    // put over what was just typed. recalcWithDefaultRate takes the mark back.
    form.feeUserEdited = true
    feeFromDefaultRate.value = false
    recalculate()
  }

  function recalcWithDefaultRate() {
    form.feeUserEdited = false
    refill()
  }

  function useEntryMode(mode: RecordForm['buyEntryMode']) {
    form.buyEntryMode = mode
    form.derivedField = mode === 'amount' ? 'quantity' : 'amount'
  }

  function toggleBuyEntryMode() {
    if (form.type !== 'buy' || isHkConnect(form)) return
    useEntryMode(form.buyEntryMode === 'amount' ? 'shares' : 'amount')
    // Stored outside the form, so that typeChanged can bring the mode back when the user returns
    // to a buy.
    setBuyEntryMode(form.buyEntryMode)
    refill()
  }

  function applySellRatio(ratio: number) {
    // With 1000.5 held, a ratio of 0.25 fills in 250.1250, and the amount then follows.
    form.quantity = (holdingOf(form) * ratio).toFixed(4)
    form.derivedField = 'amount'
    recalculate()
  }

  function onHkAmountInput(field: TradeField) {
    // A fee typed by hand need no longer match the itemised detail, so the detail goes.
    if (field === 'fee') form.hkFeeDetail = null
    hkLink.onAmountInput(field)
  }

  function onHkFeeDetailChange({ total, detail }: FeeDetailChange) {
    form.hkFeeDetail = detail
    // Without a detail the total isn't taken over and the fee stays as it was; with one, a total
    // of 12.3 is entered as 12.30.
    if (detail) hkLink.applyFee(total.toFixed(2))
  }

  // Kind of record

  function selectType(type: TransactionType) {
    // Has to be worked out before form.type is overwritten below.
    const isNew = type !== form.type
    // What a trade came to is no dividend, nor the other way round.
    if (isNew && [type, form.type].includes('dividend')) form.originalAmount = form.quantity = ''
    form.type = type
    if (type === 'dividend') {
      // Cleared before startDividend, which checks whether a reinvestment still needs a price.
      form.price = ''
      priceFromSnapshot.value = false
      form.fee = ''
      startDividend()
    } else if (form.price) {
      form.fee ||= '0'
    } else {
      void fetchPrice()
    }
    // Picking the present type again leaves the entry mode and the fee mark alone and makes the
    // amount the field that follows.
    if (isNew) typeChanged()
    else {
      form.derivedField = 'amount'
      recalculate()
    }
  }

  function typeChanged() {
    hkLink.relink()
    // Buys get the stored mode back; the other types are entered in shares, so their amount is
    // derived.
    useEntryMode(form.type === 'buy' ? getBuyEntryMode() : 'shares')
    // A fee typed for the former type doesn't carry its mark over, so refill can put in a default
    // again.
    form.feeUserEdited = false
    feeFromDefaultRate.value = false
    refill()
  }

  // Dividends

  const dividendTypeTouched = ref(false)

  function applyDefaultDividendType() {
    // Once the user has picked a dividend type by hand, the holding's default no longer overrides
    // it.
    if (!dividendTypeTouched.value)
      setDividendType(form.asset.dividend_mode === 'reinvest' ? 'reinvest' : 'cash')
  }

  function clearUnitFields() {
    form.dividendCashMode = 'total'
    form.dividendUnitPrice = ''
    form.dividendBaseQuantity = ''
  }

  function startDividend() {
    applyDefaultDividendType()
    clearUnitFields()
    taxCalc.resetTaxCalc()
    if (form.dividendType === 'reinvest' && !form.price) void fetchPrice()
  }

  function selectDividendType(type: DividendMode) {
    if (type === form.dividendType) return
    dividendTypeTouched.value = true
    setDividendType(type)
  }

  function setDividendType(type: DividendMode) {
    // An unchanged type stops here, so unit fields and tax figures already entered aren't lost.
    if (type === form.dividendType) return
    form.dividendType = type
    taxCalc.resetTaxCalc()
    clearUnitFields()
    if (type === 'cash') {
      form.price = ''
      priceFromSnapshot.value = false
      form.quantity = ''
    } else {
      // With a base amount, such as the one from takeDividend, the quantity is set at once. If the
      // price is missing it is fetched, and takePrice then works the quantity out again.
      if (form.reinvestBaseAmount) form.quantity = reinvestedQuantity(form)
      if (!form.price) void fetchPrice()
    }
    recalculate()
  }

  function toggleDividendCashMode() {
    // Going back to the total keeps the unit figures; entering unit mode clears them and the
    // total, so the two ways of entry start apart.
    if (form.dividendCashMode === 'unit') {
      form.dividendCashMode = 'total'
      return
    }
    clearUnitFields()
    form.dividendCashMode = 'unit'
    form.originalAmount = ''
  }

  // Look-ups: an answer for a date that isn't chosen any more is dropped

  const prices = useLatest()

  async function fetchPrice() {
    const { asset, date } = form
    if (!date || !asset.id) return
    if (!asset.code) {
      form.price = ''
      priceMissing.value = false
      return
    }
    priceLoading.value = true
    try {
      const price = await prices.ask(() => fetchSnapshotPrice(asset.id, date))
      // Returns with priceLoading still raised, because that flag now belongs to the newer
      // look-up.
      if (price === stale) return
      priceMissing.value = price === null
      takePrice(price)
    } catch {
      priceMissing.value = true
    }
    priceLoading.value = false
  }

  /** A price that was looked up goes when the new date has none; a typed one stays. */
  function takePrice(price: number | null) {
    if (price === null && !priceFromSnapshot.value) return
    form.price = price === null ? '' : String(price)
    priceFromSnapshot.value = price !== null
    // The reinvested quantity depends on the price, so it is renewed before refill works out the
    // rest.
    if (price !== null && isReinvestment(form) && form.reinvestBaseAmount)
      form.quantity = reinvestedQuantity(form)
    refill()
  }

  async function refreshPrice() {
    if (priceLoading.value) return
    await fetchPrice()
    if (priceMissing.value) showToast({ title: '暂无该日净值' })
  }

  // Covers the date that the user picks as well as the first one set by loadAsset, which doesn't
  // fetch a price itself.
  watch(
    () => form.date,
    () => void fetchPrice(),
  )

  async function loadExchangeRate() {
    // Null while the request runs, so no former rate is used; openPreview in the submission takes
    // null as the reason to load it again.
    form.exchangeRate = null
    form.exchangeRate = await findExchangeRate(form.asset)
  }

  const fetchAsset = (id: string) =>
    request<Asset>({ url: `/assets/${encodeURIComponent(id)}`, errorDisplay: 'silent' })

  /** Rejects when the holding can't be had: the page tells why and offers to try again. */
  async function loadAsset(id: string): Promise<void> {
    // Shows the placeholder under the new id during the wait; if the request fails, this is what
    // remains.
    form.asset = { ...loadingAsset, id }
    form.asset = await fetchAsset(id)
    form.assetLoaded = true
    const [dates] = await Promise.all([fetchRecentNavDates(id), loadExchangeRate()])
    recentNavDates.value = dates
    const market = toMarketCode(form.asset.market)
    // Comes last, since the default date depends on the holding, the type and the recent dates
    // fetched above.
    form.date = await defaultRecordDate({
      asset: form.asset,
      type: form.type,
      today,
      now: Date.now(),
      recentNavDates: dates,
      checkTradingDay: (date) => checkTradingDay(date, market),
    })
  }

  /** Another page may have changed the holding; what was typed stays. */
  async function refreshHolding() {
    if (!form.assetLoaded) return
    try {
      // A failure is only logged, and the holding shown so far stays.
      form.asset = await fetchAsset(form.asset.id)
    } catch (error) {
      console.warn('刷新持仓失败:', error)
    }
  }

  /** A dividend that another page found: it only wants confirming. */
  function takeDividend(amount: string, date?: string) {
    if (form.type !== 'dividend') {
      form.type = 'dividend'
      typeChanged()
    }
    // Has to precede applyDefaultDividendType: a switch to reinvestment reads it to work out the
    // quantity.
    form.reinvestBaseAmount = amount
    applyDefaultDividendType()
    clearUnitFields()
    form.originalAmount = amount
    // A changed date starts the price look-up through the watcher; when none is given, the present
    // date stays.
    if (date) form.date = date
  }

  return {
    form,
    rows,
    today,
    hkLink,
    taxCalc,
    dateChips,
    priceLoading,
    priceMissing,
    feeFromDefaultRate,
    offExchangeFund,
    defaultFeeRate,
    feeRateSuggestion,
    loadAsset,
    refreshHolding,
    loadExchangeRate,
    takeDividend,
    refreshPrice,
    recalculate,
    refill,
    selectType,
    selectDividendType,
    toggleDividendCashMode,
    toggleBuyEntryMode,
    applySellRatio,
    onQuantityInput,
    onAmountInput,
    onPriceInput,
    onFeeInput,
    recalcWithDefaultRate,
    onHkAmountInput,
    onHkFeeDetailChange,
  }
}

export type RecordFormState = ReturnType<typeof useRecordForm>
