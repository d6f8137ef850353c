import { computed, reactive } from 'vue'
import { emptyReceipt, type TypedReceipt } from '@/services/trades/dividend'
import { figureText } from '@/services/trades/trade'
import { numberOrZero } from '@/utils/numberInput'

const difference = (gross: number, part: number) => figureText(Math.max(0, gross - part), 2)

/**
 * The tax and received amount of a cash dividend: the user types one, and the other is calculated from the gross
 * amount. `getTyped` returns the part of the form that contains the input, if the form stores it.
 */
export function useDividendTaxCalc(getGross: () => number, getTyped?: () => TypedReceipt) {
  const own = reactive(emptyReceipt())
  const typed = () => getTyped?.() ?? own
  const field = <Name extends keyof TypedReceipt>(name: Name) =>
    computed({
      get: () => typed()[name],
      set: (value: TypedReceipt[Name]) => void Object.assign(typed(), { [name]: value }),
    })
  const activeField = field('field')
  const taxInput = field('tax')
  const actualInput = field('actual')

  const derive = (field: 'tax' | 'actual', typed: string) => {
    const gross = Number(getGross()) || 0
    // An empty received amount doesn't mean that everything was tax.
    const isKnown = field === 'tax' || typed !== ''
    return activeField.value === field && gross > 0 && isKnown ? difference(gross, numberOrZero(typed)) : ''
  }
  const autoActual = computed(() => derive('tax', taxInput.value))
  const autoTax = computed(() => derive('actual', actualInput.value))
  const effectiveActual = computed(() => (activeField.value === 'tax' ? autoActual.value : actualInput.value))

  /** Makes the tax editable, starting with its calculated value. */
  function onTaxInput() {
    if (activeField.value === 'tax') return
    const shown = autoTax.value
    activeField.value = 'tax'
    taxInput.value ||= shown
  }

  function onActualInput() {
    if (activeField.value === 'actual') return
    const shown = autoActual.value
    activeField.value = 'actual'
    actualInput.value ||= shown
  }

  return {
    activeField,
    taxInput,
    actualInput,
    autoActual,
    autoTax,
    effectiveActual,
    onTaxInput,
    onActualInput,
    setActual: (amount = '') => void Object.assign(typed(), { field: 'actual', tax: '', actual: amount }),
    resetTaxCalc: () => void Object.assign(typed(), emptyReceipt()),
  }
}
