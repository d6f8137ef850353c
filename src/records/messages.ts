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
