import { largestFigure } from '@/api/numbers'

/**
 * The one reader of typed numbers: whole or not at all. A unit may stand behind the number ("12 元");
 * "1,234", "1.2.3", "1e5" and "5万" are no numbers, and never read as 1, 1.2 or 5.
 */
export function readNumberOfAnySize(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value !== 'string') return undefined
  const match = /^\s*([+-]?(?:\d+\.?\d*|\.\d+))\s*((?![\s.,，。+\-kw])[^\d十百千万亿拾佰仟萬億]+)?$/i.exec(
    value,
  )
  return match ? Number(match[1]) : undefined
}

/** What the service refuses for its size is no number either. */
export function readNumber(value: unknown): number | undefined {
  const number = readNumberOfAnySize(value)
  return number !== undefined && Math.abs(number) <= largestFigure ? number : undefined
}

/** For sums, where what isn't there counts nothing; what is no number must have been refused before. */
export const numberOrZero = (value: unknown): number => readNumber(value) ?? 0

/** "1500000.00" as it is read best, "1,500,000.00". Anything but a plain number stays as it is. */
export function groupThousands(text: string): string {
  const [, whole, fraction = ''] = /^([+-]?\d+)(\.\d*)?$/.exec(text) ?? []
  return whole ? whole.replace(/\B(?=(\d{3})+$)/g, ',') + fraction : text
}

/**
 * An amount as banks write it, pasted or typed: "¥100,000.00" is kept as 100000.00, and "12,5", where the comma can part no
 * thousands, as 12.5. Anything else stays as it is: "1,2345" may have been 12345.
 */
export function ungroupThousands(text: string): string {
  const [, figure] = /^\s*[¥￥$€£]?\s*([+-]?\d[\d,，]*(?:\.\d+)?)\s*元?\s*$/.exec(text) ?? []
  const plain = figure?.replace(/，/g, ',')
  if (plain && /^[+-]?([1-9]\d{0,2}(,\d{3})+|\d+)(\.|$)/.test(plain)) return plain.replace(/,/g, '')
  return plain && /^[+-]?(\d+,\d\d?|0,\d+)$/.test(plain) ? plain.replace(',', '.') : text
}

/** For `@click` of a field of figures: a nought is typed over, since beside it a 5 would become 50. */
export function selectZero({ target }: Event): void {
  if (target instanceof HTMLInputElement && /^0(\.0*)?$/.test(target.value)) target.select()
}
