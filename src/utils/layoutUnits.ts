/** Converts layout units ("28rpx") for inline styles. In style sheets, the build does it. */
export function cssLength(length: string): string {
  return length.replace(/^([\d.]+)rpx$/, 'calc($1 * var(--rpx))')
}

/**
 * The largest font size at which the longest text fits. `room` is the available width in layout units, given as
 * number of characters times font size. Compensates for text that the phone enlarges, except in `.figure-columns`, where
 * larger figures get more room.
 */
export function fittingSize(room: number, texts: string[], [minSize, maxSize] = [22, 30]): string {
  const maxLength = Math.max(1, ...texts.map(({ length }) => length))
  const size = Math.max(minSize!, Math.min(maxSize!, room / maxLength))
  return `calc(${size} * var(--rpx) / var(--fitting-zoom, var(--text-zoom)))`
}
