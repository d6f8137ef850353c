import { toDate, toDay, weekday } from '../../../src/api/days'
import type { RecurringPlanPayload } from '../../../src/api/plans'
import { fail } from '../../input/apiError'
import { isTradingDay, tradingDayUpTo, tradingDayAfter, type Calendar } from '../../market/calendar'
import type { StoredPlan } from '../../schema/plans'

const fields = [
  'frequency',
  'execution_day_type',
  'day_of_week',
  'day_of_month',
  'skip_non_trading_day',
  'start_date',
] as const
export type Schedule = Pick<RecurringPlanPayload, (typeof fields)[number]>
export const isSameSchedule = (one: Partial<Schedule>, other: Partial<Schedule>): boolean =>
  fields.every((field) => (one[field] ?? null) === (other[field] ?? null))

/** Whether executions only take place on trading days. */
const needsTrading = ({ frequency, execution_day_type, skip_non_trading_day }: Schedule) =>
  frequency === 'daily' ? execution_day_type !== 'calendar_day' : skip_non_trading_day !== 0

/** The day on which an execution that is due on `due` takes place: if necessary, the next trading day. */
const runDay = (schedule: Schedule, due: number, market: Calendar): number =>
  needsTrading(schedule) && !isTradingDay(market, due) ? tradingDayAfter(market, due) : due

/** Moves a planned date to a trading day of the holding's current market. */
export const openDay = (schedule: Schedule, date: string, market: Calendar): string =>
  toDate(runDay(schedule, toDay(date), market))

/** The first execution on or after `from`, and after `last_date`, the date of the previous one. */
export function nextExecution(
  schedule: Schedule & Pick<StoredPlan, 'last_date'>,
  from: string,
  market: Calendar,
): string {
  const start = toDay(schedule.start_date)
  const begin = schedule.last_date ? Math.max(start, toDay(schedule.last_date) + 1) : start
  let day = Math.max(begin, toDay(from))
  if (schedule.frequency === 'daily') return toDate(runDay(schedule, day, market))
  const firstWeekday = start + (((((schedule.day_of_week ?? 1) - weekday(start)) % 7) + 7) % 7)
  const isDue = (date: number) => {
    if (schedule.frequency === 'monthly')
      return Number(toDate(date).slice(8)) === (schedule.day_of_month ?? 1)
    return date >= firstWeekday && (date - firstWeekday) % (schedule.frequency === 'weekly' ? 7 : 14) === 0
  }
  // Even a 31st comes within 62 days.
  const end = day + 62
  // An execution that was due on a holiday may have moved to this date, so the search starts with the holiday.
  if (needsTrading(schedule)) day = Math.max(begin, tradingDayUpTo(market, day - 1) + 1)
  for (; day <= end; day++) {
    if (isDue(day) && runDay(schedule, day, market) >= toDay(from))
      return toDate(runDay(schedule, day, market))
  }
  return fail(422, '计划的执行日无效，请修改')
}
