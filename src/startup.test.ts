import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, shallowRef, watch } from 'vue'
import { createPortfolio, getPortfolios } from '@/api/portfolios'
import { useDesensitize } from '@/composables/useDesensitize'
import { useMutation } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { hideToast, openLayers } from '@/platform/dialogs'
import { livePages, navigateTo, pressBack } from '@/platform/pages'
import { removeItem, writeItem } from '@/platform/storage'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { expectConsole } from '../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../tests/localBackend'
import { currentLocation, openPage, press } from '../tests/openPage'
import BaseSheet from './components/controls/base-sheet/base-sheet.vue'
import Login from './pages/login/login.vue'
import { onLaunch, onShow } from './startup'

/** A page that shows an amount, with three queries and a mutation. */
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

/** A page with a form below a list. */
const PortfolioForm = defineComponent(() => {
  const portfolios = useQuery(getPortfolios)
  const name = shallowRef('')
  const { mutate } = useMutation({ single: true })
  const save = () => {
    const body = { name: name.value }
    return mutate({
      name: '这个组合',
      draft: body,
      send: (context) => call(createPortfolio, { body }, context),
    })
  }
  return () => [
    h('p', { class: 'names' }, portfolios.data.value?.map((portfolio) => portfolio.name).join()),
    h('input', {
      class: 'new-name',
      value: name.value,
      onInput: (event: Event) => (name.value = (event.target as HTMLInputElement).value),
    }),
    h('button', { onClick: save }, '保存'),
  ]
})
const formPage = 'subpages/portfolio/add-asset/add-asset'

let backend: LocalBackend
let app: VueWrapper
/** All messages that were shown. */
let messages: string[]
watch(
  () => openLayers.dialogs[0] ?? openLayers.toast,
  (message) => message?.title && messages.push(message.title),
  { flush: 'sync' },
)

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  expectConsole('[Analytics]', '[App]', '[Pages]', '[Request]', '[Write]', '[client-error]', '[toast:error]')
  setActivePinia(createPinia())
  messages = []
})
afterEach(() => {
  app.unmount()
  hideToast()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: true, content: '' }))
  backend.end()
  vi.useRealTimers()
})

async function open(badDays = '') {
  backend = startLocalBackend({ badDays })
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
  app = await openPage('pages/my/my', Ledger, {
    others: { 'pages/login/login': Login, [formPage]: PortfolioForm },
  })
  onLaunch()
  await waitSeconds(0)
}

/** Advances the clock and waits for the responses. */
async function waitSeconds(seconds: number) {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  for (let round = 0; round < 20; round++) await flushPromises()
}

test('after the session has expired asks once to sign in, however many requests fail', async () => {
  await open()
  useUserStore().setToken('expired')
  await press('刷新')
  await waitSeconds(1)
  expect([useUserStore().isLoggedIn, currentLocation().path, messages]).toEqual([
    false,
    'pages/login/login',
    [],
  ])
  await pressBack()
  await waitSeconds(0)
  expect(currentLocation().path).toBe('pages/home/home')

  expect(await navigateTo('subpages/cash/account')).toBe(false)
  await waitSeconds(1)
  expect(currentLocation().path).toBe('pages/login/login')
})

/** The user fills in a form, and the session has expired when they save. */
async function saveAfterExpiry() {
  await open()
  await call(createPortfolio, { body: { name: '养老' } })
  await navigateTo(formPage)
  await waitSeconds(0)
  await app.get('.new-name').setValue('教育金')
  useUserStore().setToken('expired')
  await press('保存')
  await waitSeconds(1)
  expect([currentLocation().path, messages]).toEqual(['pages/login/login', []])
}

async function signInAs(phone: string) {
  await app.get('[name="username"]').setValue(phone)
  await press('获取验证码')
  await waitSeconds(0)
  await app.get('[name="code"]').setValue('123456')
  await press('我已阅读并同意')
  await press('验证并登录')
  await waitSeconds(2)
}

test('if the session expires in a form, the user finds their input and can save it', async () => {
  await saveAfterExpiry()
  await signInAs('13900000001')
  expect(currentLocation().path).toBe(formPage)
  expect(app.get<HTMLInputElement>('.new-name').element.value).toBe('教育金')
  expect(app.get('.names').text()).toBe('养老')
  await press('保存')
  await waitSeconds(1)
  expect(new Set(app.get('.names').text().split(','))).toEqual(new Set(['养老', '教育金']))
})

test('restores a form below the sign-in page when its user signs in in another window', async () => {
  await saveAfterExpiry()
  const { access_token, user } = await backend.signIn()
  writeItem('user_info', user)
  writeItem('auth_token', access_token)
  window.dispatchEvent(Object.assign(new Event('storage'), { key: 'auth_token' }))
  await waitSeconds(0)
  expect([currentLocation().path, app.get<HTMLInputElement>('.new-name').element.value]).toEqual([
    formPage,
    '教育金',
  ])
})

test('asks to sign in if the user signs out in another window', async () => {
  await open()
  for (const key of ['auth_token', 'user_info']) removeItem(key)
  window.dispatchEvent(Object.assign(new Event('storage'), { key: 'auth_token' }))
  await waitSeconds(0)
  expect([useUserStore().isLoggedIn, currentLocation().path]).toEqual([false, 'pages/login/login'])
})

test('closes a form that was suspended while another user signed in in another window', async () => {
  await open()
  await navigateTo(formPage)
  const { access_token, user } = await backend.signIn('13900000002')
  writeItem('user_info', user)
  writeItem('auth_token', access_token)
  onShow()
  await waitSeconds(1)
  expect(livePages.value.map((page) => page.route.path)).toEqual(['pages/home/home'])
})

test.each([
  ['another user signs in', () => signInAs('13900000002')],
  ['nobody does', pressBack],
])('removes a form below the sign-in page when %s', async (_, leave) => {
  await saveAfterExpiry()
  await leave()
  await waitSeconds(1)
  expect(livePages.value.map((page) => page.route.path)).toEqual(['pages/home/home'])
  expect([useUserStore().ledgerOwner, app.find('.new-name').exists()]).toEqual([
    useUserStore().userInfo?.id ?? '',
    false,
  ])
})

test.each([
  ['a dead network', 'drop /', '刷新', '网络不佳，请稍后重试'],
  ['a slow network', 'slow 90000 /', '刷新', '网络有点慢，请稍后重试'],
  ['an entry that may have been stored', 'slow 90000 /portfolios/', '保存', '请求超时'],
  ['a service that fails', 'fail 500 /portfolios/', '保存', '服务暂时不可用，请稍后重试'],
])('reports %s once', async (_, badDays, action, message) => {
  await open()
  await request({ url: '/local/bad-days', method: 'POST', data: { rules: badDays } })
  await press(action)
  await waitSeconds(300)
  expect(messages).toEqual([message])
  expect(useUserStore().isLoggedIn).toBe(true)
})

test('applies theme, colours and masking at once, on the page and its sheet', async () => {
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
