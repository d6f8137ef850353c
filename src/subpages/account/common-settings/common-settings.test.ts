import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getSettings, saveSetting } from '@/api/account'
import { hideToast, openLayers } from '@/platform/dialogs'
import { httpRequest, setTransport } from '@/platform/http'
import { switchTab } from '@/platform/pages'
import { onLaunch } from '@/startup'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { clearQueryCache } from '@/utils/queryCache'
import { expectConsole } from '../../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import CommonSettings from './common-settings.vue'

let backend: LocalBackend
let page: VueWrapper
const stored = async () => (await call(getSettings)).settings

beforeEach(async () => {
  setActivePinia(createPinia())
  expectConsole('App', '[Analytics]', '[App]', '[Settings]', '[Write]', '[pnlColor]', '[toast:error]')
  backend = startLocalBackend()
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
  await call(saveSetting, { body: { key: 'display_main_currency', value: 'HKD' } })
  await open()
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  hideToast()
  backend.end()
})

async function open() {
  page = await openPage('subpages/my/common-settings/common-settings', CommonSettings)
  await settle()
}
const simulateFaults = (rules: string) =>
  httpRequest({ url: 'http://127.0.0.1:8000/api/v1/local/bad-days', method: 'POST', data: { rules } })
const settle = async () => {
  for (let round = 0; round < 10; round++) await flushPromises()
}
const choose = async (row: string, option: string) => {
  await press(`${row}，`)
  await press(option)
  await settle()
}
const sheetIsOpen = () => document.querySelector('.sheet') !== null

test('applies a new display currency at once', async () => {
  expect(page.text()).toContain('港币 (HK$)')
  await choose('汇总币种', '港币 (HK$)')
  expect(sheetIsOpen()).toBe(false)

  await choose('汇总币种', '美元 ($)')
  expect(await stored()).toMatchObject({ display_main_currency: 'USD' })
  expect([useUserStore().mainCurrency, sheetIsOpen()]).toEqual(['USD', false])
})

test('undoes a change that the backend refuses', async () => {
  await simulateFaults('fail 400 /settings/')
  await choose('汇总币种', '美元 ($)')
  expect(openLayers.toast?.title).toBe('服务暂时不可用，请稍后重试')
  expect([useUserStore().mainCurrency, sheetIsOpen()]).toEqual(['HKD', true])
  await press('取消')

  await choose('涨跌颜色', '绿涨红跌')
  expect([page.text().includes('红涨绿跌'), sheetIsOpen()]).toEqual([true, true])
})

test('changes the theme at once, without the backend', async () => {
  const before = await stored()
  await choose('外观', '深色')
  expect([useThemeStore().dataTheme, sheetIsOpen(), await stored()]).toEqual(['dark', false, before])
})

test("keeps the currency if it can't be loaded, also if another one is refused", async () => {
  page.unmount()
  await simulateFaults('fail 400 /settings/')
  clearQueryCache()
  await open()
  expect([useUserStore().mainCurrency, page.findAll('.retry-row, .load-error-banner').length]).toEqual([
    'HKD',
    1,
  ])
  await choose('汇总币种', '美元 ($)')
  expect(useUserStore().mainCurrency).toBe('HKD')
})

test("a choice overrides an earlier response, and a late refusal doesn't affect the next user", async () => {
  page.unmount()
  clearQueryCache()
  const { setMainCurrency, logout } = useUserStore()
  let respond = (_: unknown) => {}
  const respondLater = (method: string, status: number) => (request: Request) =>
    request.method === method && request.url.endsWith('/settings/')
      ? new Promise<Response>(
          (resolve) => (respond = (body) => resolve(new Response(JSON.stringify(body), { status }))),
        )
      : new Response('{}')
  setTransport(respondLater('GET', 200))
  await open()
  await choose('汇总币种', '美元 ($)')
  respond({ settings: { display_main_currency: 'HKD' } })
  await settle()
  expect(useUserStore().mainCurrency).toBe('USD')

  setTransport(respondLater('POST', 400))
  await choose('汇总币种', '港币 (HK$)')
  logout()
  setMainCurrency('EUR')
  respond({})
  await settle()
  expect(useUserStore().mainCurrency).toBe('EUR')
})

test('undoes the currency if it is refused after the page was left', async () => {
  let refuse = () => {}
  setTransport(
    () =>
      new Promise((resolve) => (refuse = () => resolve(Response.json({ detail: '不行' }, { status: 400 })))),
  )
  await choose('汇总币种', '美元 ($)')
  expect(useUserStore().mainCurrency).toBe('USD')
  await switchTab('/pages/home/home')
  await settle()
  refuse()
  await settle()
  expect(useUserStore().mainCurrency).toBe('HKD')
})

test('after several quick choices of colours, ends with one that was saved', async () => {
  await simulateFaults('fail 400 /settings/')
  await press('涨跌颜色，')
  const options = [...document.querySelectorAll<HTMLElement>('.sheet [role="option"]')]
  options[1]!.click()
  options[0]!.click()
  await settle()
  expect(usePnlColorStore().scheme).toBe('red-up')
})

test("loading the settings doesn't show amounts that the eye icon has masked; the switch masks them at every start", async () => {
  const user = useUserStore()
  const toggleHideAmounts = async () => {
    await page.get('[role="switch"][aria-label="全局默认隐藏金额"]').trigger('click')
    await settle()
  }
  await call(saveSetting, { body: { key: 'hide_amount_by_default', value: false } })
  user.setHideAssets(true)
  page.unmount()
  clearQueryCache()
  await open()
  expect(user.hideAssets).toBe(true)

  user.setHideAssets(false)
  await toggleHideAmounts()
  expect(user.hideAssets).toBe(true)
  user.toggleHideAssets()
  onLaunch()
  expect(user.hideAssets).toBe(true)

  await toggleHideAmounts()
  expect(user.hideAssets).toBe(false)
  onLaunch()
  expect(user.hideAssets).toBe(false)
})
