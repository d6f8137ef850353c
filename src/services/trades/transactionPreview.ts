import type { Asset, ProfitStatus } from '@/api/assets'
import { readCorrection } from '@/api/corrections'
import { readFigure } from '@/api/numbers'
import type { TransactionPreviewResult } from '@/api/trades'
import { getAssetUnit, formatQuantity } from '@/services/assets/holdingUnits'
import { formatAmount, formatDateTag, formatSignedMoney } from '@/utils/format'

/** The texts of the preview: the transaction as the backend understood it, and its effects. */

type Tone = 'up' | 'down' | 'neutral'

export interface PreviewRow {
  label: string
  text: string
  /** Shown after the text, e.g. a change. */
  note?: string
  tone?: Tone
  /** Grey, for a missing choice or a hint. */
  muted?: boolean
  /** A figure of the holding, not typed by the user, so it is masked if amounts are hidden. */
  held?: boolean
  /** How reliable the figure is, shown beside the label. */
  status?: ProfitStatus
}

export interface PreviewInput {
  preview: TransactionPreviewResult
  type: string
  asset: Partial<Asset>
  /** The symbol of the displayed amounts. */
  symbol: string
  /** The symbol of the asset's currency. */
  originalSymbol: string
  needCalibration?: boolean
  /** An adjustment of units, whose cost can't be calculated. */
  isAdjustment?: boolean
  remark?: string
  linkedAssetName?: string
  cashBalanceChange?: string
  showLinkedAssetRow?: boolean
}

type Figure = number | string | null | undefined

const typeNames: Record<string, string> = { buy: '买入', sell: '卖出', dividend: '分红', adjustment: '修正' }
const isPresent = (value: Figure) => value !== null && value !== undefined
const money = (value: Figure) => formatAmount(readFigure(value))
const toneOf = (value: number): Tone => (value > 0 ? 'up' : value < 0 ? 'down' : 'neutral')

/** An amount with its symbol: in CNY for Hong Kong Connect, otherwise in the asset's currency. */
function pick({ asset, originalSymbol }: PreviewInput, cny: Figure, own: Figure) {
  const usesOwn = !asset.is_hk_connect && isPresent(own)
  return usesOwn ? { symbol: originalSymbol, value: own } : { symbol: '¥', value: cny ?? own }
}

export function previewWarning(input: PreviewInput) {
  const { preview, needCalibration = false, isAdjustment = false } = input
  const alert = preview.alert_type || ''
  if (!alert && !needCalibration && !isAdjustment) return undefined
  const isWarning = alert !== 'anchor_lock' && (isAdjustment || alert === 'adjustment')
  const canWait = needCalibration && !isAdjustment && alert !== 'anchor_lock' && alert !== 'same_day_anchor'
  return {
    tone: isWarning ? ('warning' as const) : ('info' as const),
    title: preview.alert_title || (isAdjustment ? '修正会触发待校准' : ''),
    text:
      preview.alert_content ||
      (isAdjustment
        ? '修正（份额调整）无法可靠推导成本基数。提交后成本与持仓收益将显示为空，直到你重新校准最新状态。'
        : ''),
    hint: canWait ? '你也可以先提交并返回，稍后再校准。' : '',
  }
}

export function offersCalibration({ preview, needCalibration, isAdjustment }: PreviewInput): boolean {
  const isAnchored = preview.alert_type === 'anchor_lock' || preview.alert_type === 'same_day_anchor'
  return !isAnchored && Boolean(needCalibration || isAdjustment)
}

export function tradeRows(input: PreviewInput): PreviewRow[] {
  const { preview, type, asset } = input
  const unit = getAssetUnit(asset.type, asset.unit).name
  const amount = pick(input, preview.amount, preview.original_amount)
  const fee = pick(input, preview.fee, preview.original_fee)
  const rows: PreviewRow[] = [
    { label: '类型', text: typeNames[type] ?? type },
    { label: '日期', text: preview.date ?? '' },
  ]
  if ('amount' in preview) rows.push({ label: '金额', text: amount.symbol + money(amount.value) })
  if ('quantity' in preview) rows.push({ label: unit, text: formatQuantity(preview.quantity, asset) })
  if (Number(preview.original_fee) || Number(preview.fee)) {
    rows.push({ label: '手续费', text: fee.symbol + money(fee.value) })
  }
  if (input.showLinkedAssetRow) {
    const name = input.linkedAssetName
    rows.push({ label: '关联资产', text: name || '未关联任何资产', muted: !name })
  }
  if (input.cashBalanceChange)
    rows.push({ label: '资金账户', text: input.cashBalanceChange, muted: true, held: true })
  if (type === 'adjustment' && asset.is_custom) {
    const change = readFigure(amount.value) ?? 0
    rows.push(
      { label: '修正后总资产', text: input.symbol + money(readCorrection(input.remark).total ?? 0) },
      {
        label: '变动金额',
        text: formatSignedMoney(change, amount.symbol),
        tone: change >= 0 ? 'up' : 'down',
        held: true,
      },
    )
  }
  return rows
}

export function holdingRows(input: PreviewInput): PreviewRow[] {
  const { preview, asset, originalSymbol } = input
  const change = readFigure(preview.delta_qty) ?? 0
  const changeText = `(${change > 0 ? '+' : ''}${formatQuantity(change, asset)})`
  const hasPrice = isPresent(preview.current_price)
  const before = pick(input, preview.before_amount, preview.original_before_amount)
  const after = pick(input, preview.after_amount, preview.original_after_amount)
  return [
    {
      label: getAssetUnit(asset.type, asset.unit).name,
      text: `${formatQuantity(preview.before_qty, asset)} → ${formatQuantity(preview.after_qty, asset)}`,
      note: change ? changeText : undefined,
      tone: toneOf(change),
      held: true,
    },
    {
      label: '最新价',
      text: hasPrice ? originalSymbol + formatAmount(readFigure(preview.current_price), 4) : '--',
      note: hasPrice ? formatDateTag(preview.price_date) : undefined,
      held: hasPrice,
    },
    {
      label: '当前市值',
      text: hasPrice ? `${before.symbol}${money(before.value)} → ${after.symbol}${money(after.value)}` : '--',
      held: true,
    },
  ]
}

export function profitRows({ preview }: PreviewInput): PreviewRow[] {
  const needsCalibration = preview.cost_status === 'need_calibration'
  const profit = readFigure(preview.position_pnl)
  const isKnown = !needsCalibration && profit !== undefined
  return [
    { label: '持仓成本', text: '', status: preview.cost_status ?? 'estimated' },
    { label: '累计收益', text: '', status: preview.cumulative_pnl_status ?? 'estimated' },
    {
      label: '持仓收益',
      text: isKnown ? `${profit >= 0 ? '+' : ''}${money(profit)}` : needsCalibration ? '--（待校准）' : '--',
      tone: isKnown ? toneOf(profit) : 'neutral',
      held: isKnown,
    },
  ]
}

export function previewStatusText(status: ProfitStatus): string {
  if (status === 'calibrated') return '已校准'
  return status === 'need_calibration' ? '待校准' : '估算值'
}
