import type { AdminTask } from '../../src/api/operator'
import type { Context } from '../context'
import { ApiError, fail } from '../input/apiError'
import type { StoredRun } from '../schema/operator'
import { isActive, momentText, runsOf, saveRun } from './runLog'
import { isDue, scheduleText } from './schedule'
import { tasksOf, type Task } from './tasks'

/** Runs the service's tasks one at a time. Between their steps, the backend handles requests. */
export interface TaskRunner {
  tasks(): AdminTask[]
  /** Queues the task or action with this name. */
  trigger(name: string): void
  runDue(): void
  close(): void
}

type Source = '自动调度' | '手动触发'
type Job = Pick<Task, 'name' | 'work'> & { title: string }

export function createTaskRunner(context: Context): TaskRunner {
  const tasks = tasksOf(context)
  const jobs = new Map<string, Job>(
    tasks.flatMap((task) => [
      [task.name, { ...task, title: task.display_name }],
      ...(task.actions ?? []).map((action): [string, Job] => [
        action.name,
        { ...action, title: `${action.label}（${task.display_name}）` },
      ]),
    ]),
  )
  let isWorking = false
  let isClosed = false

  // Tasks that were queued or running when the backend stopped have failed.
  for (const run of runsOf(context).filter(isActive)) finishRun(run, 'failed', '服务中途重启，任务没有完成')

  function queue(name: string, source: Source): void {
    const job = jobs.get(name) ?? fail(404, '任务不存在')
    if (runsOf(context).some((run) => run.job_id === name && isActive(run))) fail(409, '该任务正在执行中')
    saveRun(context, {
      log_id: context.store.newId(),
      job_id: name,
      job_name: job.title,
      status: 'pending',
      instance_name: '本地服务',
      trigger_source_display: source,
      scheduled_at: momentText(context),
      at: context.clock.now().toISOString(),
    })
    // Delayed, so that the request that queued the run is answered and stored first.
    setImmediate(() => void runQueue())
  }

  async function runQueue(): Promise<void> {
    if (isWorking) return
    isWorking = true
    try {
      while (!isClosed) {
        const next = runsOf(context).findLast(({ status }) => status === 'pending')
        if (!next) break
        await runWaiting(next)
      }
    } finally {
      isWorking = false
    }
  }

  async function runWaiting(waiting: StoredRun): Promise<void> {
    const started_at = context.clock.now().toISOString()
    const run: StoredRun = { ...waiting, status: 'running', started_at, executed_at: momentText(context) }
    saveRun(context, run)
    const startTime = performance.now()
    try {
      const summary = await jobs.get(run.job_id)!.work(context, pause)
      finishRun(run, 'success', summary, startTime)
    } catch (error) {
      if (isClosed) return
      if (!(error instanceof ApiError)) console.error(`Task ${run.job_id}`, error)
      finishRun(run, 'failed', error instanceof ApiError ? error.message : '服务遇到了一点问题', startTime)
    }
  }

  /** The duration is measured with a real timer, as a task may change the service's date. */
  function finishRun(
    run: StoredRun,
    status: 'success' | 'failed',
    result_summary: string,
    startTime?: number,
  ): void {
    const completed_at = momentText(context)
    const duration = startTime !== undefined && { duration_ms: Math.round(performance.now() - startTime) }
    saveRun(context, { ...run, status, result_summary, completed_at, ...duration })
  }

  async function pause(): Promise<void> {
    await new Promise((resolve) => setImmediate(resolve))
    if (isClosed) throw new Error('The service stops')
  }

  return {
    tasks: () =>
      tasks.map(({ schedule, work: _work, actions = [], ...task }) => ({
        ...task,
        schedule: scheduleText(schedule),
        enabled: schedule !== undefined,
        triggerable: true,
        manual_actions: actions.map(({ work: _do, ...action }) => action),
      })),
    trigger: (name) => queue(name, '手动触发'),
    runDue() {
      // The end of these runs couldn't be stored, e.g. because the disk was full.
      const isLeft = ({ status }: StoredRun) => status === 'running' && !isWorking
      for (const run of runsOf(context).filter(isLeft)) finishRun(run, 'failed', '执行结果没能保存')
      const runs = runsOf(context)
      const now = context.clock.now()
      for (const { name, schedule } of tasks) {
        const last = runs.find(({ job_id }) => job_id === name)
        if (schedule && !(last && isActive(last)) && isDue(schedule, last?.at, now)) queue(name, '自动调度')
      }
    },
    close: () => void (isClosed = true),
  }
}
