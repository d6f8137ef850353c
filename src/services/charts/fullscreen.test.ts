import { expect, test } from 'vitest'
import { fullscreenSize } from './fullscreen'

test.each<[string, { width: number; height: number }, boolean, { width: number; height: number }]>([
  ['a flow leaves room for its switches', { width: 390, height: 844 }, true, { width: 801, height: 330 }],
  ['names stand beside a pie', { width: 844, height: 390 }, false, { width: 776, height: 250 }],
])('on the whole screen %s', (_, window, isWide, size) =>
  expect(fullscreenSize(isWide ? 'sankey' : 'pie', window, isWide)).toEqual(size),
)
