import { expect, test } from 'vitest'
import { isInSector } from './sectors'

const quarter = { cx: 100, cy: 100, r0: 20, r: 50, startAngle: -Math.PI / 2, endAngle: 0 }

test.each([
  ['in the upper right quarter', 125, 75, quarter, true],
  ['below it', 125, 125, quarter, false],
  ['in the hole', 110, 90, quarter, false],
  ['outside', 150, 50, quarter, false],
  ['on the outer edge', 100, 50, quarter, true],
  ['in the other three quarters', 125, 125, { ...quarter, endAngle: -Math.PI * 2, clockwise: false }, true],
  ['in a whole ring', 70, 110, { ...quarter, endAngle: Math.PI * 1.5 }, true],
  ['of a sector without a layout', 125, 75, {}, false],
])('finds a point %s', (_, x, y, layout, inside) => {
  expect(isInSector(x, y, layout)).toBe(inside)
})
