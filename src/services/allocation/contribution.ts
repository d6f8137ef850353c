import type { ContributionDetail, ContributionRow, ContributionView } from '@/api/allocation'
import { isGiven } from '@/utils/figures'
import { amountText, weightText } from './figures'

/** The texts for a holding's contribution to a slice of the allocation. */

/** Whether the slice consists of companies within funds, which needs an explanation. */
export const isLookThrough = (type: string) =>
  /^(equity|concentration)-/.test(type) || type === 'underlying-asset'

/** Whether the slice is a single company, which can't be split further. */
export const isSingleObject = (type: string) => ['concentration-stock', 'underlying-asset'].includes(type)

/** Removes the exchange from an index code, e.g. ".SH" from "990300.SH". */
export function shortIndexCode(code: string | null | undefined): string {
  const text = (code ?? '').trim()
  const point = text.indexOf('.')
  return point > 0 ? text.slice(0, point) : text
}

export const getIndexDisplayName = (name?: string | null, shortName?: string | null): string =>
  shortName?.trim() || (name ?? '').trim()

export interface Masks {
  maskName(name: string | null | undefined): string
  maskCode(code: string | null | undefined): string
  maskFigure(text: string): string
}

/** Whether the fund's index is unknown, so that the ten largest holdings in its report are used instead. */
const isFallback = ({ source_type, index_code }: ContributionRow) => source_type === '指数穿透' && !index_code

/** E.g. "3-5" for "2024-03-05". */
function shortWeightDate(date = ''): string {
  const [, month, day, ...others] = date.split('-')
  return month && day && !others.length ? `${Number(month)}-${Number(day)}` : date
}

export function contributionLine(row: ContributionRow, type: string, view: ContributionView) {
  const method = isFallback(row) ? '指数穿透（前十大）' : row.source_type
  const detail = !isLookThrough(type)
    ? [row.portfolio_name]
    : view === 'underlying'
      ? []
      : [method, shortIndexCode(row.index_code)]
  return {
    detail: detail.filter(Boolean).join(' · '),
    stale: row.is_stale
      ? `${row.weight_kind === 'fund' ? '持仓' : '权重'} ${shortWeightDate(row.weight_date)}`.trim()
      : '',
  }
}

const notes: Record<string, string> = {
  指数穿透: '资产金额 × 成分股权重；权重来自指数成分股快照。',
  主动基金穿透: '资产金额 × 该股票占基金净值比；数据来自基金定期报告。',
  直接持仓: '直接持有，资产金额按 100% 计入。',
}

export type BreakdownAction = 'index' | 'fund' | 'asset'

/** The calculation of a holding's contribution. `actions` open pages with details. */
export interface Breakdown {
  title: string
  sub: string
  facts: { label: string; value: string; isWarning?: boolean }[]
  asset: string
  weightLabel: string
  weight: string
  contribution: string
  note: string
  actions: { key: BreakdownAction; label: string; isMain: boolean }[]
}

export function breakdownOf(
  row: ContributionRow,
  { title, display_currency: currency }: Pick<ContributionDetail, 'title' | 'display_currency'>,
  type: string,
  { maskName, maskCode, maskFigure }: Masks,
): Breakdown {
  const isDirect = row.source_type === '直接持仓'
  const isIndex = row.source_type === '指数穿透' && Boolean(row.index_code)
  const isOfFund = row.weight_kind === 'fund'
  const index = shortIndexCode(row.index_code)
  const subject = title && isSingleObject(type) ? maskName(title) : title
  const holdingValue = isGiven(row.asset_amount)
    ? amountText(row, 'asset_amount', currency)
    : amountText(row, 'value', currency)

  const facts: Breakdown['facts'] = [
    { label: '穿透方式', value: isFallback(row) ? '指数穿透（前十大兜底）' : row.source_type || '--' },
  ]
  if (isIndex) facts.push({ label: '关联指数', value: `${row.index_name || index}（${index}）` })
  facts.push({ label: isOfFund ? '占净值比' : '权重', value: weightText(row.weight_pct) })
  if (!isDirect) {
    const isWarning = Boolean(row.is_stale)
    const age = isWarning ? `（${row.stale_days} 天未更新）` : ''
    const value = row.weight_date ? row.weight_date + age : '—'
    facts.push({ label: isOfFund ? '报告期' : '权重日期', value, isWarning })
  }

  const actions: Breakdown['actions'] = []
  if (isIndex) actions.push({ key: 'index', label: '看指数详情', isMain: true })
  if (row.source_type === '主动基金穿透' || isFallback(row)) {
    actions.push({ key: 'fund', label: '看基金持仓', isMain: true })
  }
  if (row.asset_id) actions.push({ key: 'asset', label: '资产详情', isMain: !actions.length })

  return {
    title: maskName(row.name),
    sub: [row.code && maskCode(row.code), row.portfolio_name && maskName(row.portfolio_name)]
      .filter(Boolean)
      .join(' · '),
    facts,
    asset: maskFigure(holdingValue),
    weightLabel: weightLabel(type, subject, { isDirect, isOfFund }),
    weight: isDirect ? '100%' : weightText(row.weight_pct),
    contribution: maskFigure(amountText(row, 'value', currency)),
    note: isFallback(row)
      ? '该基金缺少指数成分股数据，暂用最近一期定期报告的前十大持仓估算。'
      : (notes[row.source_type ?? ''] ?? '按穿透结果计算。'),
    actions,
  }
}

function weightLabel(type: string, title: string, row: { isDirect: boolean; isOfFund: boolean }): string {
  if (row.isDirect) return '计入比例'
  if (row.isOfFund) return `${title || '该股票'}占净值比`
  if (isSingleObject(type)) return `${title || '标的'}权重`
  return type.includes('industry') ? '该行业合计权重' : '合计权重'
}
