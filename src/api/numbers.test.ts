import { expect, test } from 'vitest'
import { readFigure, round } from './numbers'

test.each([
  [1.005, 2, 1.01],
  [-1.005, 2, -1.01],
  [2.675, 2, 2.68],
  [0.285, 2, 0.29],
  [1234567.885, 2, 1234567.89],
  [0.00005, 4, 0.0001],
  [-0.001, 2, 0],
  [88183420.8, 4, 88183420.8],
  [98765432101.25, 2, 98765432101.25],
])('rounds %d to %d decimals as %d', (value, decimals, rounded) => {
  expect(round(value, decimals)).toBe(rounded)
})

test.each([
  [12.5, 12.5],
  ['12.50', 12.5],
  [' -3 ', -3],
  ['1e-7', 1e-7],
  [0, 0],
  ['', undefined],
  ['1,234', undefined],
  ['1.2.3', undefined],
  ['5万', undefined],
  ['0x10', undefined],
  [Number.NaN, undefined],
  [null, undefined],
  [true, undefined],
])('sends %j as %s', (value, number) => expect(readFigure(value)).toBe(number))
