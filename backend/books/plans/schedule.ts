import { toDate, toDay, weekday } from '../../../src/records/days'
import type { RecurringPlanPayload } from '../../../src/records/plans'
import { isTradingDay, tradingDayUpTo, tradingDayAfter, type Calendar } from '../../market/calendar'

export type Schedule = Pick<
  RecurringPlanPayload,
  'frequency' | 'execution_day_type' | 'day_of_week' | 'day_of_month' | 'skip_non_trading_day' | 'start_date'
>

/** The first execution of a schedule on or after a day. */
export function nextExecution(schedule: Schedule, from: string, market: Calendar): string {
  const start = toDay(schedule.start_date)
  let day = Math.max(start, toDay(from))
  const nextOpen = (date: number) => (isTradingDay(market, date) ? date : tradingDayAfter(market, date))
  if (schedule.frequency === 'daily') {
    return toDate(schedule.execution_day_type === 'calendar_day' ? day : nextOpen(day))
  }
  const firstWeekday = start + (((((schedule.day_of_week ?? 1) - weekday(start)) % 7) + 7) % 7)
  const isDue = (date: number) => {
    if (schedule.frequency === 'monthly')
      return Number(toDate(date).slice(8)) === (schedule.day_of_month ?? 1)
    return date >= firstWeekday && (date - firstWeekday) % (schedule.frequency === 'weekly' ? 7 : 14) === 0
  }
  const moves = schedule.skip_non_trading_day !== 0
  // An execution that fell on a holiday just before this day may have moved to it.
  if (moves) day = Math.max(start, tradingDayUpTo(market, day - 1) + 1)
  while (!isDue(day) || (moves && nextOpen(day) < toDay(from))) day++
  return toDate(moves ? nextOpen(day) : day)
}
