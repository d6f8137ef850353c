import { timeInChina } from '../../../src/api/days'
import type { ImportConfirmResult, ImportRecord } from '../../../src/api/imports'
import type { Account } from '../../accounts/account'
import { ApiError, fail } from '../../input/apiError'
import { oneOf, readNumber, readRecords, readText, type Body } from '../../input/body'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { StoredImport } from '../../schema/imports'
import { createHolding } from '../assets/creation'
import { groupBy } from '../groupBy'

export function beginImport(
  account: Account,
  details: Pick<StoredImport, 'source' | 'file_name' | 'total_count'> & Partial<StoredImport>,
): StoredImport {
  const record: StoredImport = {
    id: account.newId(),
    status: 'parsing',
    create_time: timeInChina(account.clock.now()),
    imported_count: 0,
    skipped_count: 0,
    failed_count: 0,
    ...details,
  }
  account.put('import_records', record.id, record)
  return record
}

/**
 * The import of a file can't be continued later, so one that was started but not confirmed is reported as abandoned.
 */
export function importRecord({ digest: _digest, ...record }: StoredImport): ImportRecord {
  const isAbandoned = record.source === 'e_account' && record.status === 'parsing'
  return isAbandoned ? { ...record, status: 'abandoned' } : record
}

/** The user's existing holding of an asset: in the target portfolio, or else in another one. */
export function duplicateStatus(same: Holding[], portfolioId: unknown) {
  const held = same.find(({ portfolio_id }) => portfolio_id === portfolioId) ?? same[0]
  return {
    duplicate_status: held ? 'exists' : 'none',
    duplicate_asset_id: held?.id ?? null,
    duplicate_portfolio_id: held?.portfolio_id ?? null,
  }
}

/** Creates holdings from the confirmed rows. If one fails, the others are still created. */
export function confirmImport(account: Account, body: Body): ImportConfirmResult {
  const record = account.get('import_records', body.import_record_id) ?? fail(404, '导入记录不存在')
  if (record.status === 'completed') fail(409, '这次导入已经完成，请重新选择文件')
  const results: NonNullable<ImportConfirmResult['results']> = []
  const failed: NonNullable<ImportRecord['failed_codes']> = []
  let skipped_count = 0
  // A file may contain the same fund once per platform, so only holdings from before the import count as existing.
  const holdingKey = ({ portfolio_id, system_asset_id }: Body) => `${portfolio_id} ${system_asset_id}`
  const held = new Set(account.book.holdings().map((holding) => holdingKey({ ...holding })))
  const rows = readRecords(body.items, '持仓')
  const named = groupBy(rows, holdingKey)
  for (const row of rows) {
    const row_index = readNumber(row.row_index, '行号') ?? 0
    const isSkipped = oneOf(row.duplicate_action ?? 'skip', ['skip', 'create'], '重复处理') === 'skip'
    if (isSkipped && held.has(holdingKey(row))) {
      skipped_count++
      continue
    }
    const isOneOfSeveral = held.has(holdingKey(row)) || named.get(holdingKey(row))!.length > 1
    const error = addHolding(account, row, isOneOfSeveral)
    results.push({ row_index, success: !error, ...(error && { error }) })
    if (error) {
      const code = readText(row.code, '代码') || (findInstrument(String(row.system_asset_id))?.code ?? '')
      failed.push({ code, name: readText(row.name, '名称'), reason: error })
    }
  }
  const counts = {
    imported_count: results.filter(({ success }) => success).length,
    skipped_count,
    failed_count: failed.length,
  }
  // Includes the rows that couldn't be read.
  const failed_codes = [...(record.failed_codes ?? []), ...failed]
  const completed = { status: 'completed', completed_at: timeInChina(account.clock.now()), failed_codes }
  const failed_count = failed_codes.length
  account.put('import_records', record.id, {
    ...record,
    ...counts,
    ...completed,
    failed_count,
    // Includes the rows that weren't selected.
    skipped_count: record.total_count - counts.imported_count - failed_count,
  })
  return { ...counts, results }
}

/**
 * The cost in the picture, or else calculated from value and profit. It isn't rounded, as the holding would then show
 * another profit than the picture.
 */
function readCost(row: Body, quantity: number): number | undefined {
  const cost = readNumber(row.cost_price, '成本价')
  const profit = readNumber(row.holding_pnl, '持仓收益')
  const worth = readNumber(row.amount, '市值')
  if (cost !== undefined || profit === undefined || !worth) return cost
  return Math.max(0, (worth - profit) / quantity)
}

/**
 * A name that distinguishes holdings of the same fund: its platform and name or, without a platform, the name in the
 * file unless that is the catalogue's.
 */
function distinctName(row: Body): string {
  const org = readText(row.sales_org, '销售机构').replace(/(股份)?有限(责任)?公司$/, '')
  const name = readText(row.name, '名称')
  if (org) return `${org}-${name}`
  const instrument = findInstrument(String(row.system_asset_id))
  return [instrument?.name, instrument?.displayName].includes(name) ? '' : name
}

function addHolding(account: Account, row: Body, isOneOfSeveral: boolean): string {
  try {
    const quantity = readNumber(row.shares ?? row.quantity, '份额') ?? 0
    if (quantity <= 0) fail(422, '持有份额须大于 0')
    account.transaction(() =>
      createHolding(account, {
        portfolio_id: row.portfolio_id,
        system_asset_id: row.system_asset_id,
        quantity,
        held_on: row.held_on,
        original_cost_price: readCost(row, quantity),
        cumulative_pnl_original: readNumber(row.cumulative_pnl, '累计收益'),
        alias: (readText(row.alias, '名称') || (isOneOfSeveral ? distinctName(row) : '')).slice(0, 30),
        description: readText(row.sales_org, '销售机构').slice(0, 100),
      }),
    )
    return ''
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    return error.message
  }
}
