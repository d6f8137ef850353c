import type { BalanceSheet, NetWorthPoint } from '@/api/liabilities'
import { readFigure } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount } from '@/utils/format'

/** A formatted amount with its sign. */
export interface ShownAmount {
  text: string
  isNegative: boolean
  /** The absolute amount, for the length of a bar. */
  size: number
}

function toShownAmount(amount: number | null | undefined, currency: string): ShownAmount {
  const value = readFigure(amount) ?? 0
  const size = Math.abs(value)
  return {
    text: `${value < 0 ? '-' : ''}${getCurrencySymbol(currency)}${formatAmount(size)}`,
    isNegative: value < 0,
    size,
  }
}

const isForeign = ({ display_currency }: BalanceSheet) => (display_currency || 'CNY') !== 'CNY'

export function balanceFigures(sheet: BalanceSheet) {
  const currency = sheet.display_currency || 'CNY'
  const pick = (cny: number, display: number | null | undefined) =>
    toShownAmount(isForeign(sheet) ? display : cny, currency)
  return {
    assets: pick(sheet.total_assets, sheet.display_total_assets),
    debts: pick(sheet.total_liability, sheet.display_total_liability),
    net: pick(sheet.net_worth, sheet.display_net_worth),
    ratio: readFigure(sheet.debt_ratio) === undefined ? '--' : `${sheet.debt_ratio}%`,
  }
}

export function structureRows(sheet: BalanceSheet) {
  const { liability_structure: items, total_liability: total, display_currency } = sheet
  return items.map(({ type, cny_amount, original_currency, original_amount, display_amount }) => {
    const display = isForeign(sheet) ? readFigure(display_amount) : undefined
    const own = original_currency ? readFigure(original_amount) : undefined
    const money =
      display !== undefined
        ? toShownAmount(display, display_currency)
        : own !== undefined
          ? toShownAmount(own, original_currency!)
          : toShownAmount(cny_amount, 'CNY')
    return { type, amount: money.text, share: total > 0 ? ((cny_amount / total) * 100).toFixed(1) : '0.0' }
  })
}

const rowsShown = 10

/** Selects ten days from the whole period, newest first. */
export function spreadPoints(points: NetWorthPoint[]): NetWorthPoint[] {
  if (points.length <= rowsShown) return points.toReversed()
  const step = (points.length - 1) / (rowsShown - 1)
  return Array.from({ length: rowsShown }, (_, row) => points[Math.round(points.length - 1 - row * step)]!)
}

export function trendRows(sheet: BalanceSheet, range: keyof BalanceSheet['trends']) {
  const display = sheet.display_currency
  const pick = (amount: number | null | undefined, own: number, currency: string) =>
    isForeign(sheet) && readFigure(amount) !== undefined
      ? toShownAmount(amount, display)
      : toShownAmount(own, currency)
  return spreadPoints(sheet.trends[range] ?? []).map((point) => ({
    date: range === '365d' ? point.date.slice(2) : point.date.slice(5),
    assets: pick(point.display_assets, point.assets, 'CNY'),
    debts: pick(point.display_liabilities, point.liabilities, sheet.liability_display_currency || 'CNY'),
    net: pick(point.display_net_worth, point.net_worth, 'CNY'),
  }))
}

export function trendExplanation(sheet: BalanceSheet): string {
  const { display_currency: display, liability_display_currency: ownCurrency = 'CNY' } = sheet
  if (isForeign(sheet)) {
    return `趋势表按你的主货币（${display}）汇总，每个数据点按当日历史汇率折算，汇率波动可能导致曲线起伏。`
  }
  if (ownCurrency !== 'CNY') {
    return `当前负债为单一外币（${ownCurrency}），趋势表按原币种展示。多币种场景下汇总为人民币。`
  }
  return '负债趋势按人民币汇总，汇率波动可能导致曲线起伏。'
}
