import type { ImportCounts } from '@/api/imports'
import { readItem, removeItem, storageKeys } from '@/platform/storage'
import { storage, userScopedKey, type User } from '@/utils/storage'

/** The result of one row of an import. Only stored on the device that ran the import. */
export interface ImportResultRow {
  row_index: number
  code: string
  name: string
  success: boolean
  /** Skipped on purpose, e.g. because the holding exists already. */
  skipped?: boolean
  error: string
  quantity?: number | null
  amount?: number | null
  currency?: string | null
}

export interface ImportResult extends ImportCounts {
  record_id: string
  channel: 'e_account' | 'vision_screenshot'
  portfolio_id: string
  portfolio_name: string
  file_name: string
  rows: ImportResultRow[]
  created_at: number
}

const prefix = 'import_result_v1:'
const keptFor = 30 * 24 * 60 * 60_000
const maxResults = 20

export function saveImportResult(result: Omit<ImportResult, 'created_at'>, user: User): void {
  if (!result.record_id) return
  pruneImportResults(user)
  storage.keep(`${prefix}${result.record_id}`, { ...result, created_at: Date.now() }, user)
}

export function readImportResult(recordId: string, user: User): ImportResult | undefined {
  const result: unknown = storage.get(`${prefix}${recordId}`, user)
  return result && typeof result === 'object' ? (result as ImportResult) : undefined
}

/** Keeps the latest twenty results of the user, for a month. */
export function pruneImportResults(user: User): void {
  const ending = userScopedKey('', user)
  const storedKeys = storageKeys()
    .filter((key) => key.startsWith(prefix) && key.endsWith(ending))
    .map((key) => ({ key, at: (readItem(key) as ImportResult | undefined)?.created_at ?? 0 }))
    .filter(({ at }) => at)
    .sort((one, other) => other.at - one.at)
  storedKeys.forEach(({ key, at }, index) => {
    if (index >= maxResults || Date.now() - at > keptFor) removeItem(key)
  })
}

/** The counts add up to the total: rows that weren't sent are counted as skipped. */
export function countRows(rows: ImportResultRow[], total_count: number): ImportCounts {
  const imported_count = rows.filter(({ success }) => success).length
  const failed_count = rows.filter(({ success, skipped }) => !success && !skipped).length
  return {
    total_count,
    imported_count,
    failed_count,
    skipped_count: total_count - imported_count - failed_count,
  }
}
