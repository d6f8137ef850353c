import type { Asset } from '@/api/assets'
import { readFigure, round } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, signClass, type SignClass } from '@/utils/figures'
import { formatHoldingDays, formatPrice, formatSignedMoney, monthDayOf } from '@/utils/format'
import { getTodayString } from '@/utils/serviceDay'
import { displayValueText, marketValueText } from './assetCardView'
import { getAssetDisplayCurrency, pickMoney } from './holdingMoney'
import { getAssetAliasOrName } from './holdingNames'
import { formatYield7d, formatYieldPer10k, isMoneyMarketFund } from './moneyMarketFund'

/** The texts at the top of an asset's page. */

export function assetNames(asset: Asset): { name: string; second?: string } {
  const name = getAssetAliasOrName(asset)
  return { name, second: asset.name && name !== asset.name ? asset.name : undefined }
}

export const heldFor = (asset: Asset) =>
  !asset.is_custom && readFigure(asset.holding_days) ? formatHoldingDays(asset.holding_days) : ''

export function clearedHint({ cleared_date }: Asset, lastDay: string | undefined): string {
  if (!cleared_date) return '当前无持仓，以下数据截至最后一次持仓'
  const chartHint = lastDay ? '，趋势图以最后一个持仓日为终点（如「近1月」= 清仓前最后一个月）' : ''
  return `已于 ${cleared_date} 清仓${chartHint}`
}

export interface OverviewFigure {
  label: string
  /** Masked if the user hides amounts. */
  text: string
  tone: SignClass
  /** The value in another currency; also masked. */
  converted?: string
  /** Below the figure: its rate or unit. Never masked. */
  sub?: { text: string; tone: SignClass }
  /** The figure is missing: the text says why, and opens the profit settings. */
  opensSettings?: boolean
}

const neutralFigure = (label: string, text: string, sub = ''): OverviewFigure => ({
  label,
  text,
  tone: 'neutral',
  sub: sub ? { text: sub, tone: 'neutral' } : undefined,
})

/** Names the day of the profit if it isn't today, as some prices are published a day late. */
const dayLabel = ({ effective_date: day }: Asset) =>
  !day || day === getTodayString() ? '今日收益' : `${monthDayOf(day)} 收益`

export function overviewFigures(asset: Asset): OverviewFigure[] {
  const value = { ...neutralFigure('持仓市值', marketValueText(asset)), converted: displayValueText(asset) }
  if (isMoneyMarketFund(asset)) {
    return [
      value,
      neutralFigure('万份收益', formatYieldPer10k(asset.yield_per_10k), '元 / 万份'),
      neutralFigure('七日年化', formatYield7d(asset.yield_7d), '近7日'),
    ]
  }
  const price = readFigure(asset.original_price)
  const symbol = getCurrencySymbol(asset.original_currency)
  const profit = (label: string, amount: unknown, currency: string, rate?: unknown): OverviewFigure => {
    const sub = formatSignedPercent(rate)
    return {
      label,
      text: formatSignedMoney(readFigure(amount), getCurrencySymbol(currency)),
      tone: signClass(amount),
      sub: sub ? { text: sub, tone: signClass(rate) } : undefined,
    }
  }
  const missing = (label: string, isOn = false): OverviewFigure => ({
    ...neutralFigure(label, isOn ? '暂不可算 ›' : '未开启 ›'),
    opensSettings: true,
  })
  const daily = pickMoney(asset, asset.holding_pnl_original, asset.holding_pnl)
  const total = pickMoney(asset, asset.cumulative_pnl_original, asset.cumulative_pnl)
  const xirr = formatSignedPercent(asset.xirr)
  return [
    value,
    neutralFigure('最新价格', price === undefined ? '--' : symbol + formatPrice(price)),
    asset.enable_cumulative_pnl ? profit('累计收益', total.amount, total.currency) : missing('累计收益'),
    asset.enable_cost_pnl
      ? profit(
          '持仓收益',
          asset.position_pnl,
          asset.position_currency || getAssetDisplayCurrency(asset),
          asset.position_pnl_rate,
        )
      : missing('持仓收益'),
    profit(dayLabel(asset), daily.amount, daily.currency, asset.holding_pnl_rate),
    asset.xirr_enabled && xirr
      ? { label: '年化收益', text: xirr, tone: signClass(asset.xirr) }
      : missing('年化收益', asset.xirr_enabled),
  ]
}

export interface ExchangeRow {
  label: string
  /** The profit, and its parts caused by the price and by the exchange rate. */
  figures: { text: string; tone: SignClass }[]
}

export function exchangeRows(asset: Asset): ExchangeRow[] {
  const symbol = getCurrencySymbol(asset.display_currency)
  const figure = (value: number) => ({
    text: formatSignedMoney(value, symbol),
    tone: signClass(round(value, 2)),
  })
  const rows: [label: string, price: unknown, rate: unknown][] = [
    [dayLabel(asset), asset.asset_pnl, asset.fx_pnl],
    ['持仓收益', asset.position_asset_pnl, asset.position_fx_pnl],
    ['累计收益', asset.cumulative_asset_pnl, asset.cumulative_fx_pnl],
  ]
  return rows.flatMap(([label, ...parts]) => {
    const [price, rate] = parts.map(readFigure)
    if (price === undefined || rate === undefined) return []
    return [{ label, figures: [price + rate, price, rate].map(figure) }]
  })
}
