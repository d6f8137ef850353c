import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { useTradeFeeSettleLink, type TradeField } from '@/components/trades/useTradeFeeSettleLink'
import type { Query } from '@/platform/query'
import type { MarketPriceAnswer } from '@/records/catalogue'
import type { FeeDetailChange } from '@/services/trades/feeDetail'
import { calcFeeFromInclusiveAmount, isOffExchangeFund } from '@/services/trades/feeMath'
import { suggestDefaultFeeRate } from '@/services/trades/feeRate'
import {
  deriveBuy,
  deriveSnapshot,
  isFarOff,
  isOwnPrice,
  resolveQuotePrice,
  switchHkConnect,
  usableRate,
  type AddMode,
  type NewHoldingForm,
} from '@/services/catalogue/newHolding'
import { wordAtField, type Problem } from '@/services/catalogue/newHoldingProblems'
import { toMarketCode, toNumberOrZero } from '@/services/trades/transactionLabels'
import { fetchExchangeRate } from '@/services/trades/trades'
import { getBuyEntryMode, setBuyEntryMode } from '@/services/trades/buyEntryMode'
import { getCurrencySymbol } from '@/utils/currency'
import { getTodayString } from '@/utils/format'
import { readNumber } from '@/utils/numberInput'
import { request } from '@/utils/request'
import { storage } from '@/utils/storage'
import { useBuyPrice } from './useBuyPrice'

type SwitchKey = 'add_asset_cost_pnl_enabled' | 'add_asset_cum_pnl_enabled' | 'add_asset_xirr_pnl_enabled'

function storedSwitch(key: SwitchKey, initial: boolean): boolean {
  const value: unknown = storage.get(key)
  return value === undefined || value === '' ? initial : value === true || value === 'true'
}

/** The form for adding a listed holding, with the prices, dates and rates that fill it in. */
export function useNewHolding(report: (event: string, properties: Record<string, unknown>) => void) {
  const today = getTodayString()
  const form: NewHoldingForm = reactive({
    portfolioId: '',
    asset: {
      id: '',
      name: '',
      code: '',
      type: '',
      market: '',
      currency: 'CNY',
      is_exchange_traded: false,
      is_dual_form: false,
      is_hk_connect_target: false,
      isAdded: false,
    },
    mode: 'snapshot',
    alias: '',
    hkConnect: false,
    quoteCurrency: 'CNY',
    exchangeRate: 1,
    market: {},
    price: '',
    quantity: '',
    amount: '',
    derived: 'amount',
    costPrice: '',
    cumulativePnl: '',
    isLoss: false,
    buyDate: '',
    buyPrice: '',
    buyQuantity: '',
    buyAmount: '',
    buyFee: '0',
    entryMode: getBuyEntryMode(),
    hkTradeAmount: '',
    hkFee: '',
    hkSettleAmount: '',
    hkFeeDetail: null,
    defaultFeeRate: null,
    enableCost: storedSwitch('add_asset_cost_pnl_enabled', false),
    enableCumulative: storedSwitch('add_asset_cum_pnl_enabled', false),
    enableXirr: storedSwitch('add_asset_xirr_pnl_enabled', true),
    linkedAssetId: null,
    cashAccountId: null,
  })

  /** What was wrong when the user last tried to add it, until the next change. */
  const problem = shallowRef<Problem>()
  watch(form, () => (problem.value = undefined), { flush: 'sync' })
  const errorAt = (field: keyof NewHoldingForm) =>
    problem.value?.at === field ? wordAtField(problem.value) : undefined

  const switches = {
    enableCost: 'add_asset_cost_pnl_enabled',
    enableCumulative: 'add_asset_cum_pnl_enabled',
    enableXirr: 'add_asset_xirr_pnl_enabled',
  } as const
  for (const [name, key] of Object.entries(switches) as [keyof typeof switches, SwitchKey][]) {
    watch(
      () => form[name],
      (on) => storage.set(key, on),
    )
  }

  const hkLink = useTradeFeeSettleLink(() => 'buy')
  watch(
    [hkLink.trade, hkLink.fee, hkLink.settle],
    ([hkTradeAmount, hkFee, hkSettleAmount]) => Object.assign(form, { hkTradeAmount, hkFee, hkSettleAmount }),
    { flush: 'sync' },
  )

  // Prices

  const priceLoading = ref(false)
  const prices = useLatest()
  const infos = () => ({
    code: form.asset.code,
    type: form.asset.type,
    market: toMarketCode(form.asset.market),
    is_exchange_traded: form.asset.is_exchange_traded,
  })

  async function loadExchangeRate(): Promise<void> {
    const { quoteCurrency } = form
    if (quoteCurrency === 'CNY') return void (form.exchangeRate = 1)
    try {
      const rate = usableRate(quoteCurrency, await fetchExchangeRate(quoteCurrency))
      if (rate && quoteCurrency === form.quoteCurrency) form.exchangeRate = rate
    } catch (error) {
      console.warn('[AddAsset] no exchange rate for', quoteCurrency, error)
    }
  }

  async function loadMarketPrice(force = false) {
    const { code, type, currency } = form.asset
    if (!code) return
    priceLoading.value = true
    form.market = {}
    const before = form.price
    try {
      const info = infos()
      const answer = await prices.ask(() =>
        request<MarketPriceAnswer>({
          url: '/assets/market-prices',
          method: 'POST',
          data: { asset_infos: [info], date: today, force_refresh: force },
          idempotent: true,
        }),
      )
      if (answer === stale) return
      const key = `${info.market}:${type || 'unknown'}:${code}:${info.is_exchange_traded ? 1 : 0}`
      const entry = answer.success ? answer.data?.[key] : undefined
      if (entry) {
        form.market = entry
        form.quoteCurrency = (entry.original_currency || currency).toUpperCase()
        form.exchangeRate = usableRate(form.quoteCurrency, entry.exchange_rate) ?? form.exchangeRate
      }
      if (form.exchangeRate === null) await loadExchangeRate()
      // What was typed while the price was on its way stays.
      fillPrice(force && form.price === before)
      report(
        'add_asset_price_status',
        entry?.price ? { status: 'ok', price_date: entry.date } : { status: 'missing' },
      )
    } catch (error) {
      const reason = String((error as { errMsg?: string }).errMsg ?? error).slice(0, 60)
      report('add_asset_price_status', { status: 'error', error: reason })
    }
    priceLoading.value = false
  }

  /** Without force only an empty price is filled in: a typed one stays. */
  function fillPrice(force = false) {
    const quoted = resolveQuotePrice(form)
    if (!quoted || quoted <= 0 || (!force && form.price.trim())) return
    form.price = quoted.toFixed(4)
    Object.assign(form, deriveSnapshot(form))
  }

  const priceDoubtful = computed(() => isFarOff(readNumber(form.price), resolveQuotePrice(form)))
  const priceHint = computed(() => {
    const quoted = resolveQuotePrice(form)
    if (priceLoading.value) return '获取中...'
    if (!quoted || quoted <= 0) return '未取到价格，请手动输入'
    if (!isOwnPrice(form)) return '已按最近价格回填'
    const price = `行情价 ${getCurrencySymbol(form.quoteCurrency)}${quoted.toFixed(4)}`
    return priceDoubtful.value ? `${price}，请核对` : price
  })

  // The holding as it stands

  const onPriceInput = () => Object.assign(form, deriveSnapshot(form))
  // Through Hong Kong Connect the amount in yuan waits for the rate.
  watch(() => form.exchangeRate, onPriceInput)

  function onQuantityInput() {
    if (!form.quantity.trim()) return void (form.amount = '')
    form.derived = 'amount'
    Object.assign(form, deriveSnapshot(form))
  }

  function onAmountInput() {
    if (!form.amount.trim()) return void (form.quantity = '')
    form.derived = 'quantity'
    Object.assign(form, deriveSnapshot(form))
  }

  // The first buy

  const recalcBuy = () => Object.assign(form, deriveBuy(form))
  const buyPrice = useBuyPrice(form, infos, recalcBuy)

  function typeBuy(mode: NewHoldingForm['entryMode']) {
    form.entryMode = mode
    recalcBuy()
  }

  function toggleEntryMode() {
    typeBuy(form.entryMode === 'amount' ? 'shares' : 'amount')
    setBuyEntryMode(form.entryMode)
  }

  const feeEdited = ref(false)

  function onFeeInput() {
    feeEdited.value = true
    recalcBuy()
  }

  const feeRateSuggestion = computed(() => {
    const { id, code, type, is_exchange_traded } = form.asset
    const fund = { is_custom: false, system_asset_id: id || code, type, is_exchange_traded }
    if (form.hkConnect || !isOffExchangeFund(fund)) return null
    return suggestDefaultFeeRate({
      amount: form.buyAmount,
      fee: form.buyFee,
      defaultFeeRate: form.defaultFeeRate,
      userEdited: feeEdited.value,
      discoverable: true,
    })
  })

  function setDefaultFeeRate(rate: number) {
    form.defaultFeeRate = rate
    if (!feeEdited.value && toNumberOrZero(form.buyAmount) > 0) {
      form.buyFee = calcFeeFromInclusiveAmount(form.buyAmount, rate)?.toFixed(2) ?? form.buyFee
    }
    recalcBuy()
  }

  function onHkAmountInput(field: TradeField) {
    if (field === 'fee') form.hkFeeDetail = null
    hkLink.onAmountInput(field)
  }

  function onFeeDetailChange({ total, detail }: FeeDetailChange) {
    form.hkFeeDetail = detail
    if (detail) hkLink.applyFee(total.toFixed(2))
  }

  // The whole form

  function switchAddMode(mode: AddMode) {
    if (mode !== form.mode) report('add_asset_mode_switch', { from: form.mode, to: mode })
    form.mode = mode
    if (mode === 'transaction') buyPrice.fillDate()
    else fillPrice()
  }

  const setHkConnect = (on: boolean) => Object.assign(form, switchHkConnect(form, on))

  function open(query: Query) {
    form.portfolioId = query.portfolioId ?? ''
    form.asset = {
      id: query.systemAssetId ?? '',
      name: query.name ?? '',
      code: query.code ?? '',
      type: query.type ?? '',
      market: query.market ?? '',
      currency: query.currency || 'CNY',
      is_exchange_traded: query.isExchangeTraded === 'true',
      is_dual_form: query.dualForm === 'true',
      is_hk_connect_target: query.hkConnectTarget === 'true',
      display_name: query.displayName,
      isAdded: query.isAdded === 'true',
    }
    form.quoteCurrency = form.asset.currency.toUpperCase()
    form.exchangeRate = usableRate(form.quoteCurrency, null)
    if (!form.asset.code) return
    void loadMarketPrice()
    void buyPrice.loadRecentDates()
  }

  return {
    form,
    today,
    problem,
    errorAt,
    hkLink,
    priceLoading,
    priceHint,
    priceDoubtful,
    buyPrice,
    feeRateSuggestion,
    open,
    loadExchangeRate,
    loadMarketPrice,
    onPriceInput,
    onQuantityInput,
    onAmountInput,
    typeBuy,
    toggleEntryMode,
    onFeeInput,
    setDefaultFeeRate,
    onHkAmountInput,
    onFeeDetailChange,
    switchAddMode,
    setHkConnect,
  }
}

export type NewHoldingState = ReturnType<typeof useNewHolding>
