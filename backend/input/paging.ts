export interface Paging {
  skip?: unknown
  limit?: unknown
}

/** At most 2,000 items; by default, the first 20. */
export function pageOf<Item>(items: Item[], { skip, limit }: Paging): Item[] {
  const from = Math.max(0, Number(skip) || 0)
  return items.slice(from, from + Math.min(2000, Math.max(1, Number(limit) || 20)))
}
