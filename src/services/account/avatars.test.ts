import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { avatars } from './avatars'

test('there is a picture for every avatar', () => {
  expect(avatars).toHaveLength(31)
  expect(avatars.filter((path) => !existsSync(`public${path}`))).toEqual([])
})
