import type { GoalMember, GoalReturns } from '@/api/goals'
import { goalMoney } from './goals'

/** A formatted profit with its rate, or a rate alone. */
export interface GoalFigure {
  label: string
  figure: string
  rate: string
  tone: 'up' | 'down' | ''
}

type Value = number | null | undefined

const toneOf = (value: Value) => (!value ? '' : value > 0 ? 'up' : 'down')
const signOf = (value: number) => (value > 0 ? '+' : value < 0 ? '-' : '')
const rateText = (rate: Value) => (rate == null ? '' : `${signOf(rate)}${Math.abs(rate).toFixed(2)}%`)

const profit = (label: string, amount: Value, currency: string, rate?: Value): GoalFigure => ({
  label,
  figure: amount == null ? '--' : signOf(amount) + goalMoney(amount, currency),
  rate: amount == null ? '' : rateText(rate),
  tone: toneOf(amount),
})

export const returnFigures = (returns: GoalReturns, currency: string): GoalFigure[] => [
  profit('每日收益', returns.daily_pnl, currency, returns.daily_rate),
  profit('持仓收益', returns.holding_pnl, currency, returns.holding_rate),
  profit('累计收益', returns.cumulative_pnl, currency),
  { label: '年化收益', figure: '', rate: rateText(returns.xirr) || '--', tone: toneOf(returns.xirr) },
]

/** How many assets the figures include; empty if they include all. */
export const coverageText = ({ covered_count: covered = 0, total_count: total }: GoalReturns) =>
  covered < total ? `已覆盖 ${covered}/${total} 项` : ''

/** The cumulative profit, if it differs from the position profit. */
export function memberTotal({ returns }: GoalMember, currency: string): GoalFigure | undefined {
  const { holding_pnl: held, cumulative_pnl: all } = returns
  const saysMore = all !== null && (held === null || Math.abs(all - held) >= 0.005)
  return saysMore ? profit('累计', all, currency) : undefined
}

/**
 * The daily profit (for custom assets, the interest), and the position profit unless the user has switched that off.
 */
export function memberFigures({ is_custom, returns }: GoalMember, currency: string): GoalFigure[] {
  const { daily_pnl: daily, holding_pnl: held, annual_rate: interest, holding_enabled: isOn } = returns
  return [
    is_custom ? profit('利息', daily, currency) : profit('每日', daily, currency, returns.daily_rate),
    ...(interest === null
      ? []
      : [{ label: '年利率', figure: '', rate: `${Number(interest.toFixed(2))}%`, tone: '' as const }]),
    ...(isOn || is_custom || held !== null ? [profit('持仓', held, currency, returns.holding_rate)] : []),
  ]
}
