import { expect, test } from 'vitest'
import type { ChartNode } from '@/api/charts'
import { withTargets } from '@/api/chartTargets'
import { shownRows, sumBelow, sumOfTargets, targetRows, tidyTarget } from './targetRows'

const leaf = (name: string): ChartNode => ({ name, value: 1 })
const tree: ChartNode[] = [
  { name: '股票', value: 2, children: [leaf('A股'), leaf('港股')] },
  { name: '1.5年定存', value: 1, children: [leaf('A股')] },
]
const targets = { '股票.A股': 30.5, '1.5年定存.A股': 20, '黄金.全球': 5 }

test('each last group accepts a target, and keeps it if it has no holdings any more', () => {
  const rows = targetRows(tree, targets)
  expect(rows.map(({ key, isGroup }) => (isGroup ? `[${key}]` : key))).toEqual([
    ...['[股票]', '股票.A股', '股票.港股', '[1.5年定存]', '1.5年定存.A股', '黄金.全球'],
  ])
  expect(sumBelow(rows, rows[0]!, targets)).toBe(30.5)
  expect(shownRows(rows, new Set(), '').map(({ name }) => name)).toEqual(['股票', '1.5年定存', '黄金.全球'])
  expect(shownRows(rows, new Set(), ' 港 ').map(({ name }) => name)).toEqual(['股票', '港股'])
  expect(shownRows(rows, new Set(), '股票')).toEqual([])
  expect(withTargets(tree, targets).map(({ target_ratio }) => target_ratio)).toEqual([30.5, 20])
})

test('rounds targets to one decimal between 0 and 100', () => {
  expect([150, -1, 33.333, 0, undefined].map(tidyTarget)).toEqual([100, 0, 33.3, 0, undefined])
  expect(sumOfTargets([33.3, 33.3, 33.4, undefined])).toBe(100)
})
