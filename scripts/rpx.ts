import type { Plugin } from 'postcss'

const unit = /(-?\d*\.?\d+)rpx\b/g

/** Turns the layout unit `28rpx` into `calc(28 * var(--rpx))`; a width of all 750 units is always the whole screen. */
export function layoutUnits(): Plugin {
  return {
    postcssPlugin: 'layout-units',
    Declaration(decl) {
      if (!decl.value.includes('rpx')) return
      decl.value = decl.value.replace(unit, (_, count: string) =>
        Number(count) === 750 ? '100vw' : Number(count) === 0 ? '0px' : `calc(${count} * var(--rpx))`,
      )
    },
  }
}
