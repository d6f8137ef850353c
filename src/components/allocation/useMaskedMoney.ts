import { useDesensitize } from '@/composables/useDesensitize'
import { amountText, type WithAmount } from '@/services/allocation/figures'

/** Formats an amount of a record in `currency`: masked if the user hides amounts, "--" if it is missing. */
export function useMaskedMoney(currency: () => string | undefined) {
  const { maskFigure } = useDesensitize()
  return <Name extends string>(record: WithAmount<Name>, name: Name): string =>
    maskFigure(amountText(record, name, currency()))
}
