import { momentInChina, shiftDays } from '../../../src/api/days'
import type { Notification } from '../../../src/api/messages'
import type { Account } from '../../accounts/account'
import type { Collections } from '../../schema/collections'
import type { NotificationDigest } from '../../schema/messages'

export type NotificationDraft = Pick<Notification, 'title' | 'content'> & {
  /** The date of the event, which may be in the past if the app wasn't opened. */
  date: string
  type?: 'important' | 'normal'
  /** The page that the notification opens. */
  page: string
  params?: Record<string, string>
  /** The subject of recurring notifications, by which they are combined. */
  about?: string
}

/** In days. Older notifications on one subject are combined. */
const month = 31
/** In days. Older notifications don't pop up, but those of a weekend do. */
const freshDays = 3

/** Creates a notification. Put the names of the user's data in 「」, so that the app can hide them. */
export function sendNotification(account: Account, draft: NotificationDraft): void {
  const { date, type = 'normal', page, params, about, title, content } = draft
  const { today } = account
  const isLongPast = date < shiftDays(today, -month)
  const digest = about !== undefined && isLongPast ? addToDigest(account, about, title, date) : undefined
  const id = digest?.id ?? nextId(account)
  account.put('notifications', String(id), {
    id,
    type,
    title,
    content: digest?.id
      ? `${content}\n${digest.since} 至 ${date} 这样的消息共有 ${digest.count} 条，合成了这一条。`
      : content,
    is_read: false,
    popup_until: shiftDays(date, freshDays),
    create_time: momentOf(account, date),
    action_type: 'open_page',
    action_data: { page, params },
    ...(digest && {
      pile: { about, since: digest.since, count: digest.count, told_on: today } as NotificationDigest,
    }),
  })
}

export const popsUp = ({ today }: Account, message: Collections['notifications']): boolean =>
  !message.popup_dismissed && (message.popup_until ?? today) >= today

export function markRead(account: Account, message: Collections['notifications']): void {
  const read_time = account.clock.now().toISOString()
  account.put('notifications', String(message.id), { ...message, is_read: true, read_time })
}

/** Marks the notifications that lead to this id as read, as the user has seen their target. */
export function markReadAbout(account: Account, id: string): void {
  for (const message of account.list('notifications')) {
    const { action_data: leadsTo, is_read } = message
    if (!is_read && typeof leadsTo === 'object' && leadsTo?.params?.id === id) markRead(account, message)
  }
}

/** The current time if the date is today, otherwise 9 a.m. on that date. */
export const momentOf = ({ clock }: Account, date: string): string =>
  (date === clock.today() ? clock.now() : momentInChina(date, '09:00')).toISOString()

function nextId(account: Account): number {
  let id = account.count('notifications') + 1
  while (account.get('notifications', String(id))) id += 1
  return id
}

/**
 * Combines old notifications: after a year's absence, a daily plan has one notification for its first eleven months.
 * A subject can have several kinds of notifications, which are counted separately.
 */
function addToDigest(account: Account, about: string, title: string, date: string) {
  const { today } = account
  const former = account
    .list('notifications')
    .findLast((each) => each.pile?.about === about && each.title === title && each.pile.told_on === today)
  return {
    id: former?.id,
    since: former?.pile?.since ?? date,
    count: (former?.pile?.count ?? 0) + 1,
  }
}

/** Replaces ids from former versions that aren't numbers, as the app can't request them. */
export function numberMessages(account: Account): void {
  for (const message of account.list('notifications')) {
    if (/^\d+$/.test(String(message.id))) continue
    account.remove('notifications', String(message.id))
    const id = nextId(account)
    account.put('notifications', String(id), { ...message, id })
  }
}
