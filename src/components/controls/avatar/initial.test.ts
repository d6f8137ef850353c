import { expect, test } from 'vitest'
import { initialColor, initialOf } from './initial'

test.each([
  ['点击登录', '点', '#FAAD14'],
  ['A', 'A', '#13C2C2'],
  ['a', 'A', '#52C41A'],
  ['', 'U', '#CCCCCC'],
  [' 𠮷野', '𠮷', initialColor(' 𠮷野')],
  ['👨‍👩‍👧一家', '👨‍👩‍👧', initialColor('👨‍👩‍👧一家')],
])('returns initial and colour of "%s"', (name, initial, color) => {
  expect([initialOf(name), initialColor(name)]).toEqual([initial, color])
})

test('returns a colour for a long name', () => {
  expect(initialColor('Wolfeschlegelsteinhausenbergerdorff'.repeat(4))).toMatch(/^#[0-9A-F]{6}$/)
})
