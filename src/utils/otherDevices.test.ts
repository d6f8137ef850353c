// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { useHomeStats } from '@/components/home/useHomeStats'
import { useAnswer } from '@/composables/useAnswer'
import { httpRequest } from '@/platform/http'
import { getCashAccounts } from '@/records/cash'
import { getNotifications } from '@/records/messages'
import { useUserStore } from '@/stores/user'
import { startLocalBackend, type LocalBackend } from '../../tests/localBackend'
import { onPage } from '../../tests/onPage'
import { lookForChanges } from './otherDevices'

let backend: LocalBackend
beforeEach(() => {
  setActivePinia(createPinia())
  backend = startLocalBackend()
})
afterEach(() => backend.end())

async function depositElsewhere(token: string) {
  const url = 'http://127.0.0.1:8000/api/v1/cash/entries'
  const data = { currency: 'CNY', entry_type: 'deposit', amount: 5000, remark: '' }
  const headers = { Authorization: `Bearer ${token}` }
  const stored = await httpRequest({ url, method: 'POST', data, headers })
  expect(stored.statusCode, JSON.stringify(stored.data)).toBe(200)
}

test('what another device recorded comes on screen, and without news nothing is asked again', async () => {
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { result: accounts } = onPage(() => useAnswer(getCashAccounts, () => ({ ensure: true })))
  const { result: messages } = onPage(() => useAnswer(getNotifications, () => ({ page: 1, page_size: 20 })))
  const balance = () => accounts.data.value?.[0]?.balance
  await Promise.all([accounts.settled(), messages.settled()])
  await lookForChanges()
  const before = accounts.data.value
  const messagesBefore = messages.data.value
  await lookForChanges()
  await flushPromises()
  await accounts.settled()
  expect(accounts.data.value).toBe(before)
  expect(messages.data.value).toBe(messagesBefore)

  await depositElsewhere(token)
  expect(balance()).toBe(0)
  await lookForChanges()
  await flushPromises()
  await Promise.all([accounts.settled(), messages.settled()])
  expect(balance()).toBe(5000)
  expect(messages.data.value, 'a message may have come with it').not.toBe(messagesBefore)
})

test('who takes the phone up again soon after its start finds what was recorded elsewhere meanwhile', async () => {
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { result: accounts } = onPage(() => useAnswer(getCashAccounts, () => ({ ensure: true })))
  await accounts.settled()
  const { result: home } = onPage(useHomeStats)
  await home.settled()
  await depositElsewhere(token)
  await lookForChanges()
  await flushPromises()
  await home.settled()
  expect(home.data.value?.totalAssets).toBe(5000)
})
