import type { DividendMode } from '@/api/assets'
import { round } from '@/api/numbers'
import { numberOrZero } from '@/utils/numberInput'
import { figureText } from './trade'

/** A dividend as the user typed it, or as prefilled by another page. */
export interface TypedDividend {
  /** For a cash dividend, before tax. */
  total: string
  /** Whether the total is typed, or calculated from quantity and amount per unit. */
  cashMode: 'total' | 'unit'
  unitPrice: string
  baseQuantity: string
  /** The reinvested units. Until typed, they are calculated from `handedOver`, a total from another page. */
  quantity?: string
  handedOver: string
}

/**
 * What the user typed about the payment of a cash dividend: the tax or the received amount (`field`). The other one is
 * calculated.
 */
export interface TypedReceipt {
  field: 'tax' | 'actual'
  tax: string
  actual: string
}

export const emptyReceipt = (): TypedReceipt => ({ field: 'tax', tax: '', actual: '' })

export const positiveText = (value: number, decimals: number) =>
  value > 0 && Number.isFinite(value) ? figureText(value, decimals) : ''

/** The error if the received amount is 0, or larger than the total. */
export function receivedProblem(total: number, received: string, typedTax: string): string | undefined {
  const arrived = numberOrZero(received)
  if (numberOrZero(typedTax) > 0 && arrived <= 0) return '红利税须小于分红总额'
  if (received.trim() && arrived <= 0) return '实际到账须大于 0'
  // A calculated received amount is rounded to two decimals.
  return round(arrived, 2) > round(total, 2) ? '实际到账不能大于分红总额' : undefined
}

/**
 * The total and the reinvested units as texts. `rate` converts the price to the currency of the total; 0 if unknown.
 */
export function dividendFigures(
  typed: TypedDividend,
  mode: DividendMode,
  { price, rate }: { price: string; rate: number },
): { amount: string; quantity: string } {
  if (mode === 'cash') {
    const byUnit = numberOrZero(typed.baseQuantity) * numberOrZero(typed.unitPrice)
    return { amount: typed.cashMode === 'unit' ? positiveText(byUnit, 2) : typed.total, quantity: '' }
  }
  const each = numberOrZero(price)
  const quantity = typed.quantity ?? positiveText(numberOrZero(typed.handedOver) / rate / each, 4)
  const amount = positiveText(numberOrZero(quantity) * each * rate, 2)
  return { quantity, amount: amount || (typed.quantity === undefined ? typed.handedOver : '') }
}
