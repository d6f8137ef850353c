import type { Notification } from '../../../src/records/messages'
import type { Account } from '../../account'

type News = Pick<Notification, 'title' | 'content'> & {
  /** The day it belongs to, which may have passed while nobody opened the app. */
  date: string
  type?: 'important' | 'normal'
  /** The page that it leads to. */
  page: string
  params?: Record<string, string>
}

/** Writes a message to the user. */
export function tell(account: Account, { date, type = 'normal', page, params, ...text }: News): void {
  let id = account.count('notifications') + 1
  while (account.get('notifications', String(id))) id += 1
  const now = account.clock.now().toISOString()
  account.put('notifications', String(id), {
    ...{ id, type, ...text, is_read: false },
    create_time: date < account.today ? new Date(`${date}T09:00:00+08:00`).toISOString() : now,
    action_type: 'open_page',
    action_data: { page, params },
  })
}
