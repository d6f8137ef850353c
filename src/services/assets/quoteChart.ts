import type { Caliber, QuoteDay, QuoteHistory } from '@/api/assetHistory'
import type { Asset } from '@/api/assets'
import type { TimeRange } from '@/api/charts'
import { readFigure } from '@/api/numbers'
import { verticalGradient } from '@/services/charts/chartColors'
import type { ChartHelpContent } from '@/services/charts/chartHelp'
import { buildExtremeMarkPoint, getLineSmooth, normalizeDateKeys } from '@/services/charts/charts'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, isGiven, signClass, type SignClass } from '@/utils/figures'
import { formatGroupedPrice, formatPrice } from '@/utils/format'
import { withoutBaselines, type Trade } from './assetTrades'
import { assetRangeOptions, getCalendarRangeStart, sliceSeriesByRange } from './chartRange'
import {
  boundsAround,
  costLineAt,
  extremesOf,
  longLine,
  markColors,
  readingTooltip,
  tradeNotes,
  type ChartLook,
  type DrawnChart,
} from './historyChart'
import { getAssetDisplayCurrency } from './holdingMoney'
import { priceMark, tradesByDay } from './tradeMarkers'

/** The chart of an asset's price, with the user's trades and cost. */

interface PriceBasis {
  title: string
  options: { value: Caliber; label: string }[]
  /** The label for the group of options. */
  name: string
}

const bases: Record<'gold' | 'fund' | 'other', PriceBasis> = {
  gold: { title: '金价走势', name: '金价口径', options: [{ value: 'nav', label: '最新金价' }] },
  fund: {
    title: '净值表现',
    name: '净值口径',
    options: [
      { value: 'nav', label: '单位净值' },
      { value: 'acc_nav', label: '累计净值' },
    ],
  },
  other: {
    title: '价格走势',
    name: '价格口径',
    options: [
      { value: 'qfq', label: '前复权' },
      { value: 'nav', label: '不复权' },
    ],
  },
}
const classOf = ({ caliber }: QuoteHistory): keyof typeof bases => {
  const name = caliber?.asset_class || 'fund'
  return name === 'gold' ? 'gold' : name === 'fund' ? 'fund' : 'other'
}
export const priceBasis = (history: QuoteHistory) => bases[classOf(history)]
export const standardCaliber = (history: QuoteHistory): Caliber => history.caliber?.default ?? 'nav'

const isAdjusted = (caliber: Caliber) => caliber !== 'nav'

export interface QuoteChart {
  /** By how much the price changed in the displayed range. */
  change?: { range: string; text: string; tone: SignClass }
  extremes: { label: string; date: string; text: string }[]
  /** The unit cost, masked if the user hides amounts. */
  cost?: string
  /** Whether the cost can be compared with this type of price. */
  takesCost: boolean
  chart?: DrawnChart
  truncated?: string
}

const yearSpans: Partial<Record<TimeRange, number>> = {
  '1m': 1 / 12,
  '3m': 0.25,
  '6m': 0.5,
  '1y': 1,
  ytd: 1,
  '2y': 2,
  '3y': 3,
  '5y': 5,
  '10y': 10,
  all: Infinity,
}

interface ShownQuotes {
  asset: Asset
  history: QuoteHistory
  trades: Trade[]
  range: TimeRange
  caliber: Caliber
  showsCost: boolean
  showsTrades: boolean
}

/** The values of the chart's line; null on days without this type of price. */
interface PriceLine {
  dates: string[]
  values: (number | null)[]
  points: { value: number; date: string }[]
}

function priceLine(slice: QuoteDay[], caliber: Caliber): PriceLine {
  const valueOf = (row: QuoteDay) => readFigure(isAdjusted(caliber) ? row.adj_price : row.price)
  const rows = isAdjusted(caliber) ? slice.filter((row) => valueOf(row) !== undefined) : slice
  const dates = normalizeDateKeys(rows)
  const values = rows.map((row) => valueOf(row) ?? null)
  const points = values.flatMap((value, index) => (value === null ? [] : [{ value, date: dates[index]! }]))
  return { dates, values, points }
}

interface UnitCost {
  value: number
  text: string
}

function unitCostOf({ cost_line: line }: QuoteHistory): UnitCost | undefined {
  if (!line || !Number.isFinite(line.value)) return undefined
  return { value: line.value, text: getCurrencySymbol(line.currency) + formatGroupedPrice(line.value) }
}

export function quoteChart(shown: ShownQuotes, look: ChartLook): QuoteChart {
  const { asset, history, range, caliber } = shown
  const { quotes, cost_line: line, caliber: caliberOfHistory } = history
  const slice = sliceSeriesByRange(quotes, range, quotes.at(-1)?.date)
  const prices = priceLine(slice, caliber)
  const isLine = prices.dates.length > 1
  const cost = unitCostOf(history)
  const takesCost = cost !== undefined && (line?.calibers ?? []).includes(caliber)
  const windowYears = caliberOfHistory?.window_years || 5
  const isCut = caliberOfHistory?.truncated && (yearSpans[range] ?? 0) > windowYears
  const extremes = isLine ? extremesOf(prices.points) : []
  const symbol = getCurrencySymbol(asset.original_currency)
  return {
    change: isLine ? { range: spanName(range, quotes), ...changeText(slice, prices) } : undefined,
    extremes: extremes.map(({ value, ...extreme }) => ({ ...extreme, text: symbol + formatPrice(value) })),
    cost: cost?.text,
    takesCost,
    chart: prices.points.length
      ? drawQuotes(shown, prices, takesCost && shown.showsCost ? cost : undefined, look)
      : undefined,
    truncated: isCut ? `更早的数据不完整，仅展示近 ${windowYears} 年` : undefined,
  }
}

/** The name of the displayed range; "全部区间" if it starts before the first price. */
function spanName(range: TimeRange, quotes: QuoteDay[]): string {
  const start = getCalendarRangeStart(range, quotes.at(-1)?.date ?? '')
  if (!start || (quotes[0]?.date ?? '') > start) return '全部区间'
  return assetRangeOptions.find(({ value }) => value === range)?.label ?? '区间'
}

function changeText(slice: QuoteDay[], prices: PriceLine): { text: string; tone: SignClass } {
  const change = changeWithin(slice, prices)
  const text = change === undefined ? '--' : change === 0 ? '+0.00%' : formatSignedPercent(change)
  return { text, tone: signClass(change) }
}

/** The change in percent, by adjusted prices if available. */
function changeWithin(slice: QuoteDay[], { points }: PriceLine): number | undefined {
  if (!slice.some(({ perf_price }) => isGiven(perf_price))) return undefined
  const percentChange = (from: number | undefined, to: number | undefined) =>
    from && to !== undefined ? ((to - from) / from) * 100 : undefined
  return (
    percentChange(readFigure(slice[0]?.perf_price), readFigure(slice.at(-1)?.perf_price)) ??
    percentChange(points[0]?.value, points.at(-1)?.value) ??
    0
  )
}

function drawQuotes(
  { asset, trades, caliber, showsTrades }: ShownQuotes,
  { dates, values, points }: PriceLine,
  cost: UnitCost | undefined,
  { isDark, mask }: ChartLook,
): DrawnChart {
  const days = tradesByDay(withoutBaselines(trades))
  const currency = getAssetDisplayCurrency(asset)
  const symbol = getCurrencySymbol(asset.original_currency)
  const extremes = buildExtremeMarkPoint(isDark)
  const marks = dates.flatMap((date, index) => {
    const mark = priceMark(days.get(date))
    return mark && values[index] !== null ? [markAt([index, values[index]!], mark, isDark)] : []
  })
  return {
    data: {
      categories: dates,
      series: [
        {
          name: '净值',
          data: values,
          connectNulls: true,
          symbol: 'none',
          smooth: getLineSmooth(dates.length),
          ...longLine(dates.length),
          lineStyle: { color: '#0052D9', width: 2 },
          itemStyle: { color: '#0052D9' },
          areaStyle: {
            origin: 'start',
            color: verticalGradient('rgba(0, 82, 217, 0.12)', 'rgba(0, 82, 217, 0)'),
          },
          markPoint: {
            ...extremes,
            animation: false,
            // Trades can only be compared with actual prices, not with adjusted ones.
            data: [...extremes.data, ...(showsTrades && !isAdjusted(caliber) ? marks : [])],
          },
          ...(cost && { markLine: costLineAt(cost.value, mask(cost.text)) }),
        },
      ],
    },
    options: {
      yAxis: { scale: true, ...(cost && boundsAround([...points.map(({ value }) => value), cost.value])) },
      tooltip: readingTooltip(dates, (index) => {
        const value = values[index]
        const text = value == null ? '暂无数据' : `净值 ${symbol}${formatPrice(value)}`
        return [text, ...tradeNotes(days.get(dates[index] ?? ''), currency, mask)]
      }),
    },
  }
}

/** Reinvested dividends are marked with a ring. */
function markAt(coord: [number, number], mark: 'buy' | 'sell' | 'reinvest', isDark: boolean) {
  const itemStyle =
    mark === 'reinvest'
      ? { color: markColors.ground(isDark), borderColor: markColors.buy, borderWidth: 2 }
      : { color: markColors[mark], borderColor: '#FFFFFF', borderWidth: 1 }
  return { coord, symbol: 'circle', symbolSize: 7, itemStyle }
}

export function quoteHelp(history: QuoteHistory, costText?: string): ChartHelpContent {
  const kind = classOf(history)
  const raw = kind === 'fund' ? '单位净值' : '不复权'
  const marks = {
    gold: [],
    fund: [
      '买卖点只在「单位净值」口径下标出 —— 那是你的实际成交价；换到「累计净值」后，各笔高低已被分红抵消、无法比对',
    ],
    other: [
      '买卖点只在「不复权」口径下标出 —— 那是你的实际成交价；换到「前复权」后，各笔高低已被复权系数抵消、无法比对',
    ],
  }
  const calibers = {
    gold: [
      '最新金价 = 上海黄金交易所 Au99.99 现货价（市场俗称「黄金9999」，人民币/克），是黄金的实时计价基准',
      '黄金不产生分红、不拆分，没有复权/净值口径之分，直接以真实金价绘制曲线',
      '金价按"元/克"计价，与你的持仓克数相乘即为市值',
    ],
    fund: [
      '单位净值 = 每份的实际净值（分红后会下降）—— 默认口径，成本线与买卖点只在这个口径下出现',
      '累计净值 = 单位净值 + 累计每份分红 —— 切到它看含分红的长期趋势形状',
      '两者相差多少，取决于这只基金历史分过多少红',
    ],
    other: [
      '前复权 = 以今天为基准还原历史价格，抹平分红/除权造成的跳变 —— 默认用它看真实涨跌趋势',
      '不复权 = 当时的实际交易价格 —— 可以直接和你的买入价、成本线对照',
      '两者相差多少，取决于这只资产历史分过多少红',
    ],
  }
  const { title, name } = bases[kind]
  return {
    title: `${title}说明`,
    sections: [
      {
        icon: '📈',
        name: '图表元素',
        items: [
          '实心红点表示当日有买入，实心绿点表示当日有卖出',
          ...(kind === 'gold' ? [] : ['空心红点表示当日有红利再投', '现金分红不改变份额，不在图上标点']),
          '橙色上三角表示区间内最高点，青色下三角表示区间内最低点，与上方洞察行的两张卡片一一对应',
          ...marks[kind],
          `长按或拖动曲线到对应日期，可查看当日${kind === 'gold' ? '金价' : '净值'}与交易明细`,
        ],
      },
      { icon: '🔀', name, items: calibers[kind] },
      ...(costText
        ? [
            {
              icon: '📏',
              name: '成本线',
              items: [
                `成本 = 你的持仓单位成本（${costText}），开启后图中画一条橙色水平虚线`,
                '买卖点在成本线下方 = 那笔买得比你的成本低、在摊薄成本；在上方 = 在抬高成本',
                '判断这只资产赚没赚请看「持仓收益」—— 它按你的实际买卖和到账分红计算',
                kind === 'gold'
                  ? '金价为真实价（元/克）口径，成本线与你的买入价天然对齐'
                  : `只在「${raw}」口径下才画线：那是成交价的原始口径，成本线才能和你的买入价对上`,
                '用洞察行右侧的开关显示 / 隐藏，状态会记住（下次进来保持）',
              ],
            },
          ]
        : []),
    ],
  }
}
