import { readNumber } from './body'

/** One page of a list, for endpoints with page numbers, which start at 1. At most 100 rows. */
export function pageOf<Row>(rows: Row[], page: unknown, size: unknown, usualSize = 20): Row[] {
  const length = Math.min(Math.max(1, readNumber(size, '条数') ?? usualSize), 100)
  const from = (Math.max(1, readNumber(page, '页码') ?? 1) - 1) * length
  return rows.slice(from, from + length)
}

export interface RangeParams {
  skip?: unknown
  limit?: unknown
}

/** Part of a list, for endpoints with `skip` and `limit`. At most 2,000 rows; by default, the first 20. */
export function rangeOf<Row>(rows: Row[], { skip, limit }: RangeParams): Row[] {
  const from = Math.max(0, Number(skip) || 0)
  return rows.slice(from, from + Math.min(2000, Math.max(1, Number(limit) || 20)))
}
