import { expect, test } from 'vitest'
import type { AssetScope } from '@/api/scope'
import type { TagType } from '@/api/tags'
import { expectConsole } from '../../../tests/expectConsole'
import {
  chooseMode,
  chooseSource,
  chooseTagType,
  everything,
  isScopeComplete,
  readScope,
  scopeLines,
  scopeRows,
  togglePortfolio,
  toggleTagValue,
} from './scope'

const include = (...portfolioIds: string[]): AssetScope => ({ mode: 'include', portfolioIds })
const tagged = (...tagValueIds: string[]): AssetScope => ({
  mode: 'portfolio_tag',
  filters: [{ tagTypeId: 'use', tagValueIds, match: 'any' }],
})
const portfolios = ['a', 'b', 'c'].map((id) => ({ id, name: `组合${id}` }))

test('keeps the selected portfolios when switching between including and excluding', () => {
  const ticked = togglePortfolio(togglePortfolio(chooseMode(everything, 'include'), 'b'), 'a')
  expect(ticked).toEqual(include('b', 'a'))
  expect(togglePortfolio(ticked, 'b')).toEqual(include('a'))
  expect(chooseMode(ticked, 'exclude')).toEqual({ mode: 'exclude', portfolioIds: ['b', 'a'] })
  expect(chooseMode(ticked, 'all')).toEqual(everything)
  expect(toggleTagValue(toggleTagValue(chooseTagType('use'), 'x'), 'y')).toEqual(tagged('x', 'y'))
})

test.each([
  [everything, true],
  [include(), false],
  [include('a'), true],
  [chooseSource('tag'), false],
  [tagged(), false],
  [tagged('x'), true],
])('whether %j is complete: %s', (scope, complete) => expect(isScopeComplete(scope)).toBe(complete))

test.each([
  [null, everything],
  ['{"mode":"include","portfolioIds":["a"]}', include('a')],
  [{ isAll: true, portfolioIds: ['a'] }, everything],
  [{ portfolioIds: ['a'] }, include('a')],
  [{ mode: 'portfolio_tag' }, chooseSource('tag')],
  ['{"mode', everything],
])('reads %j from a stored chart', (kept, scope) => {
  expectConsole('Failed to parse chart scope')
  expect(readScope(kept)).toEqual(scope)
})

test('lists included portfolios first, and keeps their order', () => {
  const order = (scope: AssetScope) =>
    scopeRows(scope, portfolios, ['c']).map(({ id, counts }) => (counts ? id.toUpperCase() : id))
  expect(order(everything)).toEqual(['A', 'B', 'C'])
  expect(order(include('c', 'b'))).toEqual(['B', 'C', 'a'])
  expect(order({ mode: 'exclude', portfolioIds: ['a', 'gone'] })).toEqual(['B', 'C', 'a'])
  expect(order(tagged('x'))).toEqual(['C', 'a', 'b'])
})

test('describes a stored scope, with the id of what was deleted', () => {
  const types: TagType[] = [{ id: 'use', name: '用途', values: [{ id: 'x', value: '养老' }] }]
  const textsOf = (scope: AssetScope) => scopeLines(scope, portfolios, types).map((line) => line.join('：'))
  expect(textsOf(everything)).toEqual(['范围模式：全部组合'])
  expect(textsOf(include('b', 'gone'))).toEqual(['范围模式：仅选中的组合', '选中组合：组合b、gone'])
  expect(textsOf({ mode: 'exclude' })).toEqual(['范围模式：除选中外全部', '排除组合：无'])
  expect(textsOf(tagged('x', 'y'))).toEqual(['范围模式：按组合标签筛选', '标签类型：用途', '标签值：养老、y'])
  expect(textsOf(chooseSource('tag')).slice(1)).toEqual(['标签类型：未设置', '标签值：未设置'])
})
