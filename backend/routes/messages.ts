import { newestFirst } from '../../src/api/days'
import { noContent, post } from '../../src/api/endpoint'
import {
  checkVersion,
  dismissNotificationPopup,
  getImportantUnread,
  getNotification,
  getNotifications,
  getUnreadCount,
  getVisionUpload,
  markAllNotificationsRead,
  markNotificationRead,
  type Notification,
} from '../../src/api/messages'
import type { Account } from '../accounts/account'
import { markRead, popsUp } from '../books/messages/messages'
import { issueTicket } from '../files/uploads'
import { inEnvelope, serve, serveAnyone } from '../http/serve'
import { fail } from '../input/apiError'
import { pageOf } from '../input/paging'
import { checkInstalled } from '../operator/versions'
import type { Collections } from '../schema/collections'

/** Notifications, app versions and telemetry. */
export const messages = [
  ...[
    serve(getUnreadCount, ({ account }) => {
      const waiting = unreadMessages(account)
      return { total_unread: waiting.length, important_unread: waiting.filter(isImportant).length }
    }),
    serve(getImportantUnread, ({ account }) => {
      const shown = unreadMessages(account)
        .filter((message) => isImportant(message) && popsUp(account, message))
        .map((message) => shownMessage(account, message))
      return { has_unread: shown.length > 0, messages: shown }
    }),
    serve(getNotifications, ({ account, page, page_size, type }) => {
      const found = newestMessages(account).filter((message) => matches(message, type))
      return {
        list: pageOf(found, page, page_size).map((message) => shownMessage(account, message)),
        total: found.length,
        unread_count: unreadMessages(account).length,
      }
    }),
    serve(markAllNotificationsRead, ({ account }) => {
      for (const message of unreadMessages(account)) markRead(account, message)
    }),
    serve(getNotification, ({ account, id }) => shownMessage(account, requireMessage(account, id))),
    serve(markNotificationRead, ({ account, id }) => markRead(account, requireMessage(account, id))),
    serve(dismissNotificationPopup, ({ account, id }) =>
      account.put('notifications', id, { ...requireMessage(account, id), popup_dismissed: true }),
    ),
    serve(getVisionUpload, ({ account, file_ext }, { origin }) =>
      issueTicket(account, 'vision', file_ext, origin),
    ),
  ].map(inEnvelope),

  serveAnyone(checkVersion, ({ platform, build = '', channel }, context) => {
    if (!/^\d{1,9}$/.test(build)) fail(422, '版本号无效')
    return checkInstalled(context, { platform, build: Number(build), channel })
  }),

  // Telemetry is accepted but not evaluated here.
  ...(['events/batch', 'session/start', 'session/end', 'perf/batch'] as const).map((path) =>
    serveAnyone(post(`/analytics/${path}`, noContent), () => {}),
  ),
]

const isImportant = ({ type }: Notification) => type === 'urgent' || type === 'important'

const shownMessage = (
  account: Account,
  { popup_dismissed: _dismissed, popup_until: _until, pile: _pile, ...message }: Collections['notifications'],
): Notification => ({
  ...message,
  is_read: message.is_read ?? false,
  action_data: currentTarget(account, message.action_data),
})

/** The holding that the message leads to may be in another portfolio by now. */
function currentTarget({ book }: Account, target: Notification['action_data']): Notification['action_data'] {
  if (!target || typeof target === 'string') return target
  const holding = book.holding(String(target.params?.assetId ?? ''))
  return holding ? { ...target, params: { ...target.params, id: holding.portfolio_id } } : target
}

const matches = (message: Notification, type?: string) => {
  if (type === 'unread') return !message.is_read
  return !type || isImportant(message) === (type === 'important')
}

const newestMessages = (account: Account) =>
  account
    .list('notifications')
    .reverse()
    .sort(newestFirst(({ create_time = '' }) => create_time))

const unreadMessages = (account: Account) =>
  account.list('notifications').filter((message) => !message.is_read)

const requireMessage = (account: Account, id: string) =>
  account.get('notifications', id) ?? fail(404, '消息不存在')
