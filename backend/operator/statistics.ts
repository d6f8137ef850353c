import { toDate, toDay } from '../../src/api/days'
import type { DashboardStats } from '../../src/api/operator'
import type { Account } from '../accounts/account'
import type { Context } from '../context'
import type { StoredUser } from '../schema/account'
import type { Visit } from '../schema/operator'

/** The last day for which a visit was stored, so that only the first request of a day writes. */
const visitDays = new WeakMap<Account, string>()

export function recordVisit(account: Account): void {
  const { today } = account
  if (visitDays.get(account) === today) return
  visitDays.set(account, today)
  storeVisit(account, today)
}

export const storeVisit = (account: Account, day: string) =>
  account.put('visits', day, { user: account.id, day })

const week = 7
const month = 30

/** The numbers of users and of active users on each of the last `days` days. */
export function dashboardStats({ store, clock }: Context, days: number): DashboardStats {
  const today = toDay(clock.today())
  const joined = store.listAll<StoredUser>('users').map(({ since }) => toDay(since))
  const visitors = new Map<number, string[]>()
  for (const { day, user } of store.listAll<Visit>('visits')) {
    const dayNumber = toDay(day)
    if (dayNumber > today - days - month) visitors.set(dayNumber, [...(visitors.get(dayNumber) ?? []), user])
  }
  const countVisitors = (day: number, length: number) =>
    new Set(Array.from({ length }, (_, back) => visitors.get(day - back) ?? []).flat()).size

  const range = Array.from({ length: days }, (_, index) => today - days + 1 + index)
  const trends = {
    dates: range.map((day) => toDate(day).slice(5)),
    totalUsers: range.map((day) => joined.filter((since) => since <= day).length),
    newUsers: range.map((day) => joined.filter((since) => since === day).length),
    dau: range.map((day) => countVisitors(day, 1)),
    wau: range.map((day) => countVisitors(day, week)),
    mau: range.map((day) => countVisitors(day, month)),
  }
  const last = (figures: number[]) => figures.at(-1) ?? 0
  const { totalUsers, newUsers, dau, wau, mau } = trends
  return {
    today: {
      totalUsers: last(totalUsers),
      newUsers: last(newUsers),
      dau: last(dau),
      wau: last(wau),
      mau: last(mau),
    },
    trends,
  }
}
