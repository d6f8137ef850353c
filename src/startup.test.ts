import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, watch } from 'vue'
import BaseSheet from './components/controls/base-sheet/base-sheet.vue'
import { useDesensitize } from '@/composables/useDesensitize'
import { hideToast, openLayers } from '@/platform/dialogs'
import { navigateTo, pressBack } from '@/platform/pages'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import { request } from '@/utils/request'
import { startLocalBackend, type LocalBackend } from '../tests/localBackend'
import { openPage, press, whereWeAre } from '../tests/openPage'
import { onLaunch } from './startup'

/** A page with one amount in its sheet, which asks for three things at once and records a fourth. */
const Ledger = defineComponent(() => {
  const { maskFormatted } = useDesensitize()
  const paths = ['/portfolios/', '/settings/', '/notifications/important-unread']
  const load = () => paths.forEach((url) => void request({ url }).catch(() => {}))
  const save = () =>
    void request({ url: '/portfolios/', method: 'POST', data: { name: '养老' } }).catch(() => {})
  return () => [
    h('button', { onClick: load }, '刷新'),
    h('button', { onClick: save }, '保存'),
    h(BaseSheet, { show: true }, () => h('p', { class: 'total' }, maskFormatted('¥1,234.50'))),
  ]
})

let backend: LocalBackend
let app: VueWrapper
/** Every message that came on screen. */
let said: string[]
watch(
  () => openLayers.dialogs[0] ?? openLayers.toast,
  (message) => message?.title && said.push(message.title),
  { flush: 'sync' },
)

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  setActivePinia(createPinia())
  said = []
})
afterEach(() => {
  app.unmount()
  hideToast()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: true, content: '' }))
  backend.end()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

async function open(badDays = '') {
  backend = startLocalBackend({ badDays })
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
  app = await openPage('pages/my/my', Ledger)
  onLaunch()
  await pass(0)
}

/** Lets time pass, and the backend answer. */
async function pass(seconds: number) {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  for (let turn = 0; turn < 20; turn++) await flushPromises()
}

test('an expired token asks for one new sign-in, however many calls fail', async () => {
  await open()
  useUserStore().setToken('expired')
  await press('刷新')
  await pass(1)
  expect([useUserStore().isLoggedIn, whereWeAre().path, said]).toEqual([false, 'pages/login/login', []])
  await pressBack()
  expect(whereWeAre().path).toBe('pages/my/my')

  await expect(navigateTo('subpages/cash/account')).rejects.toMatchObject({ errMsg: expect.any(String) })
  await pass(1)
  expect(whereWeAre().path).toBe('pages/login/login')
})

test.each([
  ['a dead network', 'drop /', '刷新', '网络不佳，请稍后重试'],
  ['a slow network', 'slow 90000 /', '刷新', '网络有点慢，请稍后重试'],
  ['an entry that may have been stored', 'slow 90000 /portfolios/', '保存', '请求超时'],
  ['a service that fails', 'fail 500 /portfolios/', '保存', '服务暂时不可用，请稍后重试'],
])('%s is told of once', async (_, badDays, action, message) => {
  await open()
  await request({ url: '/local/bad-days', method: 'POST', data: { rules: badDays } })
  await press(action)
  await pass(300)
  expect(said).toEqual([message])
  expect(useUserStore().isLoggedIn).toBe(true)
})

test('appearance, colours and hidden amounts change at once, on the page and on its sheet', async () => {
  await open()
  const total = () => document.querySelector('.total')?.textContent
  expect(total()).toBe('¥1,234.50')
  useThemeStore().setPreference('dark')
  void usePnlColorStore().setScheme('green-up')
  useUserStore().toggleHideAssets()
  await flushPromises()
  expect(total()).toBe('¥****')
  expect(document.querySelector('.total')?.closest('[data-theme]')).not.toBeNull()
  const roots = [...document.body.querySelectorAll<HTMLElement>('[data-theme]')]
  expect(new Set(roots.map(({ dataset }) => `${dataset.theme} ${dataset.pnl}`))).toEqual(
    new Set(['dark green-up']),
  )
})
