import { expect, test } from 'vitest'
import { groupThousands, readNumber, ungroupThousands } from './numberInput'

test.each([
  ['12.5', 12.5],
  [' -3 ', -3],
  ['.5', 0.5],
  ['5.', 5],
  ['12 元', 12],
  ['3%', 3],
  ['8 HKD', 8],
  [0, 0],
  ['0', 0],
  ['', undefined],
  ['1,234', undefined],
  ['1，234', undefined],
  ['1.2.3', undefined],
  ['5万', undefined],
  ['5个亿', undefined],
  ['1e5', undefined],
  ['10000000000000', 1e13],
  ['123456789012345', undefined],
  ['3 K', undefined],
  ['1 2', undefined],
  ['1-2', undefined],
  ['abc', undefined],
  [Number.NaN, undefined],
  [null, undefined],
])('reads %j as %s', (typed, number) => expect(readNumber(typed)).toBe(number))

test.each([
  ['100,000', '100000'],
  ['¥1,234,567.89', '1234567.89'],
  [' 12，500 元 ', '12500'],
  ['¥500.00', '500.00'],
  ['1,23', '1.23'],
  ['1,2345', '1,2345'],
  ['0,123', '0.123'],
  ['12，5元', '12.5'],
  ['5万', '5万'],
  ['12.5', '12.5'],
])('pastes %j as %j', (pasted, typed) => expect(ungroupThousands(pasted)).toBe(typed))

test.each([
  ['1500000.00', '1,500,000.00'],
  ['-1234.5678', '-1,234.5678'],
  ['999', '999'],
  ['1234.', '1,234.'],
  ['', ''],
  ['5万', '5万'],
  ['1.2.3', '1.2.3'],
])('reads the text %j as %j', (typed, read) => expect(groupThousands(typed)).toBe(read))
