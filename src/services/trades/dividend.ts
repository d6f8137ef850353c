import type { DividendMode } from '@/api/assets'
import { numberOrZero } from '@/utils/numberInput'
import { figureText } from './trade'

/** What the user typed of a dividend, or another page handed over. */
export interface TypedDividend {
  /** Of a cash dividend, before tax. */
  total: string
  /** The total is typed, or follows from a number of units and what each one brings. */
  cashMode: 'total' | 'unit'
  unitPrice: string
  baseQuantity: string
  /** The reinvested shares; while nobody typed them they follow from the handed-over total. */
  quantity?: string
  handedOver: string
}

/** Empty while there is nothing to show. */
export const positiveText = (value: number, decimals: number) =>
  value > 0 && Number.isFinite(value) ? figureText(value, decimals) : ''

/** What is wrong with what arrived of a cash dividend: nothing did, or more than was paid out. */
export function receivedProblem(total: number, received: string, typedTax: string): string | undefined {
  const arrived = numberOrZero(received)
  if (numberOrZero(typedTax) > 0 && arrived <= 0) return '红利税须小于分红总额'
  if (received.trim() && arrived <= 0) return '实际到账须大于 0'
  return arrived > total ? '实际到账不能大于分红总额' : undefined
}

/** Total and shares, as texts. `rate` brings the price into the currency of the total; 0 while it isn't known. */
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
