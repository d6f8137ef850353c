import { computed, shallowRef } from 'vue'
import type { DividendMode } from '@/api/assets'
import { readCorrection, writeCorrection } from '@/api/corrections'
import type { TransactionDetail, TransactionType } from '@/api/trades'
import { useDividendTaxCalc } from '@/components/trades/useDividendTaxCalc'
import { useTrade } from '@/components/trades/useTrade'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { positiveText } from '@/services/trades/dividend'
import { figureText } from '@/services/trades/trade'
import { reinvestMismatch, storedTrade, type TradeEdit } from '@/services/trades/tradeEdit'
import { grossAmountIn } from '@/services/trades/tradeMoney'
import { numberOrZero } from '@/utils/numberInput'

/** The form that corrects a stored transaction. */
export function useTradeEdit(entry: TransactionDetail) {
  const asset = entry.asset_info
  const isHkConnect = entry.is_hk_connect === true
  const stored = storedTrade(entry, asset.is_custom)
  const storedMode: DividendMode = entry.sub_type === 'reinvest' ? 'reinvest' : 'cash'
  const mode = shallowRef(storedMode)
  const trade = useTrade({
    asset: () => asset,
    type: entry.type as TransactionType,
    stored,
    // Only a reinvested dividend needs the market price of its date, to calculate the quantity. Purchases and sales
    // contain their price.
    needsPrice: (type) => type === 'dividend' && mode.value === 'reinvest',
  })

  /** CNY per unit of the asset's currency; null if unknown. */
  const rate = computed(() => Number(entry.exchange_rate) || trade.exchange.rate.value)
  const scale = computed(() => (isHkConnect ? (rate.value ?? 0) : 1))

  // For dividends: total, quantity, tax and received amount

  const received = stored.kept?.amount ?? ''
  const gross = grossAmountIn(entry, getAssetDisplayCurrency(entry))
  const typedTotal = shallowRef(gross ? figureText(gross, 2) : received)
  const typedUnits = shallowRef(numberOrZero(stored.size) ? stored.size : undefined)
  const units = computed({
    get: () =>
      typedUnits.value ??
      positiveText(numberOrZero(typedTotal.value) / scale.value / numberOrZero(trade.price.value), 4),
    set: (text) => (typedUnits.value = text),
  })
  const tax = useDividendTaxCalc(() => numberOrZero(typedTotal.value))
  // If tax was deducted, the received amount stays when the user corrects the total. Otherwise it follows the total.
  if (storedMode === 'cash' && gross && gross !== numberOrZero(received)) tax.setActual(received)

  const { total: corrected, note } = readCorrection(entry.remark)
  const remark = shallowRef(note)
  const form = computed<TradeEdit>(() => {
    const isDividend = entry.type === 'dividend'
    return {
      type: entry.type,
      isCustom: Boolean(asset.is_custom),
      isHkConnect,
      dividendType: mode.value,
      date: trade.date.value,
      amount: isDividend ? typedTotal.value : trade.amount.value,
      received: tax.effectiveActual.value,
      tax: tax.activeField.value === 'tax' ? tax.taxInput.value : '',
      quantity: isDividend ? (units.value ?? '') : trade.quantity.value,
      price: trade.price.value,
      fee: trade.fee.value,
      note: {
        trade: trade.note.trade.value,
        fee: trade.note.fee.value,
        settle: trade.note.settle.value,
      },
      noteItems: trade.noteItems.value,
      remark: corrected === undefined ? remark.value : writeCorrection(corrected, remark.value),
    }
  })

  return {
    trade,
    form,
    rate,
    mode,
    isModeChanged: computed(() => mode.value !== storedMode),
    total: typedTotal,
    units,
    tax,
    remark,
    mismatch: computed(() =>
      mode.value === 'reinvest' && scale.value ? reinvestMismatch(form.value, scale.value) : '',
    ),
    /** Returns the exchange rate of the current transaction, or else looks it up. */
    async findRate({ exchange_rate }: TransactionDetail): Promise<number | null> {
      if (!isHkConnect) return 1
      if (exchange_rate) return exchange_rate
      if (!rate.value) await trade.exchange.reload()
      return rate.value
    },
  }
}
