import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { browserHost } from '@/platform/browserHost'
import { openLayers } from '@/platform/dialogs'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import type { ImportantNotice } from '@/services/messages/notices'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../tests/expectConsole'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import ImportantNotificationPopup from './important-notification-popup.vue'

const popup = ref<InstanceType<typeof ImportantNotificationPopup>>()
const events = vi.fn()
const host = defineComponent({
  render: () =>
    h(ImportantNotificationPopup, {
      ref: popup,
      onConfirm: (id: unknown) => events('confirm', id),
      onCancel: (id: unknown) => events('cancel', id),
    }),
})

let page: VueWrapper
let reports: string[]
let opened: string[]

beforeEach(async () => {
  setActivePinia(createPinia())
  expectConsole('[App store]', '[Pages]')
  reports = []
  opened = []
  events.mockReset()
  setTransport((request) => {
    reports.push(new URL(request.url).pathname.replace('/api/v1/notifications', ''))
    return new Response('{}')
  })
  installPhoneHost({
    ...browserHost,
    async openAddress(address) {
      opened.push(address)
      if (address.includes('broken')) throw { errMsg: 'openAddress:fail' }
    },
  })
  page = await openPage('pages/home/home', host)
})
afterEach(() => {
  page.unmount()
  openLayers.dialogs[0]?.close({ confirm: false, content: '' })
  setTransport()
  installPhoneHost(browserHost)
})

async function show(notice: Partial<ImportantNotice>) {
  const accepted = popup.value?.open({ id: 7, title: '标题', content: '内容', ...notice })
  await flushPromises()
  return accepted
}
const dialog = () => document.querySelector('[role="dialog"]')
const buttons = () =>
  [...(dialog()?.querySelectorAll('.dialog-buttons button') ?? [])].map((one) => one.textContent?.trim())

test.each([
  ['urgent, put off', { id: '12', type: 'urgent' }, '稍后提醒', ['/12/dismiss-popup']],
  ['urgent, dealt with', { type: 'urgent' }, '立即处理', ['/7/read']],
  ['important, read', {}, '我知道了', ['/7/read']],
  ['important, later', { action_type: 'open_page' }, '稍后再说', ['/7/read']],
  ['update offer', { id: 0, action_type: 'open_url' }, '稍后再说', []],
  ['release notes', { id: -1, type: 'upgraded' }, '知道了', []],
])('%s: reports it to the backend once', async (_, notice, button, expected) => {
  await show(notice)
  await press(button)
  popup.value?.close()
  await flushPromises()
  expect([reports, dialog()]).toEqual([expected, null])
  expect(events).toHaveBeenCalledTimes(1)
})

test('shows one notification at a time, which only its buttons close', async () => {
  expect(await show({ title: '第一条' })).toBe(true)
  expect(await show({ title: '第二条' })).toBe(false)
  document.querySelector<HTMLElement>('.center-dialog .mask')?.click()
  await flushPromises()
  expect(dialog()?.textContent).toContain('第一条')
  expect(buttons()).toEqual(['我知道了'])
  popup.value?.close()
  await flushPromises()
  expect([reports, dialog()]).toEqual([['/7/read'], null])
})

test('closes a message when its user signs out, but not the notice of a new version', async () => {
  const { setAuth, logout } = useUserStore()
  setAuth('token', { id: 'first' })
  await flushPromises()
  reports = []
  await show({})
  logout()
  await flushPromises()
  expect([dialog(), reports]).toEqual([null, []])
  await show({ id: 0 })
  setAuth('token', { id: 'second' })
  await flushPromises()
  expect(dialog()).not.toBeNull()
})

test.each([
  ['JSON text', '{"page":"subpages/portfolio/detail/detail","asset_id":7}', { assetId: '7' }],
  [
    'a page with a query',
    {
      page: '/subpages/portfolio/detail/detail?id=3',
      asset_id: 0,
      params: { name: 'a b&c', gone: '', none: null },
    },
    { id: '3', assetId: '0', name: 'a b&c' },
  ],
])('opens a page of the app: %s', async (_, action_data, query) => {
  await show({ action_type: 'open_page', action_data })
  await press('去查看')
  expect(currentLocation()).toEqual({ path: 'subpages/portfolio/detail/detail', query })
})

test('opens the about page for release notes, and shows a toast for an unknown page', async () => {
  await show({ type: 'upgraded', action_type: 'open_url', action_data: { url: 'https://x.example' } })
  await press('查看完整内容')
  expect([currentLocation().path, opened]).toEqual(['subpages/my/about/about', []])
  await show({ action_type: 'open_page', action_data: { page: 'nowhere' } })
  await press('去查看')
  expect(openLayers.toast?.title).toBe('页面跳转失败')
})

test.each([
  ['a store', { url: 'itms-apps://store/app' }, ['itms-apps://store/app'], false],
  [
    'the second address',
    { url: 'https://broken', backup_url: 'https://b' },
    ['https://broken', 'https://b'],
    false,
  ],
  ['no unsafe address', { url: 'javascript:alert(1)', backup_url: 'file:///etc' }, [], true],
  ['help when nothing opens', { url: 'https://broken' }, ['https://broken'], true],
])('a button opens %s', async (_, action_data, expected, needsHelp) => {
  await show({ action_type: 'open_url', action_data })
  await press('去查看')
  expect([opened, openLayers.dialogs.length > 0]).toEqual([expected, needsHelp])
  if (!needsHelp) return
  await press('查看如何更新')
  expect(currentLocation()).toMatchObject({ path: 'subpages/help/help', query: { topic: 'update' } })
})
