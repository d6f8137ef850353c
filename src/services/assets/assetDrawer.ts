import type { Asset } from '@/api/assets'
import { daysBetween } from '@/api/days'
import type { PriceAnchor } from '@/api/market'
import { isClose, readFigure, round } from '@/api/numbers'
import {
  getAssetDisplayCurrency,
  getOriginalCurrency,
  latestPrice,
  pickMoney,
} from '@/services/assets/holdingMoney'
import { getAssetUnit, getQuantityDecimals } from '@/services/assets/holdingUnits'
import { getAnchorStatusText, type AnchorStatus } from '@/services/market/priceAnchors'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, isGiven, signClass, type SignClass } from '@/utils/figures'
import {
  formatAmount,
  formatDateTag,
  formatHoldingDays,
  formatSignedMoney,
  formatTrimmedNumber,
  monthDayOf,
} from '@/utils/format'
import { statusTag } from './assetCardView'
import { getCustomAssetFormLabel } from './customAssetForms'
import { formatYield7d, formatYieldPer10k, isMoneyMarketFund } from './moneyMarketFund'

/** The texts in a holding's detail drawer. The component only draws and masks them. */

export type HelpTopic = 'position' | 'cumulative' | 'cost' | 'days' | 'price'

export interface Figure {
  text: string
  tone?: SignClass | AnchorStatus['className']
  /** Masked if the user hides amounts. */
  masked?: boolean
  quiet?: boolean
  /** A help icon explains why the figure is missing. */
  help?: 'cost'
}

export interface DrawerRow {
  key: string
  label: string
  help?: HelpTopic
  figures: Figure[]
  /** How reliable the figure is. */
  tag?: { text: string; tone: string; opensCalibration: boolean }
  parts?: { label: string; figure: Figure }[]
  /** A longer text that the user wrote, below the label. */
  note?: string
  /**
   * "form": tapping the figure opens the list of asset types; "settings": the settings that make a missing figure
   * available.
   */
  opens?: 'form' | 'settings'
}

const missing: Figure = { text: '--', quiet: true }

function signed(value: unknown, currency: string | null | undefined): Figure {
  const text = formatSignedMoney(value as number, getCurrencySymbol(currency))
  return { text, tone: signClass(value), masked: true }
}

const rate = (value: unknown): Figure[] =>
  value === null || value === undefined
    ? []
    : [{ text: `(${formatSignedPercent(value) || '--'})`, tone: signClass(value) }]

const withoutMissing = (rows: (DrawerRow | false | undefined)[]) =>
  rows.filter((row): row is DrawerRow => Boolean(row))

const cleared = (item: Asset) => item.is_cleared === true

/** Splits a profit into the parts caused by the price and by the exchange rate, in the display currency. */
function currencySplit(item: Asset, key: string, assetPnl?: number | null, fxPnl?: number | null) {
  const asset = readFigure(assetPnl)
  const fx = readFigure(fxPnl)
  if (asset === undefined || fx === undefined) return undefined
  // An amount that rounds to 0 is neither a gain nor a loss.
  const money = (value: number) => ({
    ...signed(value, item.display_currency),
    tone: signClass(round(value, 2)),
  })
  return {
    key,
    label: '',
    figures: [],
    parts: [
      { label: '≈', figure: money(asset + fx) },
      { label: '资产表现', figure: money(asset) },
      { label: '汇率损益', figure: money(fx) },
    ],
  }
}

function dailyRow(item: Asset): DrawerRow {
  const ownCurrency = getOriginalCurrency(item)
  const usesOwn = !item.is_hk_connect && ownCurrency !== 'CNY' && isGiven(item.holding_pnl_original)
  const figure = usesOwn ? signed(item.holding_pnl_original, ownCurrency) : signed(item.holding_pnl, 'CNY')
  return { key: 'daily', label: '每日收益', figures: [figure, ...rate(item.holding_pnl_rate)] }
}

function positionRow(item: Asset): DrawerRow {
  const row = { key: 'position', label: '持仓收益', help: 'position' } as const
  if (!item.cost_price_status) return { ...row, figures: [missing] }
  const currency = item.position_currency || 'CNY'
  const isFree = readFigure(item.original_cost_price) === 0
  const unrated: Figure[] = isFree ? [{ text: '(--)', quiet: true, help: 'cost' }] : []
  const profit = readFigure(item.position_pnl)
  const dividend = readFigure(item.cumulative_cash_dividend) ?? 0
  return {
    ...row,
    figures: [
      signed(item.position_pnl, currency),
      ...(isGiven(item.position_pnl_rate) ? rate(item.position_pnl_rate) : unrated),
    ],
    parts:
      profit !== undefined && dividend > 0
        ? [
            {
              label: '含现金分红',
              figure: {
                text: getCurrencySymbol(currency) + formatAmount(dividend),
                tone: 'up',
                masked: true,
              },
            },
            { label: '浮动盈亏', figure: signed(profit - dividend, currency) },
          ]
        : undefined,
  }
}

const tagTones: Record<string, string> = {
  calibrated: 'success',
  need_calibration: 'danger',
  manual: 'quiet',
}

function cumulativeTag(item: Asset): DrawerRow['tag'] {
  const status = item.cumulative_pnl_status
  if (!status) return { text: '未设置', tone: 'quiet', opensCalibration: true }
  if (status === 'estimated') return undefined
  const { text } = statusTag(status, item.cumulative_pnl_last_anchor_date)
  return {
    text,
    tone: tagTones[status] ?? 'plain',
    opensCalibration: status !== 'pending' && status !== 'running',
  }
}

/** The part of the cumulative profit that comes from sales and dividends. */
function soldParts(item: Asset, total: unknown, currency: string): DrawerRow['parts'] {
  const sum = readFigure(total)
  if (sum === undefined || item.cumulative_pnl_status !== 'estimated') return undefined
  // Holdings through Hong Kong Connect are shown in CNY, but the dividends are in `position_currency`.
  const isForeign = item.is_hk_connect && item.position_currency !== 'CNY'
  const toShown = isForeign ? readFigure(item.exchange_rate) || 1 : 1
  const dividend = (readFigure(item.cumulative_cash_dividend) ?? 0) * toShown
  if (!readFigure(item.quantity)) {
    if (dividend <= 0.005) return undefined
    const paid: Figure = {
      text: getCurrencySymbol(currency) + formatAmount(dividend),
      tone: 'up',
      masked: true,
    }
    const sold = { label: '买卖落袋', figure: signed(sum - dividend, currency) }
    return [{ label: '其中 分红', figure: paid }, ...(item.has_sell_tx === false ? [] : [sold])]
  }
  const position = positionInShownCurrency(item)
  if (item.has_sell_tx === false || position === undefined || isClose(sum, position)) return undefined
  return [{ label: '含已卖出落袋', figure: signed(sum - position, currency) }]
}

/** The position profit in the currency of the cumulative profit, so that they can be compared. */
function positionInShownCurrency(item: Asset): number | undefined {
  const isShownInCny = getAssetDisplayCurrency(item) === 'CNY'
  const cny = readFigure(item.position_pnl_cny)
  return isShownInCny && cny !== undefined ? cny : readFigure(item.position_pnl)
}

function cumulativeRow(item: Asset): DrawerRow {
  const { amount, currency } = pickMoney(item, item.cumulative_pnl_original, item.cumulative_pnl)
  return {
    key: 'cumulative',
    label: '累计收益',
    help: 'cumulative',
    figures: [item.cumulative_pnl_status ? signed(amount, currency) : missing],
    tag: cumulativeTag(item),
    parts: soldParts(item, amount, currency),
  }
}

function xirrRow(item: Asset): DrawerRow {
  const row = { key: 'xirr', label: '年化收益' }
  if (!isGiven(item.xirr)) return { ...row, figures: [{ text: '暂不可算', quiet: true }], opens: 'settings' }
  return {
    ...row,
    figures: [{ text: formatSignedPercent(item.xirr) || '--', tone: signClass(item.xirr), masked: true }],
  }
}

export function profitSection(item: Asset, { showsExchangeParts = true } = {}): DrawerRow[] {
  const isFundOfMoney = isMoneyMarketFund(item)
  const split = (...parts: Parameters<typeof currencySplit>) => showsExchangeParts && currencySplit(...parts)
  return withoutMissing([
    !cleared(item) && dailyRow(item),
    split(item, 'daily-split', item.asset_pnl, item.fx_pnl),
    !cleared(item) && !isFundOfMoney && positionRow(item),
    split(item, 'position-split', item.position_asset_pnl, item.position_fx_pnl),
    !isFundOfMoney && cumulativeRow(item),
    split(item, 'cumulative-split', item.cumulative_asset_pnl, item.cumulative_fx_pnl),
    Boolean(item.xirr_enabled) && !isFundOfMoney && xirrRow(item),
  ])
}

function price(value: unknown, currency: string | null | undefined): Figure {
  const figure = readFigure(value)
  if (figure === undefined) return missing
  return { text: getCurrencySymbol(currency) + figure.toFixed(4), masked: true }
}

export function costSection(item: Asset): DrawerRow[] {
  const priceDay: Figure[] = item.price_date ? [{ text: formatDateTag(item.price_date), quiet: true }] : []
  if (isMoneyMarketFund(item)) {
    return [
      { key: 'per10k', label: '万份收益', figures: [{ text: formatYieldPer10k(item.yield_per_10k) }] },
      { key: '7d', label: '七日年化', figures: [{ text: formatYield7d(item.yield_7d) }, ...priceDay] },
    ]
  }
  const ownCurrency = getOriginalCurrency(item)
  const { price: latest, currency } = latestPrice(item)
  const costDay: Figure[] = item.cost_price_date
    ? [{ text: `(${monthDayOf(item.cost_price_date)})`, quiet: true }]
    : []
  return withoutMissing([
    !cleared(item) && {
      key: 'cost',
      label: '单位成本',
      help: 'cost',
      figures: [
        price(item.original_cost_price, ownCurrency),
        ...(isGiven(item.original_cost_price) ? costDay : []),
      ],
    },
    { key: 'price', label: '最新价格', help: 'price', figures: [price(latest, currency), ...priceDay] },
  ])
}

export function anchorSection(item: Asset, anchors: PriceAnchor[]): DrawerRow[] {
  return anchors.map((anchor) => {
    const status = getAnchorStatusText(anchor.direction, anchor.deviation_pct)
    return {
      key: anchor.id,
      label: anchor.direction === 'buy' ? '买入锚点' : '卖出锚点',
      figures: [
        price(anchor.anchor_price, item.original_currency || anchor.original_currency),
        { text: status.text, tone: status.className },
      ],
    }
  })
}

/** The time until a date, e.g. "还有 1 个月 15 天"; empty for an invalid date. */
export function countdownText(date: string | null | undefined, today: string): string {
  const remainingDays = daysBetween(today, date ?? '')
  if (Number.isNaN(remainingDays)) return ''
  if (remainingDays === 0) return '今天到期'
  const distance = Math.abs(remainingDays)
  const years = Math.floor(distance / 365)
  const months = Math.floor((distance - 365 * years) / 30)
  const days = distance - 365 * years - 30 * months
  const parts = [
    years > 0 && `${years} 年`,
    months > 0 && `${months} 个月`,
    (distance < 30 || (years === 0 && days > 0)) && `${days} 天`,
  ]
  return [remainingDays < 0 ? '已过' : '还有', ...parts.filter(Boolean)].join(' ')
}

function valueRow(item: Asset): DrawerRow {
  const { amount, currency } = pickMoney(item, item.original_amount, item.amount)
  const shown = item.display_currency || 'CNY'
  const other = isGiven(item.display_amount)
    ? { value: item.display_amount, currency: shown }
    : { value: item.amount, currency: 'CNY' }
  const approximate = shown !== currency && other.currency !== currency
  return {
    key: 'worth',
    label: '持有金额',
    figures: [
      { text: getCurrencySymbol(currency) + formatAmount(amount), masked: true },
      ...(approximate
        ? [
            {
              text: `≈ ${getCurrencySymbol(other.currency)}${formatAmount(other.value)}`,
              masked: true,
              quiet: true,
            },
          ]
        : []),
    ],
  }
}

export function holdingSection(item: Asset, today: string): DrawerRow[] {
  const row = (key: string, label: string, text: string | null | undefined, more: Partial<DrawerRow> = {}) =>
    Boolean(text) && { key, label, figures: [{ text: text! }], ...more }
  if (cleared(item)) {
    return withoutMissing([
      { key: 'cleared', label: '清仓日期', figures: [{ text: item.cleared_date || '无交易记录' }] },
      row('days', '持有时间', formatHoldingDays(item.cleared_holding_days)),
    ])
  }
  const quantity = formatTrimmedNumber(item.quantity ?? 0, getQuantityDecimals(item.type))
  return withoutMissing([
    valueRow(item),
    Boolean(item.is_custom) && {
      key: 'form',
      label: '资产类型',
      figures: [{ text: getCustomAssetFormLabel(item.custom_asset_form) || '未设置' }],
      opens: 'form',
    },
    (!item.is_custom || (readFigure(item.quantity) ?? 0) > 0) && {
      key: 'quantity',
      label: `持有${getAssetUnit(item.type, item.unit).name}`,
      figures: [{ text: quantity, masked: true }],
    },
    Boolean(item.description) && {
      key: 'description',
      label: '备注',
      figures: [],
      note: item.description!,
    },
    Boolean(item.is_custom) && row('maturity', '到期日', item.custom_maturity_date),
    Boolean(item.is_custom) && row('countdown', '距到期', countdownText(item.custom_maturity_date, today)),
    !item.is_custom &&
      (item.holding_days ?? 0) > 0 &&
      row('days', '持有时间', formatHoldingDays(item.holding_days), { help: 'days' }),
    Boolean(item.ratioStr) && {
      key: 'share',
      label: '组合占比',
      figures: [{ text: item.ratioStr!, masked: true }],
    },
  ])
}

export const sectionTitles = {
  cost: (item: Asset) => (cleared(item) ? '最新行情' : isMoneyMarketFund(item) ? '行情指标' : '成本与估值'),
  holdings: (item: Asset) => (cleared(item) ? '清仓信息' : item.is_custom ? '资产信息' : '持仓信息'),
}

/** The texts behind the help icons. */
export function helpText(
  topic: Exclude<HelpTopic, 'price'>,
  item: Asset,
): { title: string; content: string } {
  const paragraphs = {
    position: [
      '持仓收益 = 浮动盈亏 + 现金分红',
      '· 浮动盈亏：现价高于成本的部分，即：市值-成本。因为还没卖出，所以还会随价格继续变动。',
      '需要注意的是：一些平台的持仓收益口径可能不包含现金分红，仅包括浮动盈亏。',
    ],
    cumulative: [
      '累计收益 = 持仓收益（含现金分红） + 已卖出落袋部分。',
      '· 持仓收益：还拿在手上的这部分赚的钱。\n· 已卖出落袋：卖掉的那部分已经到手的收益。',
      '所以还没卖过的资产，持仓收益和累计收益是一样的；卖过之后，累计收益会比持仓收益多出一块。',
    ],
    cost: [
      '你手上这部分持仓，每份平均花了多少钱。',
      '单位成本 = 累计买入投入（含手续费）÷ 累计持仓份额',
      '只算你实际投进去的钱：收到的现金分红、卖出赚到的钱都不会从成本里扣掉。这种成本算法一般称为移动加权平均（MWAC）。有些平台会把这两项扣掉，所以它们的成本价通常更低，卖得多时甚至显示负数，这种一般称为「摊薄成本价」，也称保本价。',
    ],
    days: [
      '持有时间 = 该资产最早一笔交易日距今的天数（自动换算为 X 年 X 个月 或 X 天）。',
      ...(item.first_tx_date ? [`该资产最早的一笔交易：${item.first_tx_date}。`] : []),
      '最早一笔交易含买入/卖出/校准及简易补录交易，取日期最早的一笔为起始。',
      '若最早一笔不是真实的买入交易（如快照、校准方式录入，或历史交易不完整），该时长可能与真实持仓时段不完全一致，仅供参考。',
    ],
  }
  const titles = { position: '持仓收益', cumulative: '累计收益', cost: '单位成本', days: '持有时间' }
  return { title: titles[topic], content: paragraphs[topic].join('\n\n') }
}
