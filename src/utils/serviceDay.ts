import { shallowRef } from 'vue'
import { dayInChina } from '@/api/days'

/**
 * The day by which the books go: China's, by the service's clock. Neither the phone's time zone nor a clock that was
 * set wrong moves it.
 */

/** How far the service's clock is ahead of the phone's, in milliseconds. */
let ahead = 0
/** So much is the way that an answer took. */
const tolerance = 60_000

/** For the age of what the service dated. */
export const serviceNow = (): number => Date.now() + ahead

/** Of a time by the phone's clock. */
export const serviceDayAt = (time: number): string => dayInChina(time + ahead)

/** Whatever was worked out with the day is worked out anew when another one has begun. */
const known = shallowRef(serviceDayAt(Date.now()))

export function getTodayString(): string {
  void known.value
  return serviceDayAt(Date.now())
}

/** Looks whether another day has begun, such as when the app comes back to the front. */
export function checkForNewDay(): void {
  known.value = getTodayString()
}

/** Each answer says when it was given. */
export function syncServerClock(time: string | undefined): void {
  const difference = Date.parse(time ?? '') - Date.now()
  if (Number.isNaN(difference)) return
  ahead = Math.abs(difference) < tolerance ? 0 : difference
  checkForNewDay()
}
