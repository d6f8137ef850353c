import { computed, reactive, shallowRef } from 'vue'
import type { Asset, DividendMode } from '@/api/assets'
import { useDividendTaxCalc } from '@/components/trades/useDividendTaxCalc'
import { dividendFigures, type TypedDividend } from '@/services/trades/dividend'
import { numberOrZero } from '@/utils/numberInput'

const nothingTyped: TypedDividend = {
  total: '',
  cashMode: 'total',
  unitPrice: '',
  baseQuantity: '',
  quantity: undefined,
  handedOver: '',
}

/** The dividend fields of the form: type, total, quantity and tax. `handedOver` is a total from another page. */
export function useDividend(options: {
  asset: () => Asset
  handedOver: string
  /** For a reinvestment: the price per share, and the exchange rate to the currency of the total. */
  price: () => { price: string; rate: number }
}) {
  const { handedOver } = options
  const typed = reactive<TypedDividend>({ ...nothingTyped, total: handedOver, handedOver })
  const chosen = shallowRef<DividendMode>()
  /**
   * Whether the holding's default type applies: after the user chose "dividend", or if another page passed a total.
   */
  const takesDefault = shallowRef(handedOver !== '')
  const type = computed<DividendMode>(() => {
    // A closed position can't reinvest, so its dividends are paid in cash.
    const { dividend_mode, is_cleared } = options.asset()
    const isReinvested = takesDefault.value && dividend_mode === 'reinvest' && !is_cleared
    return chosen.value ?? (isReinvested ? 'reinvest' : 'cash')
  })
  const figures = computed(() =>
    dividendFigures(typed, type.value, type.value === 'cash' ? { price: '', rate: 1 } : options.price()),
  )
  const tax = useDividendTaxCalc(() => numberOrZero(figures.value.amount))

  function reset() {
    takesDefault.value = true
    Object.assign(typed, nothingTyped)
    tax.resetTaxCalc()
  }

  function choose(next: DividendMode) {
    if (next === type.value) return
    // The value of the reinvested units becomes the total of the cash dividend.
    const total = typed.handedOver || (next === 'cash' ? figures.value.amount : '')
    chosen.value = next
    Object.assign(typed, { ...nothingTyped, total, handedOver: typed.handedOver })
    tax.resetTaxCalc()
  }

  function toggleCashMode() {
    if (typed.cashMode === 'unit') Object.assign(typed, { cashMode: 'total', total: figures.value.amount })
    else Object.assign(typed, { cashMode: 'unit', unitPrice: '', baseQuantity: '' })
  }

  return {
    typed,
    type,
    figures,
    tax,
    reset,
    choose,
    toggleCashMode,
    quantity: computed({
      get: () => figures.value.quantity,
      set: (text) => Object.assign(typed, { quantity: text, handedOver: '' }),
    }),
  }
}
