import type { ProfitConfig, XirrConfig } from '@/api/assetHistory'
import type { Asset } from '@/api/assets'
import { readFigure } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, signClass, type SignClass } from '@/utils/figures'
import { formatSignedMoney, formatTrimmedNumber } from '@/utils/format'
import { getAssetDisplayCurrency, pickMoney } from './holdingMoney'

/** The texts for each profit figure on the settings page of an asset. */

export type ProfitKind = 'cost' | 'cumulative'

export const profitNames = {
  cost: { name: '持仓收益', basis: '成本基准' },
  cumulative: { name: '累计收益', basis: '累计收益基准' },
}

/** Why a figure can't be calculated, and what the user can do. */
export function profitGapMessage(
  kind: ProfitKind,
  { tx_reason, tx_missing_qty: missing }: ProfitConfig,
): string {
  const { name, basis } = profitNames[kind]
  switch (tx_reason) {
    case 'adjusted':
      return `该资产的持仓被手动调整过，${name}的计算链已断开，补录交易无法修复。请用「数据校准」重新建立${basis}（或删除那条手动调整记录）。`
    case 'snapshot_only':
      return `当前持仓是添加资产时录入的快照，没有对应的买入记录。补录买入，或用「数据校准」建立${basis}。`
    case 'missing_buys': {
      const part =
        missing === null || missing === undefined || missing === ''
          ? '部分份额'
          : ` ${formatTrimmedNumber(missing)} 份`
      return `当前持仓中有${part}没有对应的买入记录。补录这部分买入，或用「数据校准」建立${basis}。`
    }
    case 'empty':
      return `还没有任何交易记录，无法计算${name}。先记一笔买入，或用「数据校准」直接录入当前持仓。`
    default:
      return `暂时无法计算${name}，请先「补录完整交易」或「数据校准」后再开启。`
  }
}

export interface Tip {
  text: string
  tone: 'danger' | 'warning' | 'success'
}

export function profitTip(kind: ProfitKind, config: ProfitConfig, isCleared: boolean): Tip | undefined {
  if (kind === 'cost' && isCleared) return { text: '该资产已清仓，无持仓收益。', tone: 'danger' }
  const status = kind === 'cost' ? config.cost_status : config.cum_status
  if (status !== 'no_data' && status !== 'incomplete') return undefined
  return { text: profitGapMessage(kind, config), tone: status === 'no_data' ? 'danger' : 'warning' }
}

export function xirrTip({ status = 'ready', holding_days: days }: Partial<XirrConfig>): Tip | undefined {
  switch (status) {
    case 'no_transaction':
      return {
        text: '该资产暂无交易记录，开启后无法计算年化收益率。可先通过「记一笔」录入，或用「批量补录历史」快速补充过去的数据。',
        tone: 'danger',
      }
    case 'not_eligible': {
      const held = days === null || days === undefined ? '' : `（已持有 ${days} 天）`
      return { text: `持有满一年后可查看年化${held}`, tone: 'warning' }
    }
    case 'incomplete':
      return {
        text: '现有交易对不上当前份额，暂时算不出年化收益率。请用「批量补录历史」补齐缺少的交易；手动调整过份额的，补齐后再删除那条调整记录。',
        tone: 'warning',
      }
    case 'ready':
      return { text: '交易记录已满足计算条件，开启后即可显示年化收益率。', tone: 'success' }
  }
}

export interface ShownProfit {
  text: string
  tone: SignClass
  rate?: string
}

/** The colour depends on the profit, not on the rate. `mask` hides amounts. */
export function shownProfit(kind: ProfitKind, asset: Asset, mask = (text: string) => text): ShownProfit {
  if (kind === 'cost') {
    const currency = asset.position_currency || getAssetDisplayCurrency(asset)
    return {
      text: mask(formatSignedMoney(readFigure(asset.position_pnl), getCurrencySymbol(currency))),
      tone: signClass(asset.position_pnl),
      rate: formatSignedPercent(asset.position_pnl_rate) || undefined,
    }
  }
  const { amount, currency } = pickMoney(asset, asset.cumulative_pnl_original, asset.cumulative_pnl)
  const text = mask(formatSignedMoney(readFigure(amount), getCurrencySymbol(currency)))
  return { text, tone: signClass(amount) }
}

export const isComputed = (kind: ProfitKind, asset: Asset | undefined): boolean =>
  readFigure(kind === 'cost' ? asset?.position_pnl : asset?.cumulative_pnl_original) !== undefined
