import type { TagValue } from '@/api/tags'

/** A row in the form for chart categories. */
export interface CategoryRow {
  /** Constant while the page is open. */
  key: string
  /** Null for a new category. */
  id: string | null
  value: string
  color: string
}

const newCategoryColors = ['#0052D9', '#E34D59', '#2BA471', '#FF7D00', '#EBB105', '#7B61FF']
const defaultColor = '#0052D9'

export const sortCategories = (values: TagValue[]): TagValue[] =>
  values.toSorted((one, other) => (one.order ?? 999) - (other.order ?? 999))

export function categoryRows(values: TagValue[]): CategoryRow[] {
  const positions = new Map(values.map(({ id, order }, index) => [id, order ?? index]))
  return values
    .toSorted((one, other) => positions.get(one.id)! - positions.get(other.id)!)
    .map(({ id, value, color }) => ({ key: id, id, value, color: color || defaultColor }))
}

/** Chooses a colour that no other category has, if possible. */
export function newCategory(rows: CategoryRow[], key: string, random = Math.random()): CategoryRow {
  const free = newCategoryColors.filter((color) => rows.every((row) => row.color !== color))
  const colors = free.length ? free : newCategoryColors
  return { key, id: null, value: '', color: colors[Math.floor(random * colors.length)] ?? defaultColor }
}

export function moveRow(rows: CategoryRow[], from: number, to: number): CategoryRow[] {
  const row = rows[from]
  return row && to >= 0 && to < rows.length ? rows.toSpliced(from, 1).toSpliced(to, 0, row) : rows
}

export const filledRows = (rows: CategoryRow[]) => rows.filter(({ value }) => value.trim())

export function categoryProblem(rows: CategoryRow[]): string | undefined {
  const names = filledRows(rows).map(({ value }) => value.trim())
  if (!names.length) return '请至少添加一个分类'
  return new Set(names).size < names.length ? '分类名称不能重复' : undefined
}

/** The number of categories whose name, colour or position has changed. */
export function countChanges(rows: CategoryRow[], before: CategoryRow[]): number {
  const changed = rows.filter((row, index) => {
    const former = before[index]
    return former?.id !== row.id || former?.value !== row.value || former.color !== row.color
  })
  return changed.length + Math.abs(rows.length - before.length)
}
