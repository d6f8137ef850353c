import { shiftDays, shiftMonths } from '../../../src/api/days'
import { periodsOf, premiumInterval } from '../../../src/api/insurance'
import type { Account } from '../../accounts/account'
import type { Context } from '../../context'
import type { StoredPayment, StoredPolicy } from '../../schema/insurance'
import { groupBy } from '../groupBy'
import { isPremium } from './policyBook'

/**
 * The next due date: the date that the user typed, plus one period for each premium recorded since. `later` adds
 * further periods. If a month is too short for the day, its last day is used.
 */
export function dueDay(policy: StoredPolicy, payments: StoredPayment[], later = 0): string | null {
  const { next_payment_date: typed, premium_frequency, effective_date } = policy
  if (!typed) return null
  const periods = payments.filter(({ settles }) => settles).length + later
  const day = Number(typed.slice(8))
  const isLastOfMonth = shiftDays(typed, 1).endsWith('-01')
  const ownDay = isLastOfMonth ? Math.max(day, Number(effective_date?.slice(8) ?? 0)) : day
  return shiftMonths(typed, periods * premiumInterval[premium_frequency], periods ? ownDay : day)
}

/**
 * Whether a payment belongs to the typed due date or a later one. Premiums are paid some days early or late; more
 * than half a period early means an earlier premium.
 */
export const isDueBy = (
  { next_payment_date: typed, premium_frequency }: StoredPolicy,
  paidOn: string,
): boolean => typed !== null && paidOn > shiftDays(typed, -premiumInterval[premium_frequency] * 15)

/** The due dates in a period, including those after an unpaid premium. */
export function premiumsDue(account: Account, from: string, to: string) {
  const payments = groupBy(account.list('policy_payments'), ({ policy_id }) => policy_id)
  return account.list('policies').flatMap((policy) => {
    if (policy.surrendered_on) return []
    const ofPolicy = payments.get(policy.id) ?? []
    const total = periodsOf(policy.premium_frequency, policy.payment_years) ?? Infinity
    const unpaid = total - (ofPolicy.filter(isPremium).length || policy.paid_periods)
    const last = [to, policy.coverage_end_date ?? to].sort()[0]!
    const days: { policy: StoredPolicy; date: string }[] = []
    for (let later = 0; later < unpaid; later++) {
      const date = dueDay(policy, ofPolicy, later)
      if (!date || date > last) break
      if (date >= from) days.push({ policy, date })
    }
    return days
  })
}

/** The former format of a payment, which stored how it changed the policy's due date. */
interface MovingPayment extends Omit<StoredPayment, 'settles'> {
  moved: { from: string; to: string | null } | null
}

/** Converts payments in the former format, and restores the due date that the user typed. */
export function countMovedDueDays({ store, accountOf }: Pick<Context, 'store' | 'accountOf'>): void {
  const isMoving = (payment: object): payment is MovingPayment => 'moved' in payment
  const moving = store.listAll<StoredPayment | MovingPayment>('policy_payments').filter(isMoving)
  for (const [id, payments] of groupBy(moving, ({ policy_id }) => policy_id)) {
    const owner = store.ownerOf('policies', id)
    if (owner === undefined) continue
    const account = accountOf(owner)
    const policy = account.get('policies', id)!
    const settling = new Set<MovingPayment>()
    let typed = policy.next_payment_date
    const findLast = () => payments.findLast((each) => each.moved?.to === typed && !settling.has(each))
    for (let last = findLast(); last; last = findLast()) {
      settling.add(last)
      typed = last.moved!.from
    }
    const converted = payments.map(({ moved: _moved, ...payment }, index) => ({
      ...payment,
      settles: settling.has(payments[index]!),
    }))
    const isSame =
      policy.next_payment_date === null ||
      dueDay({ ...policy, next_payment_date: typed }, converted) === policy.next_payment_date
    store.transaction(() => {
      if (isSame) account.put('policies', id, { ...policy, next_payment_date: typed })
      for (const payment of converted)
        account.put('policy_payments', payment.id, { ...payment, settles: isSame && payment.settles })
    })
  }
}
