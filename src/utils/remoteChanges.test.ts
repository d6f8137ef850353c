// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { saveSetting } from '@/api/account'
import { createCashEntry, getCashAccounts } from '@/api/cash'
import type { Endpoint } from '@/api/endpoint'
import { getNotifications } from '@/api/messages'
import { createTagType, getTagTypes } from '@/api/tags'
import { useHomeStats } from '@/components/home/useHomeStats'
import { useQuery } from '@/composables/useQuery'
import { httpRequest } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../tests/localBackend'
import { onPage } from '../../tests/onPage'
import { checkRemoteChanges } from './remoteChanges'

let backend: LocalBackend
beforeEach(() => {
  setActivePinia(createPinia())
  backend = startLocalBackend()
})
afterEach(() => backend.end())

async function writeElsewhere(token: string, { path }: Endpoint, data: object) {
  const url = `http://127.0.0.1:8000/api/v1${path}`
  const headers = { Authorization: `Bearer ${token}` }
  const stored = await httpRequest({ url, method: 'POST', data, headers })
  expect(stored.statusCode, JSON.stringify(stored.data)).toBe(200)
}
const deposit = { currency: 'CNY', entry_type: 'deposit', amount: 5000, remark: '' } as const
const depositElsewhere = (token: string) => writeElsewhere(token, createCashEntry, deposit)

test('shows what another device has recorded, and refetches nothing without changes', async () => {
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { result: accounts } = onPage(() => useQuery(getCashAccounts, () => ({ ensure: true })))
  const { result: messages } = onPage(() => useQuery(getNotifications, () => ({ page: 1, page_size: 20 })))
  const balance = () => accounts.data.value?.[0]?.balance
  await Promise.all([accounts.settled(), messages.settled()])
  await checkRemoteChanges()
  const before = accounts.data.value
  const messagesBefore = messages.data.value
  await checkRemoteChanges()
  await flushPromises()
  await accounts.settled()
  expect(accounts.data.value).toBe(before)
  expect(messages.data.value).toBe(messagesBefore)

  await depositElsewhere(token)
  expect(balance()).toBe(0)
  await checkRemoteChanges()
  await flushPromises()
  await Promise.all([accounts.settled(), messages.settled()])
  expect(balance()).toBe(5000)
  expect(messages.data.value, 'a message may have come with it').not.toBe(messagesBefore)
})

test('shows changes of another device when the user returns soon after the start', async () => {
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { result: accounts } = onPage(() => useQuery(getCashAccounts, () => ({ ensure: true })))
  await accounts.settled()
  const { result: home } = onPage(useHomeStats)
  await home.settled()
  await depositElsewhere(token)
  await checkRemoteChanges()
  await flushPromises()
  await home.settled()
  expect(home.data.value?.totalAssets).toBe(5000)
})

test("the first check finds changes that don't affect the home tab, and ignores this device's own", async () => {
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { result: types } = onPage(() => useQuery(getTagTypes))
  const { result: accounts } = onPage(() => useQuery(getCashAccounts, () => ({ ensure: true })))
  const checkForChanges = async () => {
    await checkRemoteChanges()
    await flushPromises()
    await Promise.all([types.settled(), accounts.settled()])
  }
  const names = () => types.data.value?.map(({ name }) => name)
  await Promise.all([types.settled(), accounts.settled()])
  await writeElsewhere(token, createTagType, { name: '风险' })
  // A write on this device doesn't hide the change on the other one.
  await call(saveSetting, { body: { key: 'tx_list_density', value: 'compact' } })
  await checkForChanges()
  expect(names()).toContain('风险')

  await call(createCashEntry, { body: deposit })
  await flushPromises()
  await Promise.all([types.settled(), accounts.settled()])
  const before = accounts.data.value
  expect(before?.[0]?.balance).toBe(5000)
  await checkForChanges()
  expect(accounts.data.value).toBe(before)
})
