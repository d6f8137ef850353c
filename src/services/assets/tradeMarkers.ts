import { readFigure } from '@/api/numbers'
import { isBaselineType, isCashDividend } from '@/services/trades/tradeRow'
import { storage } from '@/utils/storage'
import { amountOfTrade, dayOfTrade, isReinvested, isTrade, type Trade } from './assetTrades'

/** The marks of transactions on an asset's charts: at most one a day. */

export interface TradeMarker {
  /** Of the chart's row that carries it. */
  idx: number
  date: string
  kind: 'trade' | 'calibration' | 'dividend'
  /** Of a trade: what the day came to, where both buys and sales were made. */
  direction?: 'buy' | 'sell'
  txs: Trade[]
}

export function tradesByDay(trades: Trade[]): Map<string, Trade[]> {
  const days = new Map<string, Trade[]>()
  for (const trade of trades) {
    const day = dayOfTrade(trade)
    const known = days.get(day)
    if (known) known.push(trade)
    else if (day) days.set(day, [trade])
  }
  return days
}

const isSetRight = ({ type }: Trade) => isBaselineType(type) || type === 'adjustment'

function netDirection(trades: Trade[], amountOf = amountOfTrade): 'buy' | 'sell' {
  const sum = (type: string) =>
    trades.reduce((total, trade) => total + (trade.type === type ? (readFigure(amountOf(trade)) ?? 0) : 0), 0)
  return sum('buy') >= sum('sell') ? 'buy' : 'sell'
}

/** A calibration stands before trades, trades before cash dividends. A day on which nothing is held has no mark. */
export function buildTradeMarkers<Row extends { date: string }>({
  rows,
  txs,
  amountOf = amountOfTrade,
  valueOf,
}: {
  rows: Row[]
  txs: Trade[]
  amountOf?: (trade: Trade) => number
  valueOf: (row: Row) => number | undefined
}): TradeMarker[] {
  const days = tradesByDay(txs)
  return rows.flatMap((row, idx): TradeMarker[] => {
    const group = days.get(row.date.slice(0, 10))
    if (!group || !((valueOf(row) ?? 0) > 0)) return []
    const mark = { idx, date: row.date }
    const corrections = group.filter(isSetRight)
    if (corrections.length) return [{ ...mark, kind: 'calibration', txs: corrections }]
    const trades = group.filter(isTrade)
    if (trades.length) {
      return [{ ...mark, kind: 'trade', direction: netDirection(trades, amountOf), txs: trades }]
    }
    const dividends = group.filter(isCashDividend)
    return dividends.length ? [{ ...mark, kind: 'dividend', txs: dividends }] : []
  })
}

/** The mark of a day beside the prices: a trade, else income paid in units. */
export function priceMark(group: Trade[] | undefined): 'buy' | 'sell' | 'reinvest' | undefined {
  const trades = group?.filter(isTrade) ?? []
  if (trades.length) return netDirection(trades)
  return group?.some(isReinvested) ? 'reinvest' : undefined
}

/** Which marks the user wants to see, on every asset. */
export interface ChartDisplayPrefs {
  mvTrade: boolean
  mvDividend: boolean
  quoteTrade: boolean
}

const defaultChartDisplayPrefs: Readonly<ChartDisplayPrefs> = {
  mvTrade: true,
  mvDividend: true,
  quoteTrade: true,
}

export function normalizeChartDisplayPrefs(stored: unknown): ChartDisplayPrefs {
  const known = Object(stored) as Record<string, unknown>
  const read = (key: keyof ChartDisplayPrefs) =>
    typeof known[key] === 'boolean' ? known[key] : defaultChartDisplayPrefs[key]
  return { mvTrade: read('mvTrade'), mvDividend: read('mvDividend'), quoteTrade: read('quoteTrade') }
}

export function readChartDisplayPrefs(): ChartDisplayPrefs {
  try {
    return normalizeChartDisplayPrefs(storage.get('chart_display_prefs'))
  } catch {
    return { ...defaultChartDisplayPrefs }
  }
}
