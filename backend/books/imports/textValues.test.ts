import { expect, test } from 'vitest'
import { readWrittenDate, readWrittenNumber } from './textValues'

test.each([
  ['1,234.50', 1234.5],
  ['¥ 1,234.50 元', 1234.5],
  ['(1,234.50)', -1234.5],
  ['（¥1,234.50）', -1234.5],
  ['−12.5份', -12.5],
  ['-¥3', -3],
  ['１，２３４．５０', 1234.5],
  ['1e-7', 1e-7],
  ['1,23', undefined],
  ['1.2.3', undefined],
  ['5万', undefined],
  ['12%', undefined],
  ['(-3)', undefined],
  ['--', undefined],
  ['', undefined],
])('reads "%s" as the number %s', (text, number) => expect(readWrittenNumber(text)).toBe(number))

test.each([
  ['2026-3-16', '2026-03-16'],
  ['2026/3/16', '2026-03-16'],
  ['2026.03.16', '2026-03-16'],
  ['2026年3月23日', '2026-03-23'],
  ['２０２６年３月２３日', '2026-03-23'],
  ['20260330', '2026-03-30'],
  ['20260330093015', '2026-03-30'],
  ['26-03-16', '2026-03-16'],
  ['2026-03-16 09:30:00', '2026-03-16'],
  ['2026年3月16日15:00', '2026-03-16'],
  ['2026-03-16T09:30:00.000Z', '2026-03-16'],
  ['2026-12-249:31', '2026-12-24'],
  ['2026-12-219:31', undefined],
  ['46097', '2026-03-16'],
  ['46097.5', '2026-03-16'],
  ['2026-02-30', undefined],
  ['2026-3', undefined],
  ['980101', undefined],
  ['03-16', undefined],
  ['昨天', undefined],
])('reads "%s" as the date %s', (text, date) => expect(readWrittenDate(text)).toBe(date))
