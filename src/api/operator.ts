import {
  createdId,
  enveloped,
  get,
  jsonBody,
  list,
  noContent,
  patch,
  post,
  put,
  queryParams,
  record,
  remove,
} from './endpoint'
import type { UpdateLevel } from './messages'

/** The operators' console. The backend rejects requests of all other users. */

/** An additional action of a task, only started manually. */
export interface AdminTaskAction {
  name: string
  label: string
  /** Shown before the action starts. */
  confirm_desc: string
}

/** A task that runs on a schedule or is started by an operator. */
export interface AdminTask {
  name: string
  display_name: string
  description: string
  group?: string
  category?: string
  /** The schedule for display, e.g. "每天 03:30". */
  schedule: string
  /** Whether the task runs on schedule. */
  enabled: boolean
  /** Whether operators can start the task. */
  triggerable: boolean
  manual_actions?: AdminTaskAction[]
}

/** One execution of a task. Times are formatted texts. */
export interface TaskExecution {
  log_id: string
  /** The name of the task or the action. */
  job_id: string
  job_name: string
  status: 'pending' | 'running' | 'success' | 'failed' | 'timeout'
  /** The server that executed the task. */
  instance_name?: string
  trigger_source_display: string
  scheduled_at: string
  executed_at?: string
  completed_at?: string
  /** Only while the task is running. */
  elapsed_seconds?: number
  duration_ms?: number
  result_summary?: string
}

export interface TaskExecutionStatus {
  pending?: TaskExecution[]
  running?: TaskExecution[]
}

/** Finished executions, newest first. */
export interface ExecutionHistoryPage {
  records: TaskExecution[]
  total: number
}

export interface DashboardStats {
  today: {
    totalUsers: number
    newUsers: number
    /** Active users on the day, and in the 7 and 30 days up to it. */
    dau: number
    wau: number
    mau: number
  }
  /** One value per day. */
  trends: Record<'totalUsers' | 'newUsers' | 'dau' | 'wau' | 'mau', number[]> & { dates: string[] }
}

export const versionPlatforms = ['android', 'ios', 'harmony', 'all'] as const
export type VersionPlatform = (typeof versionPlatforms)[number]

/** The editable fields of a version. */
export interface VersionDraft {
  platform: VersionPlatform
  version_name: string
  /** Phones with a lower build number are offered the update. */
  build: number
  update_level: UpdateLevel
  /** The dialog's title. Null: the version's name. */
  title: string | null
  changelog: string
  detail_url: string | null
  /** The app stores whose users are offered the version; null for all. */
  channels: string[] | null
  enabled: boolean
}

/** A published version of the app, possibly disabled. */
export interface AppVersionRecord extends VersionDraft {
  id: string
  create_time: string
  update_time: string
}

export const getAdminTasks = get('/admin/tasks', enveloped(list<AdminTask>()))
/** Adds the execution to the queue. */
export const triggerAdminTask = post('/admin/tasks/:name/trigger', enveloped(noContent))
export const getTaskExecutionStatus = get(
  '/admin/tasks/execution-status',
  enveloped(record<TaskExecutionStatus>()),
)
export const getExecutionHistory = get(
  '/admin/tasks/execution-history',
  enveloped(record<ExecutionHistoryPage>('records', { records: [] })),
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
  enveloped(record<{ items: AppVersionRecord[]; total: number }>('items', { items: [] })),
  queryParams<{ page: number; page_size: number; platform?: VersionPlatform; enabled?: boolean }>(),
)
/** The highest published build number of a platform, excluding the version `except`. */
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
