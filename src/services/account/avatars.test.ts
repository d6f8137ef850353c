import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { avatars } from './avatars'

test('every avatar has a picture', () => {
  expect(avatars).toHaveLength(31)
  expect(avatars.filter((path) => !existsSync(`public${path}`))).toEqual([])
})
