import type { Asset, AssetChange } from '@/api/assets'
import { readCorrection } from '@/api/corrections'
import { readFigure } from '@/api/numbers'
import type { TransactionPreviewResult } from '@/api/trades'
import { formatAmount, getTodayString } from '@/utils/format'
import { numberOrZero, readProfit } from '@/utils/numberInput'
import type { PreviewRow } from './transactionPreview'

/** A transfer to or from a custom asset, or a correction of its value. */

export type CustomTradeType = 'buy' | 'sell' | 'adjustment'

export const customTradeLabels: Record<CustomTradeType, string> = {
  buy: '转入',
  sell: '转出',
  adjustment: '修正',
}

/** In the asset's currency. */
export function currentValueOf(asset: Pick<Asset, 'original_amount' | 'amount'>): number {
  return numberOrZero(asset.original_amount) || numberOrZero(asset.amount)
}

export interface CustomTradeForm {
  type: CustomTradeType
  originalAmount: string
  fee: string
  holdingPnl: string
  holdingLoss: boolean
  cumulativePnl: string
  cumulativeLoss: boolean
}

/** The label of the first field with an invalid number. */
export function malformedCustomField(form: CustomTradeForm): string | undefined {
  const isCorrection = form.type === 'adjustment'
  const fields: [string, string][] = isCorrection
    ? [
        ['最新总资产', form.originalAmount],
        ['持仓收益', form.holdingPnl],
        ['累计收益', form.cumulativePnl],
      ]
    : [
        ['金额', form.originalAmount],
        ['手续费', form.fee],
      ]
  return fields.find(([, text]) => text.trim() !== '' && !/^(\d+\.?\d*|\.\d+)$/.test(text.trim()))?.[0]
}

/** The profit figures entered with a correction; undefined if there are none. */
export function profitPatch(form: CustomTradeForm): AssetChange | undefined {
  const holding = readProfit(form.holdingPnl, form.holdingLoss)
  const cumulative = readProfit(form.cumulativePnl, form.cumulativeLoss)
  if (form.type !== 'adjustment' || (holding === undefined && cumulative === undefined)) return undefined
  return {
    ...(holding !== undefined && { manual_holding_pnl_original: holding }),
    ...(cumulative !== undefined && { cumulative_pnl_original: cumulative }),
  }
}

/** The rows of the preview, with the asset's value before and after. */
export function customPreviewRows(
  type: CustomTradeType,
  asset: Asset,
  preview: TransactionPreviewResult,
  symbol: string,
): { trade: PreviewRow[]; total: PreviewRow } {
  const money = (value: unknown) => symbol + formatAmount(readFigure(value))
  const current = numberOrZero(asset.original_amount ?? asset.amount)
  const amount = numberOrZero(preview.original_amount ?? preview.amount)
  const fee = numberOrZero(preview.original_fee ?? preview.fee)
  const { total = current + amount, note } = readCorrection(preview.remark)
  const after = { buy: current + amount - fee, sell: current - amount, adjustment: current + amount }[type]
  // By how much a correction, which can be dated in the past, changes today's value.
  const change = type === 'adjustment' ? amount : 0

  const trade: PreviewRow[] = [
    { label: '类型', text: customTradeLabels[type] },
    { label: '日期', text: preview.date ?? '' },
  ]
  if (type === 'adjustment') {
    trade.push(
      { label: '当前金额', text: money(current), held: true },
      { label: '修正后总资产', text: money(total) },
      {
        label: '变动金额',
        text: `${change >= 0 ? '+' : ''}${money(change)}`,
        tone: change >= 0 ? 'up' : 'down',
        held: true,
      },
    )
  } else trade.push({ label: `${customTradeLabels[type]}金额`, text: money(Math.abs(amount)) })
  if (fee > 0) trade.push({ label: '手续费', text: money(fee) })
  if (note) trade.push({ label: '备注', text: note })
  const day = (preview.date ?? '').slice(0, 10)
  const since = day > getTodayString() ? `${day} 起计入` : undefined
  return {
    trade,
    total: { label: '总资产', text: `${money(current)} → ${money(after)}`, note: since, held: true },
  }
}
