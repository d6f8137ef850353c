import { timeInChina } from '../../src/api/days'
import type { TaskExecution } from '../../src/api/operator'
import type { Context } from '../context'
import type { StoredRun } from '../schema/operator'
import { serviceOf } from './service'

const month = 30 * 24 * 60 * 60_000

/** Newest first. */
export const runsOf = (context: Context): StoredRun[] => serviceOf(context).list('task_runs').reverse()

export const saveRun = (context: Context, run: StoredRun) =>
  serviceOf(context).put('task_runs', run.log_id, run)

/** Returns the number of deleted runs. */
export const deleteOldRuns = ({ store, clock }: Context): number =>
  store.removeBefore('task_runs', new Date(clock.now().getTime() - month).toISOString())

export const isActive = ({ status }: TaskExecution) => status === 'pending' || status === 'running'

/** The current date and time in China, for display. */
export const momentText = ({ clock }: Context): string => timeInChina(clock.now()).replace('T', ' ')

export const runRecord = ({ at: _at, started_at, ...run }: StoredRun, now: Date): TaskExecution => ({
  ...run,
  ...(run.status === 'running' &&
    started_at && { elapsed_seconds: (now.getTime() - Date.parse(started_at)) / 1000 }),
})
