import { expect, test } from 'vitest'
import { applyVersions, mergeEdits, trackEdits } from './mergeEdits'

const named = (...ids: string[]) => ids.map((id) => ({ id, name: id }))

test.each<[string, object, object, object, object]>([
  [
    'keeps a field that only another device changed',
    { name: 'a', sum: 2 },
    { name: 'a', sum: 1 },
    { name: 'b', sum: 1 },
    { name: 'b', sum: 2 },
  ],
  ["takes the user's value if both devices changed a field", { sum: 2 }, { sum: 1 }, { sum: 3 }, { sum: 3 }],
  [
    'keeps items that either device added',
    { ids: ['a', 'b'] },
    { ids: ['a'] },
    { ids: ['a', 'c'] },
    { ids: ['a', 'c', 'b'] },
  ],
  [
    'removes items that either device removed',
    { ids: ['b', 'c'] },
    { ids: ['a', 'b', 'c'] },
    { ids: ['a', 'c'] },
    { ids: ['c'] },
  ],
  [
    "keeps the user's order",
    { ids: ['a', 'b'] },
    { ids: ['a', 'b'] },
    { ids: ['b', 'a'] },
    { ids: ['b', 'a'] },
  ],
  [
    'keeps the order of another device if the user only adds or renames items',
    { tags: named('b', 'd', 'a') },
    { tags: named('a', 'b') },
    { tags: [{ id: 'a', name: 'A' }, ...named('b', 'c')] },
    { tags: [...named('b', 'd'), { id: 'a', name: 'A' }, ...named('c')] },
  ],
  [
    'finds an item by its id if another device renamed it',
    { people: [{ id: 'a', name: 'Ann' }] },
    { people: named('a') },
    { people: named('a', 'b') },
    {
      people: [
        { id: 'a', name: 'Ann' },
        { id: 'b', name: 'b' },
      ],
    },
  ],
  [
    'renames one item and keeps another one that was added meanwhile',
    { tags: named('a', 'b') },
    { tags: named('a') },
    { tags: [{ id: 'a', name: 'A' }] },
    {
      tags: [
        { id: 'a', name: 'A' },
        { id: 'b', name: 'b' },
      ],
    },
  ],
  [
    "doesn't add an item twice that an earlier attempt stored",
    { tags: [{ id: 'x', name: 'new' }] },
    { tags: [] },
    {
      tags: [
        { id: null, name: 'new' },
        { id: null, name: 'newer' },
      ],
    },
    {
      tags: [
        { id: 'x', name: 'new' },
        { id: null, name: 'newer' },
      ],
    },
  ],
  [
    'replaces lists without ids as a whole',
    { steps: [[1]] },
    { steps: [] },
    { steps: [[2]] },
    { steps: [[2]] },
  ],
  ['removes a field that the user cleared', { a: '1', b: '2' }, { a: '1' }, {}, { b: '2' }],
])('%s', (_, now, before, mine, expected) => {
  expect(mergeEdits(now, before, mine)).toEqual(expected)
})

test('an amount keeps the currency in which it was typed', () => {
  const before = { name: 'a', amount: '1', currency: 'CNY' }
  const now = { name: 'b', amount: '1', currency: 'USD' }
  const mine = { ...before, amount: '2' }
  expect(mergeEdits(now, before, mine, [['amount', 'currency']])).toEqual({ ...mine, name: 'b' })
})

test.each<[string, object, object, object, object]>([
  [
    'a field and an added one',
    { name: 'a', targets: {} },
    { name: 'b', note: 'x' },
    { name: 'a', targets: {} },
    { name: 'a', targets: {} },
  ],
  ['ids', { ids: ['a', 'b'] }, { ids: ['b', 'c'] }, { ids: ['b', 'a'] }, { ids: ['b', 'a'] }],
  [
    'a renamed item',
    { tags: named('a', 'b') },
    { tags: [{ id: 'a', name: 'A' }, ...named('b')] },
    { tags: named('a', 'b') },
    { tags: named('a', 'b') },
  ],
])('saves what the user changes back after a lost response: %s', (_, stored, first, back, expected) => {
  for (const isStored of [true, false]) {
    const edits = trackEdits<object>(stored)
    const sent = edits.mergeForSaving(stored, first)
    // A refetch before the backend has stored the first version doesn't matter.
    edits.merge(stored, sent)
    const latest = { ...(isStored ? sent : stored), elsewhere: 1 }
    expect(edits.mergeForSaving(latest, back)).toEqual({ ...expected, elsewhere: 1 })
  }
})

test("follows another device's changes while the user edits another field", () => {
  const edits = trackEdits({ name: 'a', note: '' })
  let form = { name: 'a', note: 'x' }
  for (const name of ['b', 'c']) form = edits.merge({ name, note: '' }, form)
  expect(form).toEqual({ name: 'c', note: 'x' })
})

test('a new item that was stored without a response can still be renamed or removed', () => {
  const added = (name: string) => ({ tags: [{ key: 'k', id: null, name }] })
  const stored = { tags: [{ key: 'x', id: 'x', name: 'new' }] }
  const edits = () => {
    const tracked = trackEdits<{ tags: { key: string; id: string | null; name: string }[] }>({ tags: [] })
    tracked.mergeForSaving({ tags: [] }, added('new'))
    return tracked
  }
  expect(edits().mergeForSaving(stored, added('newer'))).toEqual({
    tags: [{ key: 'k', id: 'x', name: 'newer' }],
  })
  expect(edits().mergeForSaving(stored, { tags: [] })).toEqual({ tags: [] })
})

test('applies what the user has changed since a form was opened, also if it was sent and changed back', () => {
  const opened = { size: 1, remark: '' }
  const sent = { size: 2, remark: '' }
  const versions = [opened, sent, { size: 1, remark: 'x' }]
  // Whether the second version was stored or not.
  for (const size of [1, 2]) expect(applyVersions({ size, remark: '' }, versions)).toEqual(versions[2])
  // Another device has changed the size, but the user hasn't.
  expect(applyVersions({ size: 3, remark: '' }, [opened, { ...opened, remark: 'x' }])).toEqual({
    size: 3,
    remark: 'x',
  })
})
