import { daysBetween, toDay } from '../../../src/api/days'
import type { Goal, GoalDetail, GoalMember, GoalMemberGroup, GoalReturns } from '../../../src/api/goals'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { StoredGoal } from '../../schema/goals'
import { annualReturn } from '../annualReturn'
import { toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { memoize } from '../memoize'
import { arrangedHoldings, requirePortfolio } from '../portfolios/portfolioRecord'
import type { Money } from '../position'
import { positionBase, progressTo, rateOf } from '../rates'
import { withFigures, totalsOf, type ValuedHolding } from '../totals'
import { linkedTo, listGoals, membersOf } from './goals'

export function goalRecords(account: Account): Goal[] {
  const holdings = arrangedHoldings(account)
  return listGoals(account).map((goal) => goalRecord(account, goal, membersOf(account, goal, holdings)))
}

function goalRecord({ book, today }: Account, goal: StoredGoal, members: Holding[]): Goal {
  const { id, name, target_amount, target_currency, target_date } = goal
  const current = sum(
    members.map((holding) =>
      toDisplayCurrency(target_currency, book.valuation(holding).value, holding, today),
    ),
  )
  return {
    id,
    name,
    target_amount,
    target_currency,
    target_date,
    current_amount: current,
    remaining: round(target_amount - current, 2),
    achieved: current >= target_amount,
    progress: progressTo(target_amount, current),
    days_left: target_date ? daysBetween(today, target_date) : null,
  }
}

export function goalDetail(account: Account, goal: StoredGoal): GoalDetail {
  const members = membersOf(account, goal)
  const { description, show_returns, links } = goal
  return {
    ...goalRecord(account, goal, members),
    description,
    show_returns,
    links,
    time_progress: timeProgress(goal, account.today),
    member_count: members.length,
    groups: groupsOf(account, goal, members),
    returns: show_returns && members.length ? returnsOf(account, goal, members) : null,
  }
}

function timeProgress({ start_date, target_date }: StoredGoal, today: string): number | null {
  if (!target_date) return null
  const start = toDay(start_date)
  const end = toDay(target_date)
  const now = toDay(today)
  if (now >= end) return 100
  return round((Math.max(0, now - start) / (end - start)) * 100, 2)
}

function groupsOf(account: Account, goal: StoredGoal, members: Holding[]): GoalMemberGroup[] {
  const portfolios = groupBy(withFigures(account.book, members), ({ holding }) => holding.portfolio_id)
  return [...portfolios].map(([portfolio_id, group]) => {
    const assets = group.map((one) => memberRecord(account, goal, one))
    return {
      portfolio_id,
      portfolio_name: requirePortfolio(account, portfolio_id).name,
      count: assets.length,
      amount: sum(assets.map(({ amount }) => amount)),
      assets,
    }
  })
}

function memberRecord(
  { book, today }: Account,
  { target_amount, target_currency }: StoredGoal,
  { holding, figures }: ValuedHolding,
): GoalMember {
  const inTargetCurrency = (money: Money | undefined) =>
    money && toDisplayCurrency(target_currency, money, holding, today)
  const instrument = findInstrument(holding.system_asset_id)
  const { value, position, cumulative, interest, rate } = figures
  const earned = interest && { own: interest.today, cny: round(interest.today * rate, 2) }
  // Uses the same day for all holdings of the goal, so that their profits add up to the total.
  const { daily, dailyRate } = totalsOf(book, [holding], target_currency, today)
  const amount = inTargetCurrency(value)!
  return {
    asset_id: holding.id,
    name: book.nameOf(holding),
    code: instrument?.code ?? '',
    amount,
    // Not rounded, as the app shows one decimal: 105.146 would become 105.15, and then 105.2.
    ratio: (amount / target_amount) * 100,
    is_custom: !instrument,
    returns: {
      daily_pnl: (instrument ? daily?.display : inTargetCurrency(earned)) ?? null,
      daily_rate: dailyRate ?? null,
      holding_pnl: inTargetCurrency(position) ?? null,
      holding_rate: rateOf(inTargetCurrency(position), inTargetCurrency(positionBase(figures))) ?? null,
      cumulative_pnl: inTargetCurrency(cumulative) ?? null,
      annual_rate: interest ? round((holding.annual_rate ?? 0) * 100, 4) : null,
      holding_enabled: holding.enable_cost_pnl,
    },
  }
}

function returnsOf(account: Account, goal: StoredGoal, members: Holding[]): GoalReturns {
  const { book, today } = account
  const { target_currency } = goal
  const valued = withFigures(book, members)
  const totals = totalsOf(book, members, target_currency, today)
  // Includes holdings that have been sold since, as they contributed to the day's profit.
  const { daily, dailyRate } = totalsOf(book, linkedTo(goal, book.holdings()), target_currency, today)
  return {
    daily_pnl: daily?.display ?? null,
    daily_rate: dailyRate ?? null,
    holding_pnl: totals.position?.display ?? null,
    holding_rate: totals.positionRate ?? null,
    cumulative_pnl: totals.cumulative?.display ?? null,
    xirr: returnOfMembers(account, goal, valued),
    covered_count: valued.filter(({ figures }) => figures.position).length,
    total_count: valued.length,
  }
}

/** The annual return of all holdings together; null if the transactions of one are incomplete. */
function returnOfMembers(
  account: Account,
  { id, target_currency: currency }: StoredGoal,
  valued: ValuedHolding[],
): number | null {
  const parts = valued.map(({ figures }) => figures)
  return memoize(account, `goal return ${id} ${currency}`, parts, () => {
    if (parts.some(({ flows }) => !flows)) return null
    const flows = valued.flatMap(({ holding, figures }) =>
      [...figures.flows!, { date: account.today, ...figures.value }].map(({ date, ...money }) => ({
        date,
        // At today's rate, like the profit.
        amount: toDisplayCurrency(currency, money, holding, account.today),
      })),
    )
    const rate = annualReturn(flows)
    return rate === undefined ? null : round(rate * 100, 2)
  })
}
