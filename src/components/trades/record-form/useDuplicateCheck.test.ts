import { expect, test, vi } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { useDuplicateCheck } from './useDuplicateCheck'

test('a check that fails stands only in the way of a try whose forerunner may be stored', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { passesSameDay, remember } = useDuplicateCheck()
  const offline = () => Promise.reject({ errMsg: 'request:fail' })
  expect(await passesSameDay(offline)).toBe(true)
  remember({ statusCode: 422 })
  expect(await passesSameDay(offline)).toBe(true)

  remember({ errMsg: 'request:fail timeout' })
  expect(await passesSameDay(offline)).toBe(false)
  expect(openLayers.toast?.title).toContain('无法核对')
  expect(await passesSameDay(() => Promise.resolve(null))).toBe(true)

  const duplicate = { matched_date: '2026-03-02', direction: 'buy', existing_amount: 100 }
  const asked = passesSameDay(() => Promise.resolve(duplicate))
  await vi.waitFor(() => expect(openLayers.dialogs).toHaveLength(1))
  openLayers.dialogs[0]?.close({ confirm: false, content: '' })
  expect(await asked).toBe(false)
})
