import { get, noContent, post, postQuery, queryParams, record } from './endpoint'
import type { UploadTicket } from './feedback'

/** A notification from the service to one user. */
export interface Notification {
  id: number | string
  type?: string
  title: string
  content: string
  is_read?: boolean
  read_time?: string | null
  create_time?: string
  action_type?: string
  /** The target of the notification's button; possibly as JSON text. */
  action_data?: NotificationActionData | string | null
  /** The hosted service may send the target here, or in `extra_data`. */
  actionData?: NotificationActionData | string | null
  extra_data?: Record<string, unknown> | null
  detail_url?: string
}

export interface NotificationActionData {
  /** The path of a page in the app. */
  page?: string
  asset_id?: string | number
  feedback_id?: string | number
  params?: Record<string, unknown>
  url?: string
  /** Used if `url` can't be opened. */
  backup_url?: string
}

export interface UnreadCount {
  total_unread: number
  important_unread?: number
}

/** Which notifications to return. Default: all. */
export type NotificationFilter = 'unread' | 'important' | 'normal'

/** A page of notifications, newest first. */
export interface NotificationPage {
  list: Notification[]
  /** The number of matching notifications. */
  total: number
  unread_count: number
}

export interface ImportantUnread {
  has_unread: boolean
  messages?: Notification[]
}

/** A published version of the app. */
export interface VersionInfo {
  version_name: string
  /** Compared with the build number of the installed app. */
  build: number
  title: string
  changelog: string
  detail_url: string
  store_url: string
  /** Used if `store_url` can't be opened. */
  store_backup_url: string
}

export type UpdateLevel = 'normal' | 'important'

export interface VersionCheckResult {
  has_update: boolean
  /** The version to offer, if `has_update`. */
  version_info?: VersionInfo | null
  /** The latest published version, also if it is installed; missing in older backends. */
  latest_version_info?: VersionInfo | null
  update_level?: UpdateLevel
  /** The installed version with its release notes. */
  current_version_info?: VersionInfo | null
}

export interface VersionParams {
  platform: 'ios' | 'android' | 'harmony'
  build: number
  version_name?: string
  channel?: string
}

export const getUnreadCount = get(
  '/notifications/unread-count',
  record<UnreadCount>('total_unread', { total_unread: 0 }),
)
export const getNotifications = get(
  '/notifications/',
  record<NotificationPage>('list', { list: [] }),
  queryParams<{ page: number; page_size: number; type?: NotificationFilter }>(),
)
export const getNotification = get('/notifications/:id', record<Notification>('id'))
export const markAllNotificationsRead = post('/notifications/read-all', noContent)
export const getImportantUnread = get(
  '/notifications/important-unread',
  record<ImportantUnread>('has_unread', { has_unread: false }),
)
export const markNotificationRead = post('/notifications/:id/read', noContent)
export const dismissNotificationPopup = post('/notifications/:id/dismiss-popup', noContent)
export const checkVersion = get(
  '/versions/check',
  record<VersionCheckResult>('has_update', { has_update: false }),
  queryParams<VersionParams>(),
)
export const getVisionUpload = postQuery(
  '/imports/vision/upload-token',
  record<UploadTicket>('upload_url'),
  queryParams<{ file_ext: string; scene?: string }>(),
)
