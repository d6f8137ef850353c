import { noCounts, type ImportCounts, type ImportRecord } from '@/api/imports'
import { formatDateTime, formatMoney, parseServerDate, toRoundedString } from '@/utils/format'
import type { Tone } from '@/utils/tone'
import type { ImportResult, ImportResultRow } from './results'

export const draftLasts = 12 * 60 * 60_000

const sources: Record<string, string> = { e_account: '基金E账户', vision_screenshot: '持仓截图' }
export const sourceLabel = (source?: string) => (source && sources[source]) || source || '未知'

/** Formats a time from the backend. Unknown formats are shown unchanged. */
export function importTime(value?: string | number | null): string {
  if (!value) return '--'
  const date = typeof value === 'number' ? new Date(value) : parseServerDate(value)
  return date ? formatDateTime(date) : String(value)
}

const isOpenPicture = ({ status, source }: ImportRecord) =>
  status === 'parsing' && source === 'vision_screenshot'

/** `savedAt`: when the draft on this device was last changed. */
export function isExpired(record: ImportRecord, savedAt = 0, now = Date.now()): boolean {
  const startTime = parseServerDate(record.create_time)?.getTime()
  const last = Math.max(savedAt, startTime ?? 0)
  return isOpenPicture(record) && last > 0 && now - last > draftLasts
}

/** Only the device with the draft can continue the import. */
export const isResumable = (record: ImportRecord, savedAt = 0, now = Date.now()) =>
  isOpenPicture(record) && savedAt > 0 && !isExpired(record, savedAt, now)

const statuses: Record<string, string> = {
  parsing: '解析中',
  completed: '已完成',
  failed: '失败',
  abandoned: '未确认',
}
export const statusText = (record: ImportRecord, savedAt?: number) =>
  isExpired(record, savedAt) ? '已过期' : (statuses[record.status] ?? record.status)

/** The details of an import, from this device's own result and the backend's record. */
export function importDetail(local: ImportResult | undefined, record: ImportRecord | undefined) {
  const counts = local ?? record ?? noCounts
  const { imported_count: imported, failed_count: failed } = counts
  const rows = local?.rows ?? []
  return {
    isKnown: Boolean(local || record),
    counts: countColumns(counts),
    rows,
    headline: record?.status === 'failed' && !imported ? '导入失败' : headline(imported, failed),
    badge: badge(record?.status ?? (local && 'completed'), failed),
    channel: sources[local?.channel ?? record?.source ?? ''] ?? '导入',
    portfolioName: local?.portfolio_name ?? '',
    fileName: local?.file_name || record?.file_name || '',
    time: importTime(record?.completed_at || record?.create_time || local?.created_at),
    missing: rows.length ? [] : (record?.failed_codes ?? []),
    autoCreated: rows.length ? [] : (record?.auto_created_codes ?? []),
  }
}

export const countColumns = (counts: ImportCounts) => [
  { label: '总数', value: counts.total_count },
  { label: '成功', value: counts.imported_count, tone: 'success' },
  { label: '跳过', value: counts.skipped_count },
  { label: '失败', value: counts.failed_count, tone: 'danger' },
]

function headline(imported: number, failed: number): string {
  if (failed && !imported) return '导入失败'
  return failed ? `导入完成，${imported} 项成功` : `已导入 ${imported} 项`
}

function badge(status: string | undefined, failed: number): { text: string; tone?: Tone } | undefined {
  if (!status) return undefined
  if (status === 'failed') return { text: '失败', tone: 'danger' }
  if (status === 'parsing') return { text: '进行中' }
  if (status === 'abandoned') return { text: '未确认' }
  return failed ? { text: '部分失败', tone: 'warning' } : { text: '已完成', tone: 'success' }
}

/** The quantity and value of a row, as separate texts for masking. */
export function rowFigures({ quantity, amount, currency }: ImportResultRow): string[] {
  return [
    ...(quantity ? [`份额 ${toRoundedString(quantity)}`] : []),
    ...(amount ? [`市值 ${formatMoney(amount, currency || 'CNY')}`] : []),
  ]
}
