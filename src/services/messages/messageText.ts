import { formatDate, parseServerDate, serverDay } from '@/utils/format'
import { serviceNow } from '@/utils/serviceDay'

export interface TextPart {
  text: string
  /** The target of a link; undefined for plain text. */
  url?: string
}

const links = /\[([^\]]+)\]\((https?:\/\/[^\s)]+)\)/g

/** Splits a text at its links, written "[label](https://…)". */
export function splitAtLinks(text = ''): TextPart[] {
  const parts: TextPart[] = []
  let end = 0
  for (const link of text.matchAll(links)) {
    if (link.index > end) parts.push({ text: text.slice(end, link.index) })
    parts.push({ text: link[1]!, url: link[2] })
    end = link.index + link[0].length
  }
  return end < text.length ? [...parts, { text: text.slice(end) }] : parts
}

export const withoutLinks = (text = '') => text.replace(links, '$1')

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** The time since a message was sent; after a week, its date. */
export function timeAgo(
  sent: string | undefined,
  now = serviceNow(),
  asDay: (day: string) => string = formatDate,
): string {
  const date = parseServerDate(sent)
  if (!date) return ''
  const age = now - date.getTime()
  if (age < minute) return '刚刚'
  if (age < hour) return `${Math.floor(age / minute)}分钟前`
  if (age < day) return `${Math.floor(age / hour)}小时前`
  return age < 7 * day ? `${Math.floor(age / day)}天前` : asDay(serverDay(sent))
}
