import type { Plugin } from 'postcss'

const unit = /(-?\d*\.?\d+)rpx\b/g
/** `font-size`, and custom properties for font sizes. */
const textSize = /^(font-size|--text-[a-z]+)$/

function length(count: number, isText: boolean): string {
  if (count === 0) return '0px'
  if (count === 750) return '100vw'
  return isText ? `max(11px, calc(${count} * var(--rpx)))` : `calc(${count} * var(--rpx))`
}

/**
 * Converts the layout unit `28rpx` to `calc(28 * var(--rpx))`; 750rpx is the width of the screen. Text has a minimum
 * size, so that it is readable on narrow phones.
 */
export function layoutUnits(): Plugin {
  return {
    postcssPlugin: 'layout-units',
    Declaration(decl) {
      if (!decl.value.includes('rpx')) return
      const isText = textSize.test(decl.prop)
      decl.value = decl.value.replace(unit, (_, count: string) => length(Number(count), isText))
    },
  }
}
