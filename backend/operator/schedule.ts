import { dayInChina, momentInChina } from '../../src/api/days'

/** When a task runs, in China's time zone. */
export type Schedule = { dailyAt: `${number}:${number}` } | { everyMinutes: number }

export function scheduleText(schedule: Schedule | undefined): string {
  if (!schedule) return '仅手动执行'
  if ('dailyAt' in schedule) return `每天 ${schedule.dailyAt}`
  return schedule.everyMinutes === 60 ? '每小时' : `每 ${schedule.everyMinutes} 分钟`
}

const minute = 60_000
const day = 24 * 60 * minute

/**
 * Whether the task is due since its last start. Runs missed while the backend was off are made up by one run. A start
 * in the future doesn't count: the backend had another date then.
 */
export function isDue(schedule: Schedule, startedAt: string | undefined, now: Date): boolean {
  const start = startedAt ? Date.parse(startedAt) : -Infinity
  const last = start > now.getTime() ? -Infinity : start
  if ('everyMinutes' in schedule) return now.getTime() - last >= schedule.everyMinutes * minute
  const scheduledTime = momentInChina(dayInChina(now), schedule.dailyAt).getTime()
  return last < (scheduledTime <= now.getTime() ? scheduledTime : scheduledTime - day)
}
