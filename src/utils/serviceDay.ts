import { shallowRef } from 'vue'
import { dayInChina } from '@/api/days'

/** How far the backend's clock is ahead of the phone's, in milliseconds. */
let ahead = 0
/** Smaller differences are network latency, not a wrong clock. */
const tolerance = 60_000

/** The backend's current time, e.g. to calculate how old its data is. */
export const serviceNow = (): number => Date.now() + ahead

/** The service's date at `time`, which is in ms by the phone's clock. */
export const serviceDayAt = (time: number): string => dayInChina(time + ahead)

/** Reactive, so that everything computed from the date is updated when a new day begins. */
const currentDay = shallowRef(serviceDayAt(Date.now()))

/** Today's date in China by the backend's clock, independent of the phone's time zone and clock. */
export function getTodayString(): string {
  void currentDay.value
  return serviceDayAt(Date.now())
}

export const getThisYear = (): number => Number(getTodayString().slice(0, 4))

/** Checks whether a new day has begun, e.g. when the app returns to the foreground. */
export function checkForNewDay(): void {
  currentDay.value = getTodayString()
}

/** Called with the `Date` header of each response. */
export function syncServerClock(time: string | undefined): void {
  const difference = Date.parse(time ?? '') - Date.now()
  if (Number.isNaN(difference)) return
  ahead = Math.abs(difference) < tolerance ? 0 : difference
  checkForNewDay()
}
