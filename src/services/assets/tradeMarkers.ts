import { readFigure } from '@/api/numbers'
import { dayOfTrade } from '@/services/trades/recordDates'
import { isBaselineType, isCashDividend } from '@/services/trades/tradeRow'
import { storage } from '@/utils/storage'
import { amountOfTrade, isReinvested, isTrade, type Trade } from './assetTrades'

/** The markers for transactions in an asset's charts, at most one per day. */

export interface TradeMarker {
  /** The index of the day in the chart's data. */
  idx: number
  date: string
  kind: 'trade' | 'calibration' | 'dividend'
  /** If there were purchases and sales on a day, the larger total counts. */
  direction?: 'buy' | 'sell'
  txs: Trade[]
}

export function tradesByDay(trades: Trade[]): Map<string, Trade[]> {
  const days = new Map<string, Trade[]>()
  for (const trade of trades) {
    const day = dayOfTrade(trade)
    const tradesOfDay = days.get(day)
    if (tradesOfDay) tradesOfDay.push(trade)
    else if (day) days.set(day, [trade])
  }
  return days
}

const isCorrection = ({ type }: Trade) => isBaselineType(type) || type === 'adjustment'

function netDirection(trades: Trade[], amountOf = amountOfTrade): 'buy' | 'sell' {
  const sum = (type: string) =>
    trades.reduce((total, trade) => total + (trade.type === type ? (readFigure(amountOf(trade)) ?? 0) : 0), 0)
  return sum('buy') >= sum('sell') ? 'buy' : 'sell'
}

/**
 * On each day, the user's corrections take precedence over trades, and trades over cash dividends. Days without
 * holdings have no marker.
 */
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
    const corrections = group.filter(isCorrection)
    if (corrections.length) return [{ ...mark, kind: 'calibration', txs: corrections }]
    const trades = group.filter(isTrade)
    if (trades.length) {
      return [{ ...mark, kind: 'trade', direction: netDirection(trades, amountOf), txs: trades }]
    }
    const dividends = group.filter(isCashDividend)
    return dividends.length ? [{ ...mark, kind: 'dividend', txs: dividends }] : []
  })
}

/** The marker of a day in the price chart: a trade, or else a reinvested dividend. */
export function priceMark(group: Trade[] | undefined): 'buy' | 'sell' | 'reinvest' | undefined {
  const trades = group?.filter(isTrade) ?? []
  if (trades.length) return netDirection(trades)
  return group?.some(isReinvested) ? 'reinvest' : undefined
}

/** The markers that the user wants to see, for all assets. */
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
  const prefs = Object(stored) as Record<string, unknown>
  const read = (key: keyof ChartDisplayPrefs) =>
    typeof prefs[key] === 'boolean' ? prefs[key] : defaultChartDisplayPrefs[key]
  return { mvTrade: read('mvTrade'), mvDividend: read('mvDividend'), quoteTrade: read('quoteTrade') }
}

export function readChartDisplayPrefs(): ChartDisplayPrefs {
  try {
    return normalizeChartDisplayPrefs(storage.get('chart_display_prefs'))
  } catch {
    return { ...defaultChartDisplayPrefs }
  }
}
