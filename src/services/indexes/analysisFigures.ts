import type { IndexAnalysis } from '@/api/indexes'
import { readFigure } from '@/api/numbers'
import { signClass, type SignClass } from '@/utils/figures'
import { formatShortDate } from '@/utils/format'
import { levelText, moneyText, percentText } from './figures'

/** The main figures of a user's investment in an index. */

interface Figure {
  label: string
  text: string
  tone?: SignClass
  isMoney?: boolean
  note?: string
}

export function moneyFigures(analysis: IndexAnalysis): Figure[] {
  const { display_currency: currency, pnl_summary: profits, assets } = analysis
  const profit = (label: string, name: 'cumulative' | 'holding' | 'daily') => ({
    label,
    isMoney: true,
    tone: signClass(profits?.[`${name}_pnl_total`]),
    text: moneyText(profits ?? {}, `${name}_pnl_total`, currency, { signed: true }),
  })
  return [
    { label: '总持仓', text: moneyText(analysis, 'total_market_value', currency), isMoney: true },
    { label: '净投入', text: moneyText(analysis, 'net_invest', currency), isMoney: true },
    { label: '资产个数', text: assets ? `${assets.length} 只` : '--' },
    profit('累计收益', 'cumulative'),
    profit('持仓收益', 'holding'),
    profit('最新收益', 'daily'),
  ]
}

export function levelFigures(analysis: IndexAnalysis): Figure[] {
  const { has_position, cleared, cost_candidate_count = 0, cost_included_count = 0 } = analysis
  const cost = readFigure(analysis.cost_point)
  const deviation = readFigure(analysis.deviation_pct)
  const missingText = (held: string) => (has_position ? held : cleared ? '已清仓' : '未建仓')
  const costNote = () => {
    if (cost === undefined) return missingText(cost_included_count > 0 ? '暂无法计算' : '未计入资产')
    return cost_included_count < cost_candidate_count
      ? `基于 ${cost_included_count}/${cost_candidate_count} 个资产`
      : '含已实现盈亏'
  }
  const deviationNote = () => {
    if (deviation === undefined) return missingText('无法计算')
    return deviation === 0 ? '持平' : deviation > 0 ? '高于成本' : '低于成本'
  }
  return [
    {
      label: '当前点位',
      text: levelText(analysis.current_point),
      note: formatShortDate(analysis.as_of_date) || '--',
    },
    { label: '成本点位', text: levelText(cost), note: costNote() },
    { label: '点位偏差', text: percentText(deviation), tone: signClass(deviation), note: deviationNote() },
  ]
}

export const overviewNotes = [
  '总持仓 = 纳入资产当前金额的合计；净投入 = 累计买入 − 累计卖出所得。这两个是交易口径。',
  '累计收益与持仓收益来自每日快照（截至昨日），与资产详情页同源，是快照口径。两套口径算法不同，不要直接相减来验证。',
  '最新收益是最近一个快照日的当日盈亏（无论资产的收益开关是否开启，都会汇总）。',
  '成本点位：把你在这条指数上的所有买入折算成的等效平均点位（已包含已实现盈亏），不是剩余持仓的浮盈。',
  '点位偏差：当前点位相对成本点位高出或低于的幅度。',
  '缺少当日点位的交易（一般是很早的历史）不参与计算，概览区会单独提示未纳入的笔数。',
]
