import { expect, test } from 'vitest'
import { halfCutGap } from './halfCut'

test.each([
  ['all fit', [50, 50, 50], 150, 0],
  ['the third is cut in half', [50, 50, 50, 50], 135, 5],
  ['the last is cut in half', [50, 50, 50], 145, 10],
  ['widths differ', [40, 80, 60, 100], 160, 5],
  ['not even the first fits', [200, 50], 90, 0],
  ['nothing to choose', [], 100, 0],
])('%s', (_, widths, room, gap) => {
  expect(halfCutGap(widths, room)).toBe(gap)
})
