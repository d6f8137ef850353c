import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { usePnlColorStore } from '@/stores/pnlColor'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'
import { openPage, press } from '../../../../tests/openPage'
import CommonSettings from './common-settings.vue'

const user = { id: 'first' }
let page: VueWrapper
/** What the server keeps; a save fails while it is refused. */
let settings: Record<string, unknown>
let refuses: boolean
let saves: unknown[]

beforeEach(async () => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  settings = { display_main_currency: 'HKD' }
  refuses = false
  saves = []
  setTransport(async (request) => {
    const key = new URL(request.url).pathname.split('/').at(-1) ?? ''
    if (request.method !== 'POST') return new Response(JSON.stringify({ value: settings[key] ?? null }))
    saves.push(await request.json())
    return new Response('{}', { status: refuses ? 400 : 200 })
  })
  useUserStore().setAuth('token', user)
  writeSwrCache('portfolio_list_cache', user, ['in the old currency'])
  page = await openPage('subpages/my/common-settings/common-settings', CommonSettings)
  await settle()
})
afterEach(() => {
  page.unmount()
  hideToast()
  setTransport()
  vi.restoreAllMocks()
})

const settle = async () => {
  for (let turn = 0; turn < 10; turn++) await flushPromises()
}
const choose = async (row: string, option: string) => {
  await press(`${row}，`)
  await press(option)
  await settle()
}
const sheetIsOpen = () => document.querySelector('.sheet') !== null
const hasOldFigures = () => readSwrCache('portfolio_list_cache', user) !== null

test('a new summary currency lets go of the figures in the old one', async () => {
  expect(page.text()).toContain('港币 (HK$)')
  await choose('汇总币种', '港币 (HK$)')
  expect([saves, sheetIsOpen(), hasOldFigures()]).toEqual([[], false, true])

  await choose('汇总币种', '美元 ($)')
  expect(saves).toEqual([{ key: 'display_main_currency', value: 'USD' }])
  expect([useUserStore().mainCurrency, sheetIsOpen(), hasOldFigures()]).toEqual(['USD', false, false])
})

test('what the server refuses goes back to what it was', async () => {
  refuses = true
  await choose('汇总币种', '美元 ($)')
  expect(openLayers.toast?.title).toBe('设置失败，请重试')
  expect([useUserStore().mainCurrency, sheetIsOpen(), hasOldFigures()]).toEqual(['HKD', true, true])
  await press('取消')

  await choose('涨跌颜色', '绿涨红跌')
  expect([page.text().includes('红涨绿跌'), sheetIsOpen()]).toEqual([true, true])
})

test('the appearance changes at once and needs no server', async () => {
  await choose('外观', '深色')
  expect([useThemeStore().dataTheme, sheetIsOpen(), saves]).toEqual(['dark', false, []])
})

test('a currency that can’t be read stays as it was', async () => {
  page.unmount()
  setTransport(() => new Response('{}', { status: 500 }))
  page = await openPage('subpages/my/common-settings/common-settings', CommonSettings)
  await settle()
  expect(useUserStore().mainCurrency).toBe('HKD')
})

test('a choice outlives an older answer, and a late refusal leaves the next user alone', async () => {
  page.unmount()
  const { setMainCurrency, logout } = useUserStore()
  let answer = (_: unknown) => {}
  const late = (status: number) => (request: Request) =>
    request.url.endsWith(status === 200 ? 'display_main_currency' : '/settings/')
      ? new Promise<Response>(
          (resolve) => (answer = (body) => resolve(new Response(JSON.stringify(body), { status }))),
        )
      : new Response('{}')
  setTransport(late(200))
  page = await openPage('subpages/my/common-settings/common-settings', CommonSettings)
  await settle()
  await choose('汇总币种', '美元 ($)')
  answer({ value: 'HKD' })
  await settle()
  expect(useUserStore().mainCurrency).toBe('USD')

  setTransport(late(400))
  await choose('汇总币种', '港币 (HK$)')
  logout()
  setMainCurrency('EUR')
  answer({})
  await settle()
  expect(useUserStore().mainCurrency).toBe('EUR')
})

test('colours chosen one after the other don’t end on one that was never saved', async () => {
  refuses = true
  await press('涨跌颜色，')
  const options = [...document.querySelectorAll<HTMLElement>('.sheet [role="radio"]')]
  options[1]!.click()
  options[0]!.click()
  await settle()
  expect(usePnlColorStore().scheme).toBe('red-up')
})
