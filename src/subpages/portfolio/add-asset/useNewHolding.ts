import { computed, reactive, ref, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { useTradeFeeSettleLink, type TradeField } from '@/composables/useTradeFeeSettleLink'
import { showToast } from '@/platform/dialogs'
import type { Query } from '@/platform/query'
import type { MarketPriceAnswer, RecentNavDates, SnapshotPrice } from '@/records/catalogue'
import type { FeeDetailChange } from '@/services/feeDetail'
import { calcFeeFromInclusiveAmount, isOffExchangeFund } from '@/services/feeMath'
import { suggestDefaultFeeRate } from '@/services/feeRate'
import {
  deriveBuy,
  deriveSnapshot,
  isOwnPrice,
  resolveQuotePrice,
  switchHkConnect,
  usableRate,
  type AddMode,
  type NewHoldingForm,
} from '@/services/newHolding'
import { navDateChips } from '@/services/recordDates'
import { toMarketCode, toNumberOrZero } from '@/services/transactionLabels'
import { fetchExchangeRate } from '@/services/trades'
import { getBuyEntryMode, setBuyEntryMode } from '@/utils/buy-entry-mode'
import { getCurrencySymbol } from '@/utils/currency'
import { getTodayString } from '@/utils/format'
import { request } from '@/utils/request'
import { storage } from '@/utils/storage'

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
    hkFeeDetail: null,
    defaultFeeRate: null,
    enableCost: storedSwitch('add_asset_cost_pnl_enabled', false),
    enableCumulative: storedSwitch('add_asset_cum_pnl_enabled', false),
    enableXirr: storedSwitch('add_asset_xirr_pnl_enabled', true),
    linkedAssetId: null,
    cashAccountId: null,
  })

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
    [hkLink.trade, hkLink.fee],
    ([trade, fee]) => Object.assign(form, { hkTradeAmount: trade, hkFee: fee }),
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
      fillPrice(force)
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

  const priceHint = computed(() => {
    const quoted = resolveQuotePrice(form)
    if (priceLoading.value) return '获取中...'
    if (!quoted || quoted <= 0) return '未取到价格，请手动输入'
    return isOwnPrice(form)
      ? `行情价 ${getCurrencySymbol(form.quoteCurrency)}${quoted.toFixed(4)}`
      : '已按最近价格回填'
  })

  // The holding as it stands

  const onPriceInput = () => Object.assign(form, deriveSnapshot(form))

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

  const recentNavDates = ref<string[]>([])
  let defaultDate = ''
  const dateChips = computed(() =>
    recentNavDates.value.length ? navDateChips(recentNavDates.value, today) : [],
  )

  async function loadRecentNavDates() {
    try {
      const answer = await request<RecentNavDates>({
        url: '/assets/system-asset/recent-net-value-dates',
        params: { ...infos(), count: 6 },
        hideErrorToast: true,
      })
      recentNavDates.value = answer?.dates ?? []
      defaultDate = answer?.default_date ?? ''
      if (form.mode === 'transaction') form.buyDate ||= defaultDate
    } catch (error) {
      console.warn('[AddAsset] no recent dates:', error)
    }
  }

  const buyPriceLoading = ref(false)
  const buyPriceMissing = ref(false)
  let buyPriceFilledIn = false
  const buyPrices = useLatest()
  const recalcBuy = () => Object.assign(form, deriveBuy(form))

  async function lookupBuyPrice() {
    const { buyDate } = form
    if (!buyDate || !form.asset.code) return
    buyPriceLoading.value = true
    try {
      const answer = await buyPrices.ask(() =>
        request<SnapshotPrice>({
          url: '/assets/system-asset/snapshot-price',
          params: { ...infos(), price_date: buyDate },
          hideErrorToast: true,
        }),
      )
      if (answer === stale) return
      buyPriceMissing.value = !answer?.has_price
      takeBuyPrice(answer?.has_price ? Number(answer.original_price) : 0)
    } catch (error) {
      buyPriceMissing.value = true
      console.warn('[AddAsset] no price for', buyDate, error)
    }
    buyPriceLoading.value = false
  }

  /** A price that was looked up goes when the new date has none; a typed one stays. */
  function takeBuyPrice(price: number) {
    if (price <= 0 && !buyPriceFilledIn) return
    form.buyPrice = price > 0 ? String(price) : ''
    buyPriceFilledIn = price > 0
    recalcBuy()
  }

  watch(
    () => form.buyDate,
    () => void lookupBuyPrice(),
  )

  async function refreshBuyPrice() {
    if (buyPriceLoading.value) return
    await lookupBuyPrice()
    if (buyPriceMissing.value) showToast({ title: '暂无该日净值' })
  }

  const buyPriceHint = computed(() => {
    if (buyPriceLoading.value) return '获取中...'
    return buyPriceMissing.value && !form.buyPrice ? '该日未取到净值，请手动输入' : undefined
  })

  function onBuyPriceInput() {
    buyPriceFilledIn = false
    recalcBuy()
  }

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
    if (mode === 'transaction') form.buyDate ||= defaultDate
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
    void loadRecentNavDates()
  }

  return {
    form,
    today,
    hkLink,
    priceLoading,
    priceHint,
    dateChips,
    buyPriceLoading,
    buyPriceHint,
    feeRateSuggestion,
    open,
    loadExchangeRate,
    loadMarketPrice,
    refreshBuyPrice,
    onPriceInput,
    onQuantityInput,
    onAmountInput,
    onBuyPriceInput,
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
