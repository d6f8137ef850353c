import { expect, test } from 'vitest'
import { createScenes } from './scenes'

test('only the phone that scanned a code can confirm it, repeatedly, until it expires', () => {
  let now = new Date('2026-03-02T04:00:00Z')
  const scenes = createScenes({ now: () => now, today: () => '2026-03-02' })
  const { id, secret } = scenes.open()
  const expiredText = '二维码已过期或已被使用'
  expect(() => scenes.confirm(id, 'ann')).toThrow(expiredText)
  expect([scenes.scan(id, 'ann'), scenes.scan(id, 'ann')]).toEqual(['scanned', 'scanned'])
  expect(() => scenes.scan(id, 'ben')).toThrow(expiredText)
  expect(() => scenes.confirm(id, 'ben')).toThrow(expiredText)
  expect([scenes.confirm(id, 'ann'), scenes.confirm(id, 'ann')]).toEqual(['confirmed', 'confirmed'])
  expect(scenes.progressOf(secret)).toMatchObject({ progress: 'confirmed', user: 'ann' })
  // The code on the screen alone signs nobody in.
  expect(scenes.progressOf(id)).toBeUndefined()

  const other = scenes.open()
  scenes.scan(other.id, 'ben')
  scenes.confirm(other.id, 'ben')
  scenes.cancelFor('ben')
  expect([scenes.progressOf(other.secret), scenes.progressOf(secret)?.user]).toEqual([undefined, 'ann'])

  now = new Date('2026-03-02T04:05:00Z')
  expect(() => scenes.confirm(id, 'ann')).toThrow(expiredText)
  expect(scenes.progressOf(secret)).toBeUndefined()
})
