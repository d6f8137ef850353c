import type { Asset } from '@/api/assets'
import { isMoneyMarketFund } from '@/services/assets/moneyMarketFund'

export type ManageKey = 'order' | 'batch-tag' | 'plans' | 'transactions' | 'goal' | 'xirr' | 'display'

export const manageEntries: { key: ManageKey; text: string }[] = [
  { key: 'order', text: '调整资产顺序' },
  { key: 'batch-tag', text: '批量打标签' },
  { key: 'plans', text: '组合定投记录' },
  { key: 'transactions', text: '组合交易记录' },
  { key: 'goal', text: '组合目标设置' },
  { key: 'xirr', text: '组合年化设置' },
  { key: 'display', text: '组合显示设置' },
]

/** The page for an entry of the manage menu. The goal has a sheet instead. */
export function managePage(
  key: ManageKey,
  id: string,
): [path: string, query: Record<string, string>] | undefined {
  switch (key) {
    case 'order':
      return ['subpages/portfolio/asset-sort/asset-sort', { portfolioId: id }]
    case 'batch-tag':
      return ['subpages/portfolio/batch-tag/batch-tag', { portfolioId: id }]
    case 'plans':
      return ['subpages/transaction/recurring-center/recurring-center', { tab: 'records', portfolioId: id }]
    case 'transactions':
      return ['subpages/transaction/portfolio-records', { portfolio_id: id }]
    case 'xirr':
      return ['subpages/portfolio/portfolio-xirr/portfolio-xirr', { portfolioId: id }]
    case 'display':
      return ['subpages/portfolio/portfolio-display-settings/portfolio-display-settings', { portfolioId: id }]
    case 'goal':
      return undefined
  }
}

export type HoldingKey =
  'record' | 'transactions' | 'plan' | 'anchor' | 'tags' | 'profit' | 'align' | 'edit' | 'move' | 'delete'

export interface HoldingEntry {
  key: HoldingKey
  text: string
  note?: string
  danger?: boolean
}

/** The actions for a holding, depending on its type. */
export function holdingEntries(item: Asset): HoldingEntry[] {
  const isCustom = Boolean(item.is_custom)
  const entries: (HoldingEntry | false)[] = [
    isCustom
      ? { key: 'record', text: '记一笔流水', note: '转入、转出、更新' }
      : { key: 'record', text: '记一笔交易', note: '买入、卖出、分红' },
    { key: 'transactions', text: '交易记录' },
    { key: 'plan', text: '资产定投', note: isCustom ? '设置定期转入或转出' : '设置定投买入或定期卖出' },
    !isCustom &&
      !isMoneyMarketFund(item) && {
        key: 'anchor',
        text: '价格锚点',
        note: '设置买入/卖出锚点，监控价格差距',
      },
    { key: 'tags', text: '设置标签' },
    !isCustom &&
      !isMoneyMarketFund(item) && {
        key: 'profit',
        text: '收益设置',
        note: '设置持仓收益 / 累计收益 / 年化收益率',
      },
    !isCustom && { key: 'align', text: '数据校准', note: '仅用于长期未记录或差异较大时' },
    isCustom && { key: 'edit', text: '编辑资产' },
    { key: 'move', text: '移动资产' },
    { key: 'delete', text: '删除资产', danger: true },
  ]
  return entries.filter((entry) => entry !== false)
}
