import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { onPage } from '../../../tests/onPage'
import { useQuickRecordVisibility } from './useQuickRecordVisibility'

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

test.each([
  [false, false],
  ['false', false],
  [0, true],
  ['', true],
  [null, 'fallback'],
  [undefined, 'fallback'],
  ['refused', 'fallback'],
])('shows or hides the button with the setting %j', async (value, expected) => {
  const status = value === 'refused' ? 400 : 200
  setTransport(() => Response.json({ settings: { quick_record_home: value } }, { status }))
  const both = [true, false].map((fallback) => {
    const { result } = onPage(() => useQuickRecordVisibility('quick_record_home', fallback))
    expect(result.visible.value).toBe(fallback)
    return result
  })
  await flushPromises()
  const shown = expected === 'fallback' ? [true, false] : [expected, expected]
  expect(both.map(({ visible }) => visible.value)).toEqual(shown)
})
