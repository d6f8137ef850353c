import type {
  CashAccount,
  CashEntry,
  CashEntryCategory,
  CashEntryFilter,
  CashEntryType,
  CashEntryYear,
  CashFlows,
  CashLinkCandidate,
} from '@/api/cash'
import { round, sum } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, shortenAmount } from '@/utils/format'

/** The texts and filters for the list of cash entries. `Mask` functions hide amounts in formatted texts. */

type Mask = (text: string) => string

/** E.g. "1.5万" or "15万", not "15.00万". */
function compactAmount(amount: number): string {
  return shortenAmount(Math.abs(amount), { wan: 2, plain: formatAmount }).replace(/\.?0+(?=[万亿])/, '')
}

export const flowsText = (received: number | undefined, spent: number | undefined, mask: Mask) =>
  `进${mask(compactAmount(received ?? 0))} · 出${mask(compactAmount(spent ?? 0))}`

export const monthName = (month: string) => `${Number(month.slice(5, 7))}月`

/** Formats a year, a month or all time. */
export const timeText = (time: string) =>
  time ? `${time.slice(0, 4)}年${time.length > 4 ? monthName(time) : ''}` : '全部时间'

const ofTrades: Record<string, [label: string, glyph: string]> = {
  buy: ['买入扣款', '买'],
  sell: ['卖出到账', '卖'],
  dividend: ['现金分红', '红'],
}
const byHand: Record<string, [label: string, glyph: string]> = {
  deposit: ['存入', '存'],
  withdraw: ['取出', '取'],
  adjust: ['余额调整', '调'],
} satisfies Record<CashEntryType, [string, string]>

function kindOf({ transaction_type, entry_type, direction }: CashEntry): [label: string, glyph: string] {
  const label = ofTrades[transaction_type ?? ''] ?? byHand[entry_type ?? '']
  return label ?? (direction === 'in' ? ['资金流入', '入'] : ['资金流出', '出'])
}

export interface CashEntryRow {
  id: string
  glyph: string
  title: string
  notes: string[]
  amount: string
}

export function entryRow(entry: CashEntry, mask: Mask, today: string): CashEntryRow {
  const [label, glyph] = kindOf(entry)
  const isIncoming = entry.direction === 'in'
  const amount = mask(formatAmount(entry.amount)).replace(/\.00$/, '')
  // A future entry isn't part of the balance yet.
  const notYet = entry.entry_date > today && '尚未计入余额'
  return {
    id: entry.id,
    glyph,
    title: entry.asset_name || byHand[entry.entry_type ?? '']?.[0] || (isIncoming ? '资金流入' : '资金流出'),
    notes: [entry.entry_date.slice(5), label, notYet || '', entry.remark ?? ''].filter(Boolean),
    amount: `${isIncoming ? '+' : '−'}${amount}`,
  }
}

/** Explains how deleting the entry changes the account's balance. */
export function deletionText(
  entry: CashEntry,
  { currency, balance }: Pick<CashAccount, 'currency' | 'balance'>,
): string {
  const money = (amount: number) => getCurrencySymbol(currency) + formatAmount(amount)
  const remaining = round(entry.direction === 'in' ? balance - entry.amount : balance + entry.amount, 2)
  return [
    `删除这笔${kindOf(entry)[0]} ${money(entry.amount)}？`,
    '',
    `删除后该账户余额将变为 ${money(remaining)}。`,
    '此操作不可恢复。',
    ...(remaining < 0 ? ['（余额会变成负数）'] : []),
  ].join('\n')
}

/** The years and months within a year ("2024") or a month ("2024-05"); all if `time` is empty. */
export const yearsWithin = (years: CashEntryYear[], time: string): CashEntryYear[] =>
  years
    .filter(({ year }) => time.startsWith(year) || !time)
    .map((year) => {
      const months = year.months.filter(({ month }) => month.startsWith(time))
      return { ...year, ...sumFlows(months), months }
    })
    .filter(({ months }) => months.length)

export const sumFlows = (parts: CashFlows[]): CashFlows => ({
  in_total: sum(parts.map(({ in_total }) => in_total)),
  out_total: sum(parts.map(({ out_total }) => out_total)),
  count: sum(parts.map(({ count }) => count)),
})

export const categoryOptions: { value: CashEntryCategory; label: string }[] = [
  { value: 'manual', label: '存入取出' },
  { value: 'buy', label: '买入' },
  { value: 'sell', label: '卖出' },
  { value: 'dividend', label: '分红' },
]

/** The filters of the list, except for the period. */
export interface CashFilter {
  types: CashEntryCategory[]
  /** "ungrouped" means holdings without a portfolio. */
  portfolio: string
  assets: string[]
}

export const noCashFilter: CashFilter = { types: [], portfolio: '', assets: [] }

export const filterCount = ({ types, portfolio, assets }: CashFilter) =>
  [types.length, portfolio, assets.length].filter(Boolean).length

export const filterQuery = ({ types, portfolio, assets }: CashFilter): CashEntryFilter => ({
  ...(types.length && { categories: types.join(',') }),
  ...(portfolio && { portfolio_id: portfolio }),
  ...(assets.length && { asset_ids: assets.join(',') }),
})

/** Searches holdings by name or code, and groups them by portfolio. Those without one come last. */
export function candidateGroups(candidates: CashLinkCandidate[], search: string) {
  const searchText = search.trim().toLowerCase()
  const groups = new Map<string, CashLinkCandidate[]>()
  for (const one of candidates) {
    if (!`${one.name} ${one.code}`.toLowerCase().includes(searchText)) continue
    const group = one.portfolio_name || '未分组'
    groups.set(group, [...(groups.get(group) ?? []), one])
  }
  return [...groups]
    .map(([name, items]) => ({ name, items }))
    .sort(
      (one, other) =>
        Number(one.name === '未分组') - Number(other.name === '未分组') ||
        one.name.localeCompare(other.name, 'zh'),
    )
}
