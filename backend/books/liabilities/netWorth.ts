import { dayInChina } from '../../../src/api/days'
import type { BalanceSheet, LiabilitySummary, NetWorthPoint } from '../../../src/api/liabilities'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import { mainCurrency, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { worthToday } from '../otherAsset'
import type { Total } from '../totals'
import { wealthTrend } from '../trend'
import { uncountedValuations } from '../valuations/countedValuations'
import { wealthOf } from '../wealth'
import { liabilityRecords, listDebts } from './liabilities'
import { instalment, planOf } from './repaymentPlans'

/** The total outstanding today, without closed debts. */
function totalOwed(account: Account) {
  const open = liabilityRecords(account).filter(({ status }) => status === 'active')
  return {
    open,
    cny: sum(open.map(({ cny_amount }) => cny_amount)),
    display: sum(open.map(({ display_outstanding_amount }) => display_outstanding_amount)),
  }
}

const ratio = (owed: number, owned: number) => (owned > 0 ? round((owed / owned) * 100, 2) : null)

/** Total assets minus debts; undefined if the user has no debts. */
export function netWorth(account: Account, owned: Total) {
  if (!account.count('liabilities')) return undefined
  const owed = totalOwed(account)
  return {
    cny: round(owned.cny - owed.cny, 2),
    display: round(owned.display - owed.display, 2),
    ratio: ratio(owed.cny, owned.cny),
  }
}

/**
 * The outstanding total on each date: in the debts' currency if they share one, in CNY at that day's rate, and in the
 * display currency.
 */
export function owedOn(account: Account, dates: string[], withEarlier: boolean, display: string) {
  const owed = { own: dates.map(() => 0), cny: dates.map(() => 0), display: dates.map(() => 0) }
  for (const { liability, debt } of listDebts(account)) {
    const { original_currency: currency, start_date, create_time } = liability
    const { steps } = debt
    const created = dayInChina(create_time)
    const since = withEarlier || start_date > created ? start_date : created
    let next = 0
    dates.forEach((date, index) => {
      while (next < steps.length && steps[next]!.movement.txn_date <= date) next++
      const own = date < since ? 0 : (steps[next - 1]?.owed ?? 0)
      const cny = round(own * exchangeRate(currency, date), 2)
      owed.own[index] = sum([owed.own[index]!, own])
      owed.cny[index] = sum([owed.cny[index]!, cny])
      owed.display[index] = sum([
        owed.display[index]!,
        toDisplayCurrency(display, { own, cny }, liability, date),
      ])
    })
  }
  return owed
}

export function balanceSheet(account: Account): BalanceSheet {
  const display = mainCurrency(account)
  const owned = wealthOf(account, display).total
  const owed = totalOwed(account)
  // Closed debts count, too, as the trend includes them.
  const currencies = new Set(account.list('liabilities').map(({ original_currency }) => original_currency))
  const shared = currencies.size === 1 ? [...currencies][0]! : 'CNY'
  const structure = [...groupBy(owed.open, ({ liability_type }) => liability_type)].map(([type, group]) => {
    const ownCurrencies = new Set(group.map(({ original_currency }) => original_currency))
    return {
      type: type as (typeof group)[number]['liability_type'],
      cny_amount: sum(group.map(({ cny_amount }) => cny_amount)),
      display_amount: sum(group.map(({ display_outstanding_amount }) => display_outstanding_amount)),
      ...(ownCurrencies.size === 1 && {
        original_currency: [...ownCurrencies][0],
        original_amount: sum(group.map(({ outstanding_amount }) => outstanding_amount)),
      }),
    }
  })
  const trend = (range: string) => netWorthTrend(account, range, display, shared)
  return {
    total_assets: owned.cny,
    total_liability: owed.cny,
    net_worth: round(owned.cny - owed.cny, 2),
    debt_ratio: ratio(owed.cny, owned.cny),
    liability_structure: structure.sort((one, other) => other.cny_amount - one.cny_amount),
    trends: { '30d': trend('1m'), '90d': trend('3m'), '365d': trend('1y') },
    display_currency: display,
    display_total_assets: owned.display,
    display_total_liability: owed.display,
    display_net_worth: round(owned.display - owed.display, 2),
    display_uncounted: sum(
      uncountedValuations(account).map((one) => worthToday(one, display, account.today).display),
    ),
    liability_display_currency: shared,
  }
}

function netWorthTrend(account: Account, range: string, display: string, shared: string): NetWorthPoint[] {
  const trend = wealthTrend(account, range, display, false)
  if (!trend) return []
  const owed = owedOn(account, trend.dates, false, display)
  return trend.dates.map((date, index) => {
    const assets = trend.cny[index]!
    const debts = owed.cny[index]!
    const shownAssets = trend.display[index]!
    const shownDebts = owed.display[index]!
    return {
      date,
      assets,
      liabilities: shared === 'CNY' ? debts : owed.own[index]!,
      net_worth: round(assets - debts, 2),
      display_assets: shownAssets,
      display_liabilities: shownDebts,
      display_net_worth: round(shownAssets - shownDebts, 2),
    }
  })
}

export function liabilitySummary(account: Account): LiabilitySummary {
  const { today } = account
  const display = mainCurrency(account)
  const { open, cny, display: shown } = totalOwed(account)
  const next = open.flatMap((liability) => {
    const plan = planOf(account, liability.id)
    if (plan?.status !== 'active' || plan.plan_mode !== 'fixed') return []
    const { amount } = instalment(
      account.get('liabilities', liability.id)!,
      liability.outstanding_amount,
      plan.monthly_amount,
    )
    const due = { own: amount, cny: round(amount * exchangeRate(liability.original_currency, today), 2) }
    return { cny: due.cny, display: toDisplayCurrency(display, due, liability, today) }
  })
  return {
    used_liability: account.count('liabilities') > 0,
    has_active: open.length > 0,
    total_outstanding: cny,
    active_count: open.length,
    top_items: open
      .toSorted((one, other) => other.cny_amount - one.cny_amount)
      .slice(0, 3)
      .map(({ id, name, principal, outstanding_amount, cny_amount, display_outstanding_amount }) => ({
        id,
        name,
        principal,
        cny_amount,
        outstanding: outstanding_amount,
        display_outstanding: display_outstanding_amount,
      })),
    next_monthly_amount: next.length ? sum(next.map((due) => due.cny)) : null,
    display_currency: display,
    display_total_outstanding: shown,
    display_next_monthly_amount: next.length ? sum(next.map((due) => due.display)) : null,
  }
}
