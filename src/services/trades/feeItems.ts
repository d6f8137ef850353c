import type { FeeItem } from '@/api/trades'

/** The user's settings for itemised fees. */

export interface FeeItemPrefs {
  /** Standard items that the user has hidden. */
  hidden: string[]
  /** Additional items that the user has added. */
  enabled: string[]
  order: string[]
  /** The names that the user has changed. */
  labels: Record<string, string>
}

/** A row in the form for the fee items. */
export interface FeeItemRow {
  key: string
  label: string
  defaultLabel: string
  optional: boolean
  renameable: boolean
  visible: boolean
}

export const noFeeItemPrefs: FeeItemPrefs = { hidden: [], enabled: [], order: [], labels: {} }

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

export function readFeeItemPrefs(setting: unknown, scene: string): FeeItemPrefs {
  const entry = isObject(setting) ? setting[scene] : undefined
  if (!isObject(entry)) return noFeeItemPrefs
  const texts = (value: unknown) =>
    Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string') : []
  const labels = Object.entries(isObject(entry.labels) ? entry.labels : {})
  return {
    hidden: texts(entry.hidden),
    enabled: texts(entry.enabled),
    order: texts(entry.order),
    labels: Object.fromEntries(
      labels.filter((pair): pair is [string, string] => typeof pair[1] === 'string'),
    ),
  }
}

export function sortByKeyOrder<T extends { key: string }>(items: T[], order: string[]): T[] {
  const index = (item: T) => (order.includes(item.key) ? order.indexOf(item.key) : order.length)
  return items.toSorted((a, b) => index(a) - index(b))
}

export function isFeeItemVisible(item: FeeItem, prefs: FeeItemPrefs): boolean {
  return item.optional ? prefs.enabled.includes(item.key) : !prefs.hidden.includes(item.key)
}

export function buildFeeItemList(items: unknown, prefs: FeeItemPrefs): FeeItemRow[] {
  const listed = Array.isArray(items) ? (items as FeeItem[]) : []
  return sortByKeyOrder(listed, prefs.order).map((item) => ({
    key: item.key,
    label: prefs.labels[item.key] || item.label,
    defaultLabel: item.label,
    optional: Boolean(item.optional),
    renameable: Boolean(item.optional),
    visible: isFeeItemVisible(item, prefs),
  }))
}

export function toFeeItemPrefs(rows: FeeItemRow[]): FeeItemPrefs {
  const renamed = rows
    .map((row) => [row.key, row.label.trim(), row.defaultLabel] as const)
    .filter(([, label, defaultLabel]) => label && label !== defaultLabel)
  return {
    order: rows.map((row) => row.key),
    labels: Object.fromEntries(renamed.map(([key, label]) => [key, label])),
    enabled: rows.filter((row) => row.optional && row.visible).map((row) => row.key),
    hidden: rows.filter((row) => !row.optional && !row.visible).map((row) => row.key),
  }
}
