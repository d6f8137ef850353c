import { expect, test } from 'vitest'
import { readTarget } from './notices'

test.each([
  [{ action_data: { page: 'a' }, extra_data: { page: 'b' } }, 'a'],
  [{ action_data: '', actionData: '{"page":"a"}', extra_data: { page: 'b' } }, 'a'],
  [{ action_data: '', extra_data: { page: 'b' } }, 'b'],
  [{ action_data: '', extra_data: null }, undefined],
])('finds the page to which %j leads', (message, page) => expect(readTarget(message).page).toBe(page))
