import { readNumber } from '@/utils/numberInput'

/** Writes an amount with two decimals once its field is left; what is no number stays for the user to see. */
export function useTwoDecimals<Form extends object>(form: Form) {
  return (field: keyof Form) => {
    const amount = readNumber(form[field])
    if (amount !== undefined) Object.assign(form, { [field]: amount.toFixed(2) })
  }
}
