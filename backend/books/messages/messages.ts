import { momentInChina, shiftDays } from '../../../src/api/days'
import type { Notification } from '../../../src/api/messages'
import type { Account } from '../../accounts/account'
import type { Collections } from '../../schema/collections'
import type { NotificationDigest } from '../../schema/messages'

export type NotificationDraft = Pick<Notification, 'title' | 'content'> & {
  /** The day it belongs to, which may have passed while nobody opened the app. */
  date: string
  type?: 'important' | 'normal'
  /** The page that it leads to. */
  page: string
  params?: Record<string, string>
  /** Of what comes again and again: what it is about. */
  about?: string
}

/** So long a message stands on its own, however late it is written. */
const month = 31
/** Nobody is interrupted by what is older; a weekend is not. */
const freshDays = 3

/** Writes a message to the user. Names of the user's own things stand in 「」, where the app can hide them. */
export function sendNotification(account: Account, news: NotificationDraft): void {
  const { date, type = 'normal', page, params, about, title, content } = news
  const { today } = account
  const isLongPast = date < shiftDays(today, -month)
  const pile = about !== undefined && isLongPast ? addToDigest(account, about, date) : undefined
  const id = pile?.id ?? nextId(account)
  account.put('notifications', String(id), {
    id,
    type,
    title,
    content: pile?.id
      ? `${content}\n${pile.since} 至 ${date} 这样的消息共有 ${pile.count} 条，合成了这一条。`
      : content,
    is_read: false,
    popup_dismissed: date < shiftDays(today, -freshDays),
    create_time: momentOf(account, date),
    action_type: 'open_page',
    action_data: { page, params },
    ...(pile && {
      pile: { about, since: pile.since, count: pile.count, told_on: today } as NotificationDigest,
    }),
  })
}

export function markRead(account: Account, message: Collections['notifications']): void {
  const read_time = account.clock.now().toISOString()
  account.put('notifications', String(message.id), { ...message, is_read: true, read_time })
}

/** Who has seen what a message leads to has read it. */
export function markReadAbout(account: Account, id: string): void {
  for (const message of account.list('notifications')) {
    const { action_data: leadsTo, is_read } = message
    if (!is_read && typeof leadsTo === 'object' && leadsTo?.params?.id === id) markRead(account, message)
  }
}

/** Now, when it is that day, and its morning otherwise. */
export const momentOf = ({ clock }: Account, date: string): string =>
  (date === clock.today() ? clock.now() : momentInChina(date, '09:00')).toISOString()

function nextId(account: Account): number {
  let id = account.count('notifications') + 1
  while (account.get('notifications', String(id))) id += 1
  return id
}

/** After a year away, a plan that ran every day has one message about its first eleven months. */
function addToDigest(account: Account, about: string, date: string) {
  const { today } = account
  const former = account
    .list('notifications')
    .findLast(({ pile }) => pile?.about === about && pile.told_on === today)
  return {
    id: former?.id,
    since: former?.pile?.since ?? date,
    count: (former?.pile?.count ?? 0) + 1,
  }
}

/** Messages once had ids of letters, by which the app can't ask for them. */
export function numberMessages(account: Account): void {
  for (const message of account.list('notifications')) {
    if (/^\d+$/.test(String(message.id))) continue
    account.remove('notifications', String(message.id))
    const id = nextId(account)
    account.put('notifications', String(id), { ...message, id })
  }
}
