import { round } from '@/api/numbers'
import type { Transaction } from '@/api/trades'
import { formatDate, readDate, shortenAmount, weekdayNames } from '@/utils/format'
import { tradeAmountIn } from './tradeMoney'

export interface TradeDay {
  /** YYYY-MM-DD. */
  key: string
  label: string
  rows: Transaction[]
}

export interface TradeMonth {
  /** YYYY-MM. */
  key: string
  year: string
  title: string
  count: number
  /** The number of transactions by type; empty if all have the same type. */
  parts: string[]
  days: TradeDay[]
}

export interface TradeYear {
  year: string
  count: number
  months: TradeMonth[]
}

const kinds = {
  buy: '买',
  sell: '卖',
  cashDividend: '现金分红',
  reinvest: '红利再投',
  simple: '简易',
  pending: '待补全',
  baseline: '基准',
  adjustment: '调整',
  other: '其他',
}

function kindOf({ is_pending, is_simple, type, sub_type }: Transaction): keyof typeof kinds {
  if (is_pending) return 'pending'
  if (is_simple) return 'simple'
  if (type === 'dividend') return sub_type === 'reinvest' ? 'reinvest' : 'cashDividend'
  if (type === 'initial' || type === 'calibration') return 'baseline'
  return type in kinds ? (type as keyof typeof kinds) : 'other'
}

function dayLabel(key: string): string {
  const date = readDate(key)
  if (!date) return key
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日 ${weekdayNames[date.getDay()]}`
}

const monthTitle = (key: string) => `${key.slice(0, 4)}年${Number(key.slice(5, 7))}月`

/** Groups transactions by year, month and day, in the order of the list. Days needn't be adjacent in it. */
export function tradesByYear(entries: Transaction[]): TradeYear[] {
  const years = new Map<string, TradeYear>()
  const months = new Map<string, TradeMonth & { kinds: Map<string, number> }>()
  const days = new Map<string, TradeDay>()
  for (const entry of entries) {
    const key = formatDate(entry.date)
    if (key === '--') continue
    const year = key.slice(0, 4)
    const monthKey = key.slice(0, 7)
    const inYear = years.get(year) ?? { year, count: 0, months: [] }
    years.set(year, inYear)
    let month = months.get(monthKey)
    if (!month) {
      month = { key: monthKey, year, title: monthTitle(key), count: 0, parts: [], days: [], kinds: new Map() }
      months.set(monthKey, month)
      inYear.months.push(month)
    }
    let day = days.get(key)
    if (!day) {
      day = { key, label: dayLabel(key), rows: [] }
      days.set(key, day)
      month.days.push(day)
    }
    day.rows.push(entry)
    inYear.count += 1
    month.count += 1
    const kind = kindOf(entry)
    month.kinds.set(kind, (month.kinds.get(kind) ?? 0) + 1)
  }
  for (const month of months.values()) {
    if (month.kinds.size < 2) continue
    for (const [kind, label] of Object.entries(kinds)) {
      const count = month.kinds.get(kind)
      if (count) month.parts.push(`${label} ${count}`)
    }
  }
  return [...years.values()]
}

/** Groups a paged list by day. */
export function tradesByDay(entries: Transaction[]): TradeDay[] {
  const days = new Map<string, TradeDay>()
  for (const entry of entries) {
    const key = (entry.date ?? '').split('T')[0] ?? ''
    const day = days.get(key) ?? { key, label: key && formatDate(key), rows: [] }
    days.set(key, day)
    day.rows.push(entry)
  }
  return [...days.values()]
}

/** Groups the days by month. Without counts, as the month may continue on the next page. */
export function daysByMonth(days: TradeDay[]): Pick<TradeMonth, 'title' | 'days'>[] {
  const months = new Map<string, TradeDay[]>()
  for (const day of days) {
    const title = readDate(day.key) ? monthTitle(day.key) : ''
    months.set(title, [...(months.get(title) ?? []), day])
  }
  return [...months].map(([title, days]) => ({ title, days }))
}

export interface TradeTotal {
  label: string
  /** Money paid, money received, or income. */
  tone: 'out' | 'in' | 'income'
  amount: number
  count: string
}

/** The totals of purchases, sales and dividends, in the holding's display currency. */
export function tradeTotals(entries: Transaction[], currency: string): TradeTotal[] {
  const total = (
    label: string,
    tone: TradeTotal['tone'],
    unit: string,
    belongs: (entry: Transaction) => boolean,
  ) => {
    const matching = entries.filter((entry) => !entry.is_pending && belongs(entry))
    const amount = matching.reduce((sum, entry) => sum + tradeAmountIn(entry, currency), 0)
    return { label, tone, amount: round(amount, 2), count: `${matching.length} ${unit}` }
  }
  const isPaid = (mode: string) => (entry: Transaction) =>
    entry.type === 'dividend' && entry.sub_type === mode
  return [
    total('累计买入', 'out', '笔', ({ type }) => type === 'buy'),
    total('累计卖出', 'in', '笔', ({ type }) => type === 'sell'),
    total('现金分红', 'income', '次', isPaid('cash')),
    total('红利再投', 'income', '次', isPaid('reinvest')),
  ]
}

/** Short enough for four columns: in 万 from 10,000 on. */
export function totalText(amount: number, symbol: string): string {
  return symbol + shortenAmount(amount, { wan: 2, yi: false, plain: (small) => small.toFixed(2) })
}

export type Density = 'auto' | 'standard' | 'compact'

/** With few transactions, the spacing is compact. */
export const densityOf = (chosen: Density, counts: number[]) =>
  chosen === 'auto' ? (Math.max(...counts) >= 20 ? 'standard' : 'compact') : chosen
