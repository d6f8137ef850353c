import { shiftDays } from '@/api/days'
import { readDate } from '@/utils/format'

/** Reads the date in a page's query; undefined if it is invalid. */
const readDay = (date: string) => (/^\d{4}-\d{2}-\d{2}$/.test(date) ? readDate(date) : undefined)

/** E.g. "5月3日 收益详情". */
export function dayTitle(date: string): string {
  const day = readDay(date)
  return day ? `${day.getMonth() + 1}月${day.getDate()}日 收益详情` : '收益详情'
}

/** Adds calendar days to a date, weekends included. */
export function nextDay(date: string, days: number): string | undefined {
  return readDay(date) && shiftDays(date, days)
}
