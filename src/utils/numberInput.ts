import { maxFigure } from '@/api/numbers'

/**
 * Parses a typed number completely or not at all. A unit may follow ("12 元"); "1,234", "1.2.3", "1e5" and "5万" are
 * rejected, never read as 1, 1.2 or 5.
 */
export function readNumberOfAnySize(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value !== 'string') return undefined
  const match = /^\s*([+-]?(?:\d+\.?\d*|\.\d+))\s*((?![\s.,，。+\-kw])[^\d十百千万亿拾佰仟萬億]+)?$/i.exec(
    value,
  )
  return match ? Number(match[1]) : undefined
}

/** Like `readNumberOfAnySize`, but rejects numbers that are too large for the backend. */
export function readNumber(value: unknown): number | undefined {
  const number = readNumberOfAnySize(value)
  return number !== undefined && Math.abs(number) <= maxFigure ? number : undefined
}

/** Parses a profit whose sign the user chose with a switch. A copied loss may have a minus sign, too. */
export function readProfit(text: string, isLoss: boolean): number | undefined {
  const figure = readNumber(text)
  return figure && isLoss ? -Math.abs(figure) : figure
}

/** For sums: anything that isn't a number counts as 0. Reject invalid input before. */
export const numberOrZero = (value: unknown): number => readNumber(value) ?? 0

/** Adds thousands separators, e.g. "1,500,000.00". Texts that aren't plain numbers stay unchanged. */
export function groupThousands(text: string): string {
  const [, integer, fraction = ''] = /^([+-]?\d+)(\.\d*)?$/.exec(text) ?? []
  return integer ? integer.replace(/\B(?=(\d{3})+$)/g, ',') + fraction : text
}

/**
 * Normalises a pasted or typed amount: "¥100,000.00" becomes "100000.00". A comma that can't be a thousands separator
 * is a decimal point: "12,5" becomes "12.5". Ambiguous texts stay unchanged: "1,2345" may mean 12345.
 */
export function ungroupThousands(text: string): string {
  const [, figure] = /^\s*[¥￥$€£]?\s*([+-]?\d[\d,，]*(?:\.\d+)?)\s*元?\s*$/.exec(text) ?? []
  const plain = figure?.replace(/，/g, ',')
  if (plain && /^[+-]?([1-9]\d{0,2}(,\d{3})+|\d+)(\.|$)/.test(plain)) return plain.replace(/,/g, '')
  return plain && /^[+-]?(\d+,\d\d?|0,\d+)$/.test(plain) ? plain.replace(',', '.') : text
}

/**
 * For the focus and `@click` of a number field: selects a zero, so that typing replaces it; otherwise a 5 would become
 * 50.
 */
export function selectZero({ target }: Event): void {
  if (target instanceof HTMLInputElement && /^0(\.0*)?$/.test(target.value)) target.select()
}

/** Focuses the field in `parent` and selects its text, so that typing replaces it. */
export function focusField(parent: Element | null): void {
  const field = parent?.querySelector('input')
  field?.focus()
  field?.select()
}
