import {
  createAdminVersion,
  deleteAdminVersion,
  getAdminTasks,
  getAdminVersions,
  getDashboardStats,
  getExecutionHistory,
  getMaxBuild,
  getTaskExecutionStatus,
  toggleAdminVersion,
  triggerAdminTask,
  updateAdminVersion,
  versionPlatforms,
} from '../../src/api/operator'
import { forOperators, serve } from '../http/serve'
import { oneOf, readDate, readNumber } from '../input/body'
import { pageOf } from '../input/paging'
import { isActive, runRecord, runsOf } from '../operator/runLog'
import { dashboardStats } from '../operator/statistics'
import {
  addVersion,
  changeVersion,
  deleteVersion,
  maxBuild,
  switchVersion,
  versionsOf,
} from '../operator/versions'

const maxDays = 365

export const operator = [
  serve(getAdminTasks, (_, { tasks }) => tasks.tasks()),
  serve(triggerAdminTask, ({ name }, { tasks }) => tasks.trigger(name)),
  serve(getTaskExecutionStatus, (_, context) => {
    const now = context.clock.now()
    const active = runsOf(context).filter(isActive).reverse()
    const withStatus = (status: 'pending' | 'running') =>
      active.filter((run) => run.status === status).map((run) => runRecord(run, now))
    return { pending: withStatus('pending'), running: withStatus('running') }
  }),
  serve(getExecutionHistory, ({ page, page_size, start_date, end_date }, context) => {
    const first = start_date && readDate(start_date, '开始日期')
    const last = end_date && readDate(end_date, '结束日期')
    const now = context.clock.now()
    const runs = runsOf(context).filter((run) => {
      const day = run.scheduled_at.slice(0, 10)
      return !isActive(run) && (!first || day >= first) && (!last || day <= last)
    })
    return {
      records: pageOf(runs, page, page_size, 10).map((run) => runRecord(run, now)),
      total: runs.length,
    }
  }),

  serve(getDashboardStats, ({ days }, context) =>
    dashboardStats(context, Math.min(maxDays, Math.max(1, Math.round(readNumber(days, '天数') ?? 30)))),
  ),

  serve(getAdminVersions, ({ page, page_size, platform, enabled }, context) => {
    const versions = versionsOf(context).filter(
      (version) =>
        (!platform || version.platform === platform) &&
        (!enabled || String(version.enabled) === String(enabled)),
    )
    return { items: pageOf(versions, page, page_size), total: versions.length }
  }),
  serve(getMaxBuild, ({ platform, except }, context) => ({
    max_build: maxBuild(context, oneOf(platform, versionPlatforms, '平台'), except),
  })),
  serve(createAdminVersion, ({ body }, context) => addVersion(context, body)),
  serve(updateAdminVersion, ({ id, body }, context) => changeVersion(context, id, body)),
  serve(toggleAdminVersion, ({ id, body }, context) => switchVersion(context, id, body.enabled === true)),
  serve(deleteAdminVersion, ({ id }, context) => deleteVersion(context, id)),
].map(forOperators)
