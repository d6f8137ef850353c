import { useDesensitize } from '@/composables/useDesensitize'
import { amountText, type WithAmount } from '@/services/allocation/figures'

/** Amounts of one answer in its currency, masked where the user hides them; "--" says that there is none. */
export function useMaskedMoney(currency: () => string | undefined) {
  const { maskFormatted } = useDesensitize()
  return <Name extends string>(record: WithAmount<Name>, name: Name): string => {
    const text = amountText(record, name, currency())
    return text === '--' ? text : maskFormatted(text)
  }
}
