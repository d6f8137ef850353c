import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useMoneySource } from '@/components/trades/money-source/useMoneySource'
import { useTrade } from '@/components/trades/useTrade'
import type { Query } from '@/platform/query'
import {
  buysByAmount,
  chosenAsset,
  deriveSnapshot,
  isImplausible,
  isOwnPrice,
  resolveQuotePrice,
  switchHkConnect,
  usableRate,
  type AddMode,
  type NewHoldingForm,
} from '@/services/catalogue/newHolding'
import { fieldMessage, type Problem } from '@/services/catalogue/newHoldingProblems'
import { getCurrencySymbol } from '@/utils/currency'
import { readNumber } from '@/utils/numberInput'
import { storage } from '@/utils/storage'
import { useMarketPrice } from './useMarketPrice'

const switches = {
  enableCost: 'add_asset_cost_pnl_enabled',
  enableCumulative: 'add_asset_cum_pnl_enabled',
  enableXirr: 'add_asset_xirr_pnl_enabled',
} as const

/** A switch whose state is stored on the device. */
function storedSwitch(name: keyof typeof switches, initial: boolean) {
  const value: unknown = storage.get(switches[name])
  const on = ref(value === undefined || value === '' ? initial : value === true || value === 'true')
  watch(on, (chosen) => storage.keep(switches[name], chosen))
  return on
}

/**
 * The form for adding an asset with a market price. Market data fills the fields that the user hasn't typed into, and
 * never overwrites typed values.
 */
export function useNewHolding(
  query: Query,
  report: (event: string, properties: Record<string, unknown>) => void,
) {
  const asset = chosenAsset(query)
  const portfolioId = query.portfolioId ?? ''
  const mode = shallowRef<AddMode>('snapshot')
  const hkConnect = shallowRef(false)
  const defaultFeeRate = shallowRef<number | null>(null)

  const market = useMarketPrice(asset, report)
  /** The new holding; it has no id yet. */
  const holding = computed(() => ({
    portfolio_id: portfolioId,
    system_asset_id: asset.id || asset.code,
    is_custom: false,
    code: asset.code,
    type: asset.type,
    market: asset.market,
    is_exchange_traded: asset.is_exchange_traded,
    is_hk_connect: hkConnect.value,
    original_currency: market.currency.value,
    subscription_fee_rate: defaultFeeRate.value,
  }))
  const trade = useTrade({ asset: () => holding.value, needsPrice: () => mode.value === 'transaction' })
  const money = useMoneySource(() => holding.value, { isFirstBuy: () => mode.value === 'transaction' })

  const marketData = computed(() => ({
    market: market.market.value ?? {},
    exchangeRate:
      usableRate(market.currency.value, market.market.value?.exchange_rate) ?? trade.exchange.rate.value,
  }))
  const quoted = computed(() => resolveQuotePrice(marketData.value) ?? 0)
  const typedPrice = shallowRef<string>()
  const price = computed({
    get: () => typedPrice.value ?? (quoted.value > 0 ? quoted.value.toFixed(4) : ''),
    set: (text) => (typedPrice.value = text),
  })

  /** Replaces the typed price with the market's, unless the user changes it meanwhile. */
  async function refreshPrice() {
    const before = typedPrice.value
    if ((await market.refresh()) && quoted.value > 0 && typedPrice.value === before)
      typedPrice.value = undefined
  }

  const form: NewHoldingForm = reactive({
    portfolioId,
    asset,
    mode,
    alias: '',
    hkConnect,
    quoteCurrency: market.currency,
    exchangeRate: computed(() => marketData.value.exchangeRate),
    market: computed(() => marketData.value.market),
    price,
    quantity: '',
    amount: '',
    derived: 'amount' as const,
    costPrice: '',
    cumulativePnl: '',
    isLoss: false,
    buyDate: trade.date,
    buyPrice: trade.price,
    buyQuantity: trade.quantity,
    buyAmount: trade.amount,
    buyFee: trade.fee,
    entryMode: trade.entryMode,
    hkTradeAmount: trade.note.trade,
    hkFee: trade.note.fee,
    hkSettleAmount: trade.note.settle,
    hkFeeDetail: trade.noteItems,
    defaultFeeRate,
    enableCost: storedSwitch('enableCost', false),
    enableCumulative: storedSwitch('enableCumulative', false),
    enableXirr: storedSwitch('enableXirr', true),
    source: money.source,
  })

  /** The error of the last attempt, until the user changes the form. */
  const problem = shallowRef<Problem>()
  watch(form, () => (problem.value = undefined), { flush: 'sync' })
  const errorAt = (field: keyof NewHoldingForm) =>
    problem.value?.at === field ? fieldMessage(problem.value) : undefined

  const priceDoubtful = computed(() => isImplausible(readNumber(form.price), quoted.value))
  const priceHint = computed(() => {
    if (market.isFetching.value) return '获取中...'
    if (quoted.value <= 0) return '未取到价格，请手动输入'
    if (!isOwnPrice(form)) return '已按最近价格回填'
    const latest = `行情价 ${getCurrencySymbol(form.quoteCurrency)}${quoted.value.toFixed(4)}`
    return priceDoubtful.value ? `${latest}，请核对` : latest
  })

  // Quantity and amount: the one that was typed last determines the other

  const derive = () => void Object.assign(form, deriveSnapshot(form))
  // For Hong Kong Connect, the amount in CNY needs the exchange rate.
  watch([price, () => form.exchangeRate], derive, { flush: 'sync' })

  function onQuantityInput() {
    if (!form.quantity.trim()) return void (form.amount = '')
    form.derived = 'amount'
    derive()
  }

  function onAmountInput() {
    if (!form.amount.trim()) return void (form.quantity = '')
    form.derived = 'quantity'
    derive()
  }

  function switchAddMode(next: AddMode) {
    if (next !== form.mode) report('add_asset_mode_switch', { from: form.mode, to: next })
    form.mode = next
    if (next === 'snapshot' && !form.price.trim()) typedPrice.value = undefined
  }

  function setHkConnect(on: boolean) {
    const { buyQuantity, buyAmount } = form
    Object.assign(form, switchHkConnect(form, on))
    // Switching Hong Kong Connect may change whether the user types the quantity or the amount. Fill that field with
    // its calculated value.
    if (buysByAmount(form)) form.buyAmount = buyAmount
    else form.buyQuantity = buyQuantity
  }

  return {
    form,
    holding,
    trade,
    money,
    problem,
    errorAt,
    isPriceLoading: market.isFetching,
    priceHint,
    priceDoubtful,
    refreshPrice,
    onQuantityInput,
    onAmountInput,
    switchAddMode,
    setHkConnect,
  }
}

export type NewHoldingState = ReturnType<typeof useNewHolding>
