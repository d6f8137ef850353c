import type {
  ConfirmedHolding,
  EAccountHolding,
  EAccountParseResult,
  ImportConfirmResult,
} from '@/api/imports'
import type { Tone } from '@/utils/tone'
import type { ImportResultRow } from './results'

const maxImportFileSize = 10 * 1024 * 1024

/** Why a file can't be imported; "" if it can. `size` is that of the content, in bytes. */
export function importFileProblem(name: string, size: number): string {
  if (!/\.xlsx?$/i.test(name)) return '仅支持 .xlsx / .xls 格式的 Excel 文件'
  if (size > maxImportFileSize) return '文件大小不能超过 10MB'
  return size ? '' : '文件内容为空'
}

export const isFailed = ({ match_status }: EAccountHolding) => match_status === 'failed'
export const isHeldIn = ({ duplicate_portfolio_id: id }: EAccountHolding, portfolioId: string) =>
  Boolean(id) && id === portfolioId

/** Whether "select all" includes the row. Assets that the portfolio already has must be selected one by one. */
export const isSelectable = (row: EAccountHolding, portfolioId: string) =>
  !isFailed(row) && !isHeldIn(row, portfolioId)

const badges: Record<string, { text: string; tone?: Tone }> = {
  matched: { text: '已匹配', tone: 'success' },
  auto_created: { text: '自动入库', tone: 'brand' },
  failed: { text: '失败', tone: 'danger' },
}
export const matchBadge = (status: string) => badges[status] ?? { text: status }

export const confirmedHoldings = (rows: EAccountHolding[], portfolio_id: string): ConfirmedHolding[] =>
  rows.map((row) => ({
    ...row,
    selected: true,
    portfolio_id,
    duplicate_action: isHeldIn(row, portfolio_id) ? 'create' : 'skip',
    currency: row.currency || 'CNY',
    duplicate_status: row.duplicate_status || 'none',
    duplicate_asset_id: row.duplicate_asset_id ?? null,
  }))

/** The result of each row. Empty if the backend didn't return results by row. */
export function resultRows<Row extends { row_index: number }>(
  sent: Row[],
  { results, skipped_count = 0 }: Partial<ImportConfirmResult>,
  shown: (row: Row) => Pick<ImportResultRow, 'code' | 'name' | 'quantity' | 'amount' | 'currency'>,
): ImportResultRow[] {
  if (!results) return []
  const byRow = new Map(results.map(({ row_index = 0, ...result }) => [row_index, result]))
  const unanswered = sent.filter(({ row_index }) => !byRow.has(row_index)).length
  return sent.map((row) => {
    const result = byRow.get(row.row_index)
    return {
      row_index: row.row_index,
      ...shown(row),
      // The service may omit `success` for a failed row.
      success: result !== undefined && (result.success ?? !result.error),
      ...(!result && unanswered <= skipped_count && { skipped: true }),
      error: result?.error ?? '',
    }
  })
}

/** Failed rows first: those that couldn't be read, then those that couldn't be saved. */
export function buildEAccountResultRows(
  { items }: Pick<EAccountParseResult, 'items'>,
  sent: EAccountHolding[],
  response: Partial<ImportConfirmResult>,
): ImportResultRow[] {
  const rows = resultRows(sent, response, ({ code, name, shares, amount, currency }) => ({
    code,
    name,
    quantity: shares,
    amount,
    currency: currency || 'CNY',
  }))
  if (!rows.length) return []
  const unread = items.filter(isFailed).map(({ row_index, code, name, fail_reason }) => ({
    row_index,
    code,
    name,
    success: false,
    error: fail_reason || '资产未能入库',
  }))
  return [...unread, ...rows].sort((one, other) => Number(one.success) - Number(other.success))
}
