import { get, noContent, post, postQuery, queryParams, record } from './endpoint'
import type { UploadTicket } from './feedback'

/** A message of the service to one user. */
export interface Notification {
  id: number | string
  type?: string
  title: string
  content: string
  is_read?: boolean
  read_time?: string | null
  create_time?: string
  action_type?: string
  /** Where the message's action leads; also sent as JSON text. */
  action_data?: NotificationActionData | string | null
  extra_data?: Record<string, unknown> | null
  detail_url?: string
}

export interface NotificationActionData {
  /** Path of a page of the app. */
  page?: string
  asset_id?: string | number
  feedback_id?: string | number
  params?: Record<string, unknown>
  url?: string
  /** Tried when the first address can't be opened. */
  backup_url?: string
}

export interface UnreadCount {
  total_unread: number
  important_unread?: number
}

/** Which messages a list shows; without one, all. */
export type NotificationFilter = 'unread' | 'important' | 'normal'

/** Newest first. */
export interface NotificationPage {
  list: Notification[]
  /** All that match. */
  total: number
  unread_count: number
}

export interface ImportantUnread {
  has_unread: boolean
  messages?: Notification[]
}

/** One published version of the app. */
export interface VersionInfo {
  version_name: string
  /** Compared with the installed build. */
  build: number
  title: string
  changelog: string
  /** A page that explains the release. */
  detail_url: string
  store_url: string
  /** Tried when the first address can't be opened. */
  store_backup_url: string
}

export type UpdateLevel = 'normal' | 'important'

/** What GET "/versions/check" answers. */
export interface VersionCheckResult {
  has_update: boolean
  /** The version to offer; there with `has_update`. */
  version_info?: VersionInfo | null
  /** The newest published version, also when it is the installed one; older backends leave it out. */
  latest_version_info?: VersionInfo | null
  update_level?: UpdateLevel
  /** The release that is installed, with its notes. */
  current_version_info?: VersionInfo | null
}

export interface VersionQuestion {
  platform: 'ios' | 'android' | 'harmony'
  build: number
  version_name?: string
  channel?: string
}

export const getUnreadCount = get('/notifications/unread-count', record<UnreadCount>('total_unread'))
export const getNotifications = get(
  '/notifications/',
  record<NotificationPage>('list'),
  queryParams<{ page: number; page_size: number; type?: NotificationFilter }>(),
)
export const getNotification = get('/notifications/:id', record<Notification>('id'))
export const markAllNotificationsRead = post('/notifications/read-all', noContent)
export const getImportantUnread = get(
  '/notifications/important-unread',
  record<ImportantUnread>('has_unread'),
)
export const markNotificationRead = post('/notifications/:id/read', noContent)
export const dismissNotificationPopup = post('/notifications/:id/dismiss-popup', noContent)
export const checkVersion = get(
  '/versions/check',
  record<VersionCheckResult>('has_update'),
  queryParams<VersionQuestion>(),
)
export const getVisionUpload = postQuery(
  '/imports/vision/upload-token',
  record<UploadTicket>('upload_url'),
  queryParams<{ file_ext: string; scene?: string }>(),
)
