/** A length for an inline style; layout units ("28rpx") are known to style sheets only after the build. */
export function cssLength(length: string): string {
  return length.replace(/^([\d.]+)rpx$/, 'calc($1 * var(--rpx))')
}
