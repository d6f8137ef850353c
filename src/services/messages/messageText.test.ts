import { expect, test } from 'vitest'
import { splitAtLinks, timeAgo, withoutLinks } from './messageText'

test("links in a message are tappable, other addresses aren't", () => {
  const text = '见[指南](https://a.example/x)，或[此处](javascript:alert)'
  expect(splitAtLinks(text)).toEqual([
    { text: '见' },
    { text: '指南', url: 'https://a.example/x' },
    { text: '，或[此处](javascript:alert)' },
  ])
  expect(withoutLinks(text)).toBe('见指南，或[此处](javascript:alert)')
  expect(splitAtLinks('')).toEqual([])
})

test.each([
  ['2026-03-10T12:00:30', '刚刚'],
  ['2026-03-10T11:59:00', '1分钟前'],
  ['2026-03-10T11:00:00', '1小时前'],
  ['2026-03-03T13:00:00', '6天前'],
  ['2026-03-03T12:00:00', '2026-03-03'],
])('shows the time of a message of %s as %s', (sent, expected) => {
  expect(timeAgo(sent, Date.parse('2026-03-10T12:00:00+08:00'))).toBe(expected)
})
