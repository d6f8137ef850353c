import { computed, ref } from 'vue'
import { figureText } from '@/services/trades/trade'
import { numberOrZero } from '@/utils/numberInput'

const difference = (gross: number, part: number) => figureText(Math.max(0, gross - part), 2)

/**
 * The tax and received amount of a cash dividend: the user types one, and the other is calculated from the gross
 * amount.
 */
export function useDividendTaxCalc(getGross: () => number) {
  const activeField = ref<'tax' | 'actual'>('tax')
  const taxInput = ref('')
  const actualInput = ref('')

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

  function setActual(amount = '') {
    activeField.value = 'actual'
    actualInput.value = amount
    taxInput.value = ''
  }

  function resetTaxCalc() {
    activeField.value = 'tax'
    taxInput.value = ''
    actualInput.value = ''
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
    setActual,
    resetTaxCalc,
  }
}
