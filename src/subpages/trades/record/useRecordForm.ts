import { computed, shallowRef } from 'vue'
import { getAsset, type Asset } from '@/api/assets'
import { getTransactions, type TransactionType } from '@/api/trades'
import { useMoneySource } from '@/components/trades/money-source/useMoneySource'
import { useTrade } from '@/components/trades/useTrade'
import { useQuery } from '@/composables/useQuery'
import { usePage } from '@/platform/pageLifecycle'
import { isMoneyMarketFund } from '@/services/assets/moneyMarketFund'
import { unsetSource } from '@/services/trades/moneySource'
import { heldSince, holdingOf, isHkConnect, shownRows, type RecordForm } from '@/services/trades/recordForm'
import { figureText, approximateRate } from '@/services/trades/trade'
import { numberOrZero } from '@/utils/numberInput'
import { useDividend } from './useDividend'

export const loadingAsset: Asset = { id: '', portfolio_id: '', name: '加载中...', code: '------' }

/** The form for a transaction or dividend: the user's input, completed with data from the backend. */
export function useRecordForm() {
  const { query } = usePage()
  const holding = useQuery(getAsset, () => (query.assetId ? { id: query.assetId } : undefined))
  const asset = computed(() => holding.data.value ?? loadingAsset)

  const dividend = useDividend({
    asset: () => asset.value,
    handedOver: (query.type === 'dividend' && query.amount) || '',
    price: () => ({
      price: trade.price.value,
      rate: asset.value.is_hk_connect ? (exchangeRate.value ?? 0) : 1,
    }),
  })
  const trade = useTrade({
    asset: () => holding.data.value,
    type: query.type === 'dividend' ? 'dividend' : 'buy',
    day: (query.type === 'dividend' && query.amount && query.date) || undefined,
    needsPrice: (type) => type !== 'dividend' || dividend.type.value === 'reinvest',
  })
  const exchangeRate = computed(() => {
    const { rate, isFetching } = trade.exchange
    return rate.value ?? (isFetching.value ? null : approximateRate(asset.value))
  })
  const money = useMoneySource(() => holding.data.value, { opensAccount: true })
  const remark = shallowRef('')
  /** The dividend that another page passed on, until the user changes the type. */
  const dividendId = shallowRef(query.dividendId)

  /**
   * The holding's entries, to exclude units that were bought after the date of a sale. Not fetched for money market
   * funds, whose income creates no entries.
   */
  const entries = useQuery(getTransactions, () => {
    const { id, is_custom } = asset.value
    const isEarlier = trade.type.value === 'sell' && trade.date.value < trade.today.value
    return id && isEarlier && !is_custom && !isMoneyMarketFund(asset.value)
      ? { asset_id: id, limit: 2000 }
      : undefined
  })

  const form = computed<RecordForm>(() => {
    const type = trade.type.value
    const isDividend = type === 'dividend'
    const movesMoney = !isDividend || dividend.type.value === 'cash'
    const { tax, typed, figures } = dividend
    return {
      asset: asset.value,
      type,
      date: trade.date.value,
      held:
        entries.data.value &&
        heldSince(trade.date.value, numberOrZero(asset.value.quantity), entries.data.value),
      price: movesMoney && isDividend ? '' : trade.price.value,
      quantity: isDividend ? figures.value.quantity : trade.quantity.value,
      originalAmount: isDividend ? figures.value.amount : trade.amount.value,
      fee: isDividend ? '' : trade.fee.value,
      remark: remark.value,
      exchangeRate: exchangeRate.value,
      buyEntryMode: trade.entryMode.value,
      dividendId: dividendId.value,
      dividendType: dividend.type.value,
      dividendCashMode: typed.cashMode,
      dividendUnitPrice: typed.unitPrice,
      dividendBaseQuantity: typed.baseQuantity,
      taxInput: tax.activeField.value === 'tax' ? tax.taxInput.value : '',
      actualInput: tax.activeField.value === 'actual' ? tax.actualInput.value : '',
      dividendActualAmount: tax.effectiveActual.value,
      hkTradeAmount: trade.note.trade.value,
      hkFee: trade.note.fee.value,
      hkSettleAmount: trade.note.settle.value,
      hkFeeDetail: trade.noteItems.value,
      source: movesMoney ? money.source.value : unsetSource,
    }
  })

  function selectType(type: TransactionType) {
    if (type === trade.type.value) return
    if (type === 'dividend') {
      dividend.reset()
      dividendId.value = undefined
      trade.clearPrice()
    }
    trade.changeType(type)
    money.restoreDefault()
  }

  return {
    holding,
    asset,
    form,
    rows: computed(() => shownRows(form.value)),
    trade,
    dividend,
    money,
    remark,
    /** Quantity of a purchase, sale or reinvestment. */
    quantity: computed({
      get: () => form.value.quantity,
      set(text) {
        if (form.value.type === 'dividend') dividend.quantity.value = text
        else trade.quantity.value = text
      },
    }),
    selectType,
    selectDividendType(type: RecordForm['dividendType']) {
      dividend.choose(type)
      money.restoreDefault()
    },
    sellPart: (part: number) => (trade.quantity.value = figureText(holdingOf(form.value) * part, 4)),
    /** Hong Kong Connect trades contain their own exchange rate. */
    needsRate: () => !isHkConnect(form.value) || form.value.type === 'dividend',
    async settled() {
      await holding.settled()
      await Promise.all([trade.settled(), money.settled(), entries.settled()])
    },
  }
}

export type RecordFormState = ReturnType<typeof useRecordForm>
