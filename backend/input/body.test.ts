import { expect, test } from 'vitest'
import { readDate } from './body'

test('only accepts existing dates within a plausible range', () => {
  expect(readDate('1958-06-01')).toBe('1958-06-01')
  expect(readDate('2026-03-02T10:00:00')).toBe('2026-03-02')
  for (const typed of ['0001-01-01', '0026-03-02', '2026-02-30', '2026-3-2', '', undefined, 20260302]) {
    expect(() => readDate(typed, '开始日期'), String(typed)).toThrow('请选择有效的开始日期')
  }
})
