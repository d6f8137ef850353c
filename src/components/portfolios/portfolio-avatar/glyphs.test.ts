import { expect, test } from 'vitest'
import { avatarLetters, placeGlyphs } from './glyphs'

test.each([
  ['', ' alpha ', 'A'],
  ['', '养老定投', '养老'],
  ['', '2026计划', '20'],
  ['', ' ', 'P'],
  [' 一二三四五 ', 'alpha', '一二三四'],
  ['𠮷', '', '𠮷'],
  ['👨‍👩‍👧养老金计划', '', '👨‍👩‍👧养老金'],
  ['', '👨‍👩‍👧家底', '👨‍👩‍👧家'],
])('with the text "%s" and the name "%s" shows %s', (text, name, letters) =>
  expect(avatarLetters(text, name).join('')).toBe(letters),
)

test('gives each character its own cell', () => {
  expect(placeGlyphs(['养', '老'], 100)).toMatchObject([
    { size: 40, left: 8, top: 30 },
    { size: 40, left: 52, top: 30 },
  ])
  expect(placeGlyphs([...'一二三'], 80).map(({ left, top }) => [left, top])).toEqual([
    [11, 11],
    [42, 11],
    [27, 42],
  ])
})
