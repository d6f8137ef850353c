import type { RecurringRecord } from '@/api/plans'
import { hkConnectAmountsFromCny, hkConnectValueToCny } from '@/services/assets/hkConnect'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import { formatAmount, formatDate, toRoundedString } from '@/utils/format'
import { numberOrZero } from '@/utils/numberInput'
import { formatOwnMoney } from './plans'

/** The texts for executions of recurring plans. */

const typeLabels: Record<string, string> = { buy: '买入', sell: '卖出', deposit: '转入', withdraw: '转出' }
export const recordTypeLabel = ({ type }: Pick<RecurringRecord, 'type'>) => typeLabels[type] ?? type

const statusLabels: Record<string, string> = {
  executed: '已确认',
  pending: '待确认',
  failed: '失败',
  skipped: '已跳过',
  revoked: '已撤销',
}
export const recordStatusLabel = ({ status }: Pick<RecurringRecord, 'status'>) =>
  status ? (statusLabels[status] ?? status) : '已确认'

const choices = <Value extends string>(...pairs: [value: Value, label: string][]) =>
  pairs.map(([value, label]) => ({ value, label }))
export const recordStatusChoices = choices(
  ['all', '全部'],
  ['executed', '已确认'],
  ['pending', '待确认'],
  ['failed', '失败'],
  ['revoked', '已撤销'],
)
export const recordTypeChoices = choices(
  ['all', '全部'],
  ['buy', '买入'],
  ['sell', '卖出'],
  ['deposit', '转入'],
  ['withdraw', '转出'],
)

export const revokeReasons = ['平台未成交（限额/扣款失败）', '实际未扣款', '录入有误', '其他']

export const recordDay = ({ scheduled_date, date }: RecurringRecord) =>
  scheduled_date || (date ?? '').split('T')[0] || ''

/** Groups executions by day, in the order in which the days occur. */
export function groupByDay(records: RecurringRecord[]) {
  const days = new Map<string, RecurringRecord[]>()
  for (const record of records) {
    const day = recordDay(record)
    const group = days.get(day)
    if (group) group.push(record)
    else days.set(day, [record])
  }
  return [...days].map(([day, group]) => ({ day, title: day && formatDate(day), records: group }))
}

/** An execution that waits for its price has no amount yet. */
export function formatRecordAmount(record: RecurringRecord, fallbackCurrency?: string): string {
  const amount = record.original_amount ?? record.amount
  if (amount === null || amount === undefined) return '--'
  return formatOwnMoney(amount, {
    ...record,
    original_currency: record.original_currency || fallbackCurrency,
  })
}

/** Describes an execution in a confirmation. */
export const recordInfo = (record: RecurringRecord, mask: (text: string) => string): string =>
  `${recordDay(record)} · ${recordTypeLabel(record)} ${mask(formatRecordAmount(record))}`

/** The price and quantity; empty without a quantity. `mask` hides the quantity. */
export function recordUnits(
  { quantity, price, asset_type }: RecurringRecord,
  mask: (text: string) => string,
): string {
  if (!(Number(quantity) > 0)) return ''
  const units = mask(`${formatAmount(quantity, 4)} ${getAssetUnit(asset_type).per}`)
  return price ? `单价 ${formatAmount(price, 4)} · ${units}` : units
}

export type RecordAction = 'edit' | 'revoke' | 'restore' | 'rerun'

export function recordActions({ status, can_unrevoke }: RecurringRecord): RecordAction[] {
  if (status === 'executed' || status === 'pending') return ['edit', 'revoke']
  if (status === 'failed' || status === 'skipped') return ['rerun']
  return status === 'revoked' && can_unrevoke ? ['restore'] : []
}
export const recordActionLabels: Record<RecordAction, string> = {
  edit: '编辑',
  revoke: '撤销',
  restore: '恢复',
  rerun: '恢复',
}

/**
 * The texts for restoring a revoked execution. `undo`: those on the page `recurring-records`, where "恢复" only repeats
 * failed executions.
 */
export const restoreWords = {
  restore: { title: '恢复定投记录', intro: '恢复后', confirm: '确定', done: '已恢复' },
  undo: { title: '取消撤销', intro: '取消撤销后，', confirm: '确认取消撤销', done: '已取消撤销' },
}

export const isByQuantity = ({ invest_mode }: Pick<RecurringRecord, 'invest_mode'>) =>
  invest_mode === 'fixed_quantity'

/** The name of the size that the user can change: the quantity or the amount. */
export const sizeName = (record: RecurringRecord): string =>
  isByQuantity(record) ? getAssetUnit(record.asset_type).name : '金额'

/** The currency of typed amounts: CNY for Hong Kong Connect if the exchange rate is known. */
export const typedCurrency = ({ is_hk_connect, exchange_rate, original_currency }: RecurringRecord) =>
  is_hk_connect && Number(exchange_rate) > 0 ? 'CNY' : original_currency || 'CNY'

const typedAmount = (record: RecurringRecord) =>
  toRoundedString(hkConnectValueToCny(record.amount, record.is_hk_connect, record.exchange_rate), 2)

/** The size of an execution for the form; empty if it has none yet. */
export function typedSize(record: RecurringRecord): string {
  const text = isByQuantity(record) ? toRoundedString(record.quantity, 4) : typedAmount(record)
  return text === '0' ? '' : text
}

/**
 * The changed size to send; undefined if the exchange rate is needed but unknown. An unchanged amount is sent as
 * stored, as converting it back could change it by a cent.
 */
export function sentSize(
  record: RecurringRecord,
  text: string,
): { amount: number } | { quantity: number } | undefined {
  const size = numberOrZero(text)
  if (isByQuantity(record)) return { quantity: size }
  if (text === typedAmount(record)) return { amount: Number(record.amount) }
  const amount = ownAmount(record, size)
  return amount === undefined ? undefined : { amount }
}

/** Converts a typed amount to the asset's currency. */
export function ownAmount(record: RecurringRecord, typed: number): number | undefined {
  const { is_hk_connect: isHkConnect, exchange_rate: exchangeRate } = record
  const inHkd = hkConnectAmountsFromCny({ amount: typed, isHkConnect, exchangeRate })
  return inHkd ? Number(inHkd.amount) : undefined
}
