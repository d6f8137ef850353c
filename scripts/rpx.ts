import type { Plugin } from 'postcss'

const unit = /(-?\d*\.?\d+)rpx\b/g
/** `font-size`, and the tokens that name one. */
const textSize = /^(font-size|--text-[a-z]+)$/

function length(count: number, isText: boolean): string {
  if (count === 0) return '0px'
  if (count === 750) return '100vw'
  return isText ? `max(11px, calc(${count} * var(--rpx)))` : `calc(${count} * var(--rpx))`
}

/**
 * Turns the layout unit `28rpx` into `calc(28 * var(--rpx))`; a width of all 750 units is always the whole screen.
 * Text never gets smaller than one can read, however narrow the phone.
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
