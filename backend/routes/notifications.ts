import { Hono } from 'hono'
import type { Notification, UnreadCount } from '../../src/records/messages'
import { fail, userId, type Context } from '../context'

/** A message as kept: one that was put off stays unread but no longer opens by itself. */
type StoredNotification = Notification & { popup_dismissed?: boolean }

const isImportant = ({ type }: Notification) => type === 'urgent' || type === 'important'

export function notifications({ store, clock }: Context): Hono {
  const routes = new Hono()
  const unread = (owner: string) =>
    store.list<StoredNotification>('notifications', owner).filter((message) => !message.is_read)

  function change(owner: string, id: string, changes: Partial<StoredNotification>) {
    const message = store.get<StoredNotification>('notifications', owner, id) ?? fail(404, '消息不存在')
    store.put('notifications', owner, id, { ...message, ...changes })
  }

  routes.get('/notifications/unread-count', (call) => {
    const messages = unread(userId(call))
    const data: UnreadCount = {
      total_unread: messages.length,
      important_unread: messages.filter(isImportant).length,
    }
    return call.json({ code: 0, data })
  })

  routes.get('/notifications/important-unread', (call) => {
    const messages = unread(userId(call))
      .filter((message) => isImportant(message) && !message.popup_dismissed)
      .map(({ popup_dismissed: _dismissed, ...message }) => message)
    return call.json({ code: 0, data: { has_unread: messages.length > 0, messages } })
  })

  routes.post('/notifications/:id/read', (call) => {
    const read_time = clock.now().toISOString()
    change(userId(call), call.req.param('id'), { is_read: true, read_time })
    return call.json({ code: 0, data: {} })
  })

  routes.post('/notifications/:id/dismiss-popup', (call) => {
    change(userId(call), call.req.param('id'), { popup_dismissed: true })
    return call.json({ code: 0, data: {} })
  })

  return routes
}
