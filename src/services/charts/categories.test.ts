import { expect, test } from 'vitest'
import { categoryProblem, categoryRows, countChanges, moveRow, newCategory } from './categories'

const rows = categoryRows([
  { id: 'b', value: '二', color: '#2BA471', order: 1 },
  { id: 'a', value: '一', order: 0 },
])

test('keeps the order of categories, moves them, and counts changes of name, colour and position', () => {
  expect(rows.map(({ id, color }) => [id, color])).toEqual([
    ['a', '#0052D9'],
    ['b', '#2BA471'],
  ])
  expect(moveRow(rows, 0, 1).map(({ id }) => id)).toEqual(['b', 'a'])
  expect(moveRow(rows, 1, 2)).toBe(rows)
  expect(countChanges(rows, rows)).toBe(0)
  expect(countChanges(moveRow(rows, 0, 1), rows)).toBe(2)
  expect(newCategory(rows, 'new', 0).color).toBe('#E34D59')
})

test('requires names that differ by more than spaces', () => {
  const [first] = rows
  expect(categoryProblem(rows.map((row) => ({ ...row, value: ' ' })))).toBe('请至少添加一个分类')
  expect(categoryProblem([...rows, { ...first!, key: 'c', value: ' 一 ' }])).toBe('分类名称不能重复')
  expect(categoryProblem(rows)).toBeUndefined()
})
