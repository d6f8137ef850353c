import {
  createdId,
  enveloped,
  get,
  jsonBody,
  list,
  noContent,
  nullable,
  patch,
  post,
  put,
  queryParams,
  record,
  remove,
} from './endpoint'
import type { UpdateLevel } from './messages'

/** What those who run the service see and do; every call is refused to everybody else. */

/** More that a task can do, by hand only. */
export interface AdminTaskAction {
  name: string
  label: string
  /** What to know before. */
  confirm_desc: string
}

/** What the service does by itself, or when an operator says so. */
export interface AdminTask {
  name: string
  display_name: string
  description: string
  /** Empty for those of no kind. */
  group?: string
  category?: string
  /** When it runs by itself, in words. */
  schedule: string
  /** It runs by itself. */
  enabled: boolean
  /** It may be run by hand. */
  triggerable: boolean
  manual_actions?: AdminTaskAction[]
}

/** One run of a task. Times are texts, as they are shown. */
export interface TaskExecution {
  log_id: string
  /** The task, or one of its actions. */
  job_id: string
  job_name: string
  status: 'pending' | 'running' | 'success' | 'failed' | 'timeout'
  /** The server that ran it. */
  instance_name?: string
  trigger_source_display: string
  scheduled_at: string
  executed_at?: string
  completed_at?: string
  /** Of one that still runs. */
  elapsed_seconds?: number
  duration_ms?: number
  /** What came of it, in words. */
  result_summary?: string
}

export interface TaskExecutionStatus {
  pending?: TaskExecution[]
  running?: TaskExecution[]
}

/** Those that have ended, newest first. */
export interface ExecutionHistoryPage {
  records: TaskExecution[]
  total: number
}

export interface DashboardStats {
  today: {
    totalUsers: number
    newUsers: number
    /** Users who opened the app on the day, in the seven and in the thirty days that end with it. */
    dau: number
    wau: number
    mau: number
  }
  /** A figure for each day. */
  trends: Record<'totalUsers' | 'newUsers' | 'dau' | 'wau' | 'mau', number[]> & { dates: string[] }
}

export const versionPlatforms = ['android', 'ios', 'harmony', 'all'] as const
export type VersionPlatform = (typeof versionPlatforms)[number]

/** What an operator says of a version. */
export interface VersionDraft {
  platform: VersionPlatform
  version_name: string
  /** A phone with a smaller one is offered the update. */
  build: number
  update_level: UpdateLevel
  /** Of the prompt; without one it names the version. */
  title: string | null
  changelog: string
  /** An article of the help site. */
  detail_url: string | null
  /** The stores whose users are offered it; all without one. */
  channels: string[] | null
  enabled: boolean
}

/** A version that is offered to users as an update, or was. */
export interface AppVersionRecord extends VersionDraft {
  id: string
  create_time: string
  update_time: string
}

export const getAdminTasks = get('/admin/tasks', enveloped(nullable(list<AdminTask>())))
/** The run waits for its turn then. */
export const triggerAdminTask = post('/admin/tasks/:name/trigger', enveloped(noContent))
export const getTaskExecutionStatus = get(
  '/admin/tasks/execution-status',
  enveloped(record<TaskExecutionStatus>()),
)
export const getExecutionHistory = get(
  '/admin/tasks/execution-history',
  enveloped(record<ExecutionHistoryPage>('records')),
  queryParams<{ page: number; page_size: number; start_date?: string; end_date?: string }>(),
)

export const getDashboardStats = get(
  '/admin/dashboard/stats',
  enveloped(record<DashboardStats>('today')),
  queryParams<{ days: number }>(),
)

/** Newest first. */
export const getAdminVersions = get(
  '/admin/versions',
  enveloped(record<{ items: AppVersionRecord[]; total: number }>('items')),
  queryParams<{ page: number; page_size: number; platform?: VersionPlatform; enabled?: boolean }>(),
)
/** The highest build that the phones of a platform are offered; `except` is the version that is being changed. */
export const getMaxBuild = get(
  '/admin/versions/max-build',
  enveloped(record<{ max_build?: number | null }>()),
  queryParams<{ platform: VersionPlatform; except?: string }>(),
)
export const createAdminVersion = post('/admin/versions', enveloped(createdId), jsonBody<VersionDraft>())
export const updateAdminVersion = put('/admin/versions/:id', enveloped(noContent), jsonBody<VersionDraft>())
export const toggleAdminVersion = patch(
  '/admin/versions/:id/toggle',
  enveloped(noContent),
  jsonBody<{ enabled: boolean }>(),
)
export const deleteAdminVersion = remove('/admin/versions/:id', enveloped(noContent))
