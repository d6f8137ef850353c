import { shiftDays } from '@/api/days'
import { readDate } from '@/utils/format'

/** A date as pages get it; none when it is no day of the calendar. */
const readDay = (date: string) => (/^\d{4}-\d{2}-\d{2}$/.test(date) ? readDate(date) : undefined)

/** "5月3日 收益详情" */
export function dayTitle(date: string): string {
  const day = readDay(date)
  return day ? `${day.getMonth() + 1}月${day.getDate()}日 收益详情` : '收益详情'
}

/** So many days of the calendar on; weekends count. */
export function nextDay(date: string, days: number): string | undefined {
  return readDay(date) && shiftDays(date, days)
}
