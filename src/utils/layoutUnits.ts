/** A length for an inline style; layout units ("28rpx") are known to style sheets only after the build. */
export function cssLength(length: string): string {
  return length.replace(/^([\d.]+)rpx$/, 'calc($1 * var(--rpx))')
}

/**
 * As large as the longest of these texts may be: `room` is what their place holds, characters times their size, in
 * layout units. What the phone enlarges stays within it, too.
 */
export function fittingSize(room: number, texts: string[], [least, most] = [22, 30]): string {
  const longest = Math.max(1, ...texts.map(({ length }) => length))
  const size = Math.max(least!, Math.min(most!, room / longest))
  return `calc(${size} * var(--rpx) / var(--text-zoom))`
}
