import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UserStats } from '@/api/account'
import type { VersionCheckResult } from '@/api/messages'
import { browserHost } from '@/platform/browserHost'
import { chromeState } from '@/platform/chrome'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import { simulatedHost } from '@/platform/simulatedHost'
import { setTabBarRedDotFlag } from '@/services/messages/tabbarRedDot'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../tests/expectConsole'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import My from './my.vue'

let page: VueWrapper
let calls: string[]
/** The backend's responses by path; other paths get an empty one. */
let responses: { '/auth/me/stats'?: UserStats | Promise<UserStats>; '/versions/check'?: VersionCheckResult }

beforeEach(() => {
  expectConsole('[pnlColor]')
  setActivePinia(createPinia())
  calls = []
  responses = {}
  setTransport(async (request) => {
    const path = new URL(request.url).pathname.replace('/api/v1', '')
    calls.push(path)
    return new Response(JSON.stringify((await responses[path as keyof typeof responses]) ?? null))
  })
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  setTransport()
  installPhoneHost(browserHost)
  vi.useRealTimers()
})

const open = async () => (page = await openPage('pages/my/my', My))
const settle = async () => {
  for (let round = 0; round < 10; round++) await flushPromises()
}
const counts = () => page.findAll('.counts dd').map((count) => count.text())
const signIn = (id: string) => useUserStore().setAuth(`token of ${id}`, { id, nick_name: `用户${id}` })
/** Leaves the page and returns. */
const reopen = async () => {
  topPage.value?.lifecycle.hide()
  topPage.value?.lifecycle.show()
  await settle()
}

test('invites signed-out users to sign in, without any requests', async () => {
  await open()
  expect(page.text()).toContain('点击登录')
  expect(page.text()).toContain('持之以恒，长期主义')
  expect(page.text()).not.toMatch(/退出登录|管理员入口|新去|上新/)
  expect([counts(), calls]).toEqual([['0', '0', '1'], []])
  await press('账号与安全')
  expect(currentLocation().path).toBe('pages/login/login')
})

test("never shows another user's counts", async () => {
  signIn('first')
  responses['/auth/me/stats'] = { portfolioCount: 3, assetCount: 21, usageDays: 400 }
  await open()
  await settle()
  expect(counts()).toEqual(['3', '21', '400'])

  let respond = (_: UserStats) => {}
  responses['/auth/me/stats'] = new Promise((resolve) => (respond = resolve))
  signIn('second')
  await settle()
  expect(counts()).toEqual(['', '', ''])
  respond({ portfolioCount: 1, assetCount: 0, usageDays: 0 })
  await settle()
  expect(counts()).toEqual(['1', '0', '1'])

  responses['/auth/me/stats'] = new Promise(() => {})
  signIn('first')
  await settle()
  expect(counts()).toEqual(['3', '21', '400'])
})

test('shows "--" for counts that failed to load, until a retry', async () => {
  expectConsole('[pnlColor]')
  signIn('first')
  await open()
  await settle()
  expect(counts()).toEqual(['--', '--', '--'])
  // The service may leave out counts of 0.
  responses['/auth/me/stats'] = { usageDays: 2 } as UserStats
  await press('重试')
  await settle()
  expect([counts(), page.text().includes('重试')]).toEqual([['0', '0', '2'], false])
})

const newest = {
  version_name: '1.2.0',
  build: 120,
  title: '',
  changelog: '',
  detail_url: '',
  store_url: '',
  store_backup_url: '',
}
test('shows the published version in browsers, which have no older one', async () => {
  signIn('first')
  responses['/versions/check'] = { has_update: true, version_info: newest, latest_version_info: newest }
  await open()
  await settle()
  expect(page.text()).toContain('v1.2.0 (build 120)')
  expect(page.text()).not.toContain('发现新版本')
})

test('announces a newer version until it is installed, removes the dot, and checks at most once a minute', async () => {
  installPhoneHost(simulatedHost('android'))
  const start = Date.UTC(2026, 0, 5)
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  signIn('first')
  setTabBarRedDotFlag('version', true)
  responses['/versions/check'] = { has_update: true, version_info: newest }
  const checks = () => calls.filter((path) => path === '/versions/check').length
  await open()
  await settle()
  expect(page.text()).toContain('发现新版本 1.2.0')
  expect(page.text()).toContain('发现新版本：1.2.0')
  expect(chromeState.redDots[3]).toBe(false)

  responses['/versions/check'] = { has_update: false }
  vi.setSystemTime(start + 59_000)
  await reopen()
  expect([checks(), page.text().includes('1.2.0')]).toEqual([1, true])
  vi.setSystemTime(start + 60_000)
  await reopen()
  expect([checks(), page.text().includes('1.2.0')]).toEqual([2, false])
})

test('asks before signing out, and then restarts the app on the home tab', async () => {
  signIn('first')
  await open()
  await press('退出登录')
  await press('取消')
  expect(useUserStore().isLoggedIn).toBe(true)
  await press('退出登录')
  await press('确定')
  await settle()
  expect([useUserStore().isLoggedIn, currentLocation().path]).toEqual([false, 'pages/home/home'])
})
