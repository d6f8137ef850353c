import type { DailyQuoteHolding, DailyQuotes } from '@/api/market'
import { shareOf } from '@/api/numbers'
import { formatShare, getTodayString, toRoundedString } from '@/utils/format'

/** Groups and sorts today's quotes. Equal rows keep their order. */

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)

const amountOf = ({ amount }: { amount?: number }) => (isFiniteNumber(amount) ? amount : 0)
const totalOf = (holdings: DailyQuoteHolding[]) => holdings.reduce((sum, one) => sum + amountOf(one), 0)

/** A percentage; null if the total is 0. */
const partOf = (part: number, whole: number) => (whole > 0 ? shareOf(part, whole) : null)

/** A holding's change today, in percent. For a fund, that of the index it tracks. */
function getQuoteChangeValue(holding: DailyQuoteHolding): number | null {
  const { is_exchange_traded, change_pct, index_code, index_change_pct } = holding
  const change = is_exchange_traded ? change_pct : index_code ? index_change_pct : null
  return isFiniteNumber(change) ? change : null
}

export const quoteSortModes = [
  { value: 'amount', label: '市值 ↓' },
  { value: 'pct_desc', label: '涨跌 ↓' },
  { value: 'pct_asc', label: '涨跌 ↑' },
] as const
export type QuoteSortMode = (typeof quoteSortModes)[number]['value']

export function nextQuoteSortMode(mode: QuoteSortMode): QuoteSortMode {
  const index = quoteSortModes.findIndex(({ value }) => value === mode)
  return quoteSortModes[(index + 1) % quoteSortModes.length]!.value
}

function sortBy<Item extends { amount?: number }>(
  items: Item[],
  mode: QuoteSortMode,
  changeOf: (item: Item) => number | null | undefined,
): Item[] {
  const change = (item: Item) => changeOf(item) ?? 0
  return [...items].sort((one, other) => {
    if (mode === 'amount') return amountOf(other) - amountOf(one)
    return (change(other) - change(one)) * (mode === 'pct_desc' ? 1 : -1)
  })
}

export interface IndexGroup {
  code: string
  name: string
  level: number | null | undefined
  change: number
  date: string
  amount: number
  /** A percentage of all holdings on the page. */
  share: number | null
  items: { holding: DailyQuoteHolding; share: number }[]
}

/** The level, change and date of a group are those of its latest row. */
function indexGroups(holdings: DailyQuoteHolding[], total: number, mode: QuoteSortMode): IndexGroup[] {
  const groups = new Map<string, DailyQuoteHolding[]>()
  for (const holding of holdings) {
    const code = holding.index_code
    if (!code || holding.is_exchange_traded || getQuoteChangeValue(holding) === null) continue
    groups.set(code, [...(groups.get(code) ?? []), holding])
  }
  const rows = [...groups].map(([code, items]) => {
    const newest = items.reduce((latest, one) =>
      (one.data_date ?? '') > (latest.data_date ?? '') ? one : latest,
    )
    const amount = totalOf(items)
    return {
      code,
      name: newest.index_name || code,
      level: newest.index_price,
      change: newest.index_change_pct!,
      date: newest.data_date ?? '',
      amount,
      share: partOf(amount, total),
      items: sortBy(items, 'amount', getQuoteChangeValue).map((holding) => ({
        holding,
        share: partOf(amountOf(holding), amount) ?? 0,
      })),
    }
  })
  return sortBy(rows, mode, ({ change }) => change)
}

const liveGroups = [
  { key: 'stock_a', title: '股票 · A股' },
  { key: 'stock_hk', title: '股票 · 港股' },
  { key: 'stock_us', title: '股票 · 美股' },
  { key: 'fund_ex', title: '基金 · 场内' },
  { key: 'gold', title: '黄金' },
  { key: 'bond_other', title: '可转债' },
  { key: 'bond', title: '债券' },
] as const

type LiveGroupKey = (typeof liveGroups)[number]['key']

const ownGroups: Record<string, LiveGroupKey> = {
  fund: 'fund_ex',
  gold: 'gold',
  bond_cb: 'bond_other',
  bond: 'bond',
}
const marketGroups: Record<string, LiveGroupKey> = { hk: 'stock_hk', us: 'stock_us' }

export const getLiveGroupKey = ({ type, market }: Partial<DailyQuoteHolding>): LiveGroupKey =>
  ownGroups[(type ?? '').toLowerCase()] ?? marketGroups[(market ?? '').toLowerCase()] ?? 'stock_a'

/** Arranges the page with today's quotes: totals by direction, and three lists that contain each holding once. */
export function arrangeQuotes(holdings: DailyQuoteHolding[], total: number, mode: QuoteSortMode) {
  const changes = new Map(holdings.map((holding) => [holding, getQuoteChangeValue(holding)]))
  const live = holdings.filter((one) => one.is_exchange_traded && changes.get(one) !== null)
  const bucket = (label: string, tone: 'up' | 'down' | 'unknown', isIn: (change: number) => boolean) => {
    // Holdings without a quote count as "unknown", like those with a change of 0.
    const inBucket = holdings.filter((one) => isIn(changes.get(one) ?? 0))
    const amount = totalOf(inBucket)
    return { label, tone, count: inBucket.length, amount, share: partOf(amount, total) }
  }
  return {
    distribution: [
      bucket('上涨', 'up', (change) => change > 0),
      bucket('下跌', 'down', (change) => change < 0),
      bucket('未知', 'unknown', (change) => change === 0),
    ] as const,
    indexes: indexGroups(holdings, total, mode),
    live: liveGroups
      .map((group) => ({
        ...group,
        rows: sortBy(
          live.filter((one) => getLiveGroupKey(one) === group.key),
          mode,
          ({ change_pct }) => change_pct,
        ).map((holding) => ({ holding, share: partOf(amountOf(holding), total) })),
      }))
      .filter(({ rows }) => rows.length),
    unseen: sortBy(
      holdings.filter((one) => changes.get(one) === null),
      'amount',
      getQuoteChangeValue,
    ),
  }
}

/** The name of the portfolio, or the number of portfolios. */
export function formatPortfolioLabel(
  { portfolio_names, portfolio_count = 1 }: Pick<DailyQuoteHolding, 'portfolio_names' | 'portfolio_count'>,
  maskName: (name: string) => string,
): string {
  const names = (portfolio_names ?? []).filter(Boolean)
  if (names.length === 1) return maskName(names[0]!)
  return `${names.length || Math.max(1, portfolio_count)} 个组合`
}

/** Small percentages are shown as "<0.1%" instead of "0.0%". */
export function shareText(share: number | null): string {
  if (!isFiniteNumber(share)) return '—'
  return share > 0 && share < 0.1 ? '<0.1%' : `${formatShare(share)}%`
}

/** Shows more than `decimals` decimals if the price has them, e.g. "0.085". */
export function quotedPrice(price: number, decimals: number): string {
  const exact = toRoundedString(price, 4)
  return (exact.split('.')[1] ?? '').length > decimals ? exact : price.toFixed(decimals)
}

const freshWhileTrading = 10 * 60_000
const untilNextDay = 24 * 60 * 60_000

/** Whether saved quotes may still be shown: after the close for the rest of the day, otherwise for some minutes. */
export function areQuotesFresh({ market_status: status, ref_date }: DailyQuotes, keptAt: number): boolean {
  const age = Date.now() - keptAt
  const isOver = status === 'post_market' || status === 'disclosed'
  if (!(age >= 0 && age <= (isOver || status === 'closed' ? untilNextDay : freshWhileTrading))) return false
  return !isOver || ref_date === getTodayString()
}
