import { expect, test } from 'vitest'
import { readDate, readInteger } from './body'

test('only accepts existing dates within a plausible range', () => {
  expect(readDate('1958-06-01')).toBe('1958-06-01')
  expect(readDate('2026-03-02T10:00:00')).toBe('2026-03-02')
  for (const typed of ['0001-01-01', '0026-03-02', '2026-02-30', '2026-3-2', '', undefined, 20260302]) {
    expect(() => readDate(typed, '开始日期'), String(typed)).toThrow('请选择有效的开始日期')
  }
})

test('only accepts whole numbers within their limits', () => {
  expect([28, '28', 1, '', null].map((typed) => readInteger(typed, '还款日', 1, 28))).toEqual([
    28,
    28,
    1,
    undefined,
    undefined,
  ])
  for (const typed of [0, 29, 5.5, '5.5', -1, 1e300, 'x', [5], true])
    expect(() => readInteger(typed, '还款日', 1, 28), String(typed)).toThrow('还款日')
})
