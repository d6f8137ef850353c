import type { VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import BaseSheet from '@/components/controls/base-sheet/base-sheet.vue'
import PullRefresh from '@/components/controls/pull-refresh/pull-refresh.vue'
import { setNavigationBarTitle } from '@/platform/chrome'
import { hideLoading, openLayers, showActionSheet, showDialog, showLoading } from '@/platform/dialogs'
import { installPhoneHost, phoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { onBackPress } from '@/platform/pageLifecycle'
import { navigateTo, pressBack, switchTab } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { showSystemErrorModal } from '@/utils/errorCode'
import { openPage, press, pullDown } from '../../../tests/openPage'

let app: VueWrapper
beforeEach(() => {
  setActivePinia(createPinia())
  setTransport(() => new Response('{}'))
})
afterEach(() => {
  app.unmount()
  setTransport()
  hideLoading()
  vi.useRealTimers()
})

const isRefreshing = () => app.find('[aria-label="正在刷新"]').exists()

test.each([true, false])('a pull refreshes only pages that support it: %s', async (refreshes) => {
  const refresh = vi.fn(() => new Promise(() => {}))
  app = await openPage('pages/home/home', { render: () => refreshes && h(PullRefresh, { refresh }) })
  await pullDown()
  expect([isRefreshing(), refresh.mock.calls.length]).toEqual([refreshes, refreshes ? 1 : 0])
})

test('a loading mask that takes too long can be closed with its button and the back key', async () => {
  app = await openPage('pages/home/home', { render: () => null })
  vi.useFakeTimers()
  for (const leave of [() => press('不等了'), pressBack]) {
    showLoading()
    await vi.advanceTimersByTimeAsync(1000)
    await pressBack()
    expect(openLayers.loading).toBeDefined()
    await vi.advanceTimersByTimeAsync(8000)
    await leave()
    expect(openLayers.loading).toBeUndefined()
    await nextTick()
  }
})

test('closes a question with its page, but not a message', async () => {
  const path = 'subpages/common/document/document'
  app = await openPage(
    'pages/home/home',
    { render: () => null },
    { others: { [path]: { render: () => null } } },
  )
  const pending = showDialog({ content: '删除这笔记录？' })
  const chosen = showActionSheet(['复制', '删除'])
  void showDialog({ content: '已保存', showCancel: false })
  await navigateTo(path)
  expect([(await pending).confirm, await chosen]).toEqual([false, -1])
  expect(openLayers.dialogs.map(({ content }) => content)).toEqual(['已保存'])
  await pressBack()
})

test('keeps an error dialog until it was read, and copies its report only if the user wants that', async () => {
  const path = 'subpages/common/document/document'
  const other = { render: () => null }
  app = await openPage('pages/home/home', other, { others: { [path]: other } })
  const copyText = vi.fn(async () => {})
  const host = phoneHost()
  installPhoneHost({ ...host, copyText })
  const error = { code: 'E500', title: '暂时无法计算' }
  showSystemErrorModal(error)
  await navigateTo(path)
  vi.useFakeTimers({ now: Date.now() + 10_000, toFake: ['Date'] })
  showSystemErrorModal(error)
  await nextTick()
  expect([openLayers.dialogs[0]?.title, copyText.mock.calls.length]).toEqual(['暂时无法计算', 0])
  await press('复制')
  expect(copyText).toHaveBeenCalledWith(expect.stringContaining('错误代码 E500'))
  installPhoneHost(host)
})

test('back closes a dialog before a sheet that opened below it, and Escape never leaves a form', async () => {
  const isSheetOpen = shallowRef(false)
  const leaveForm = vi.fn(() => true)
  app = await openPage('pages/home/home', {
    setup() {
      onBackPress(leaveForm)
      const closeSheet = () => (isSheetOpen.value = false)
      return () => h(BaseSheet, { show: isSheetOpen.value, 'onUpdate:show': closeSheet })
    },
  })
  const pressEscape = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  for (const leave of [pressBack, pressEscape]) {
    void showDialog({ content: '已保存', showCancel: false })
    await nextTick()
    isSheetOpen.value = true
    await nextTick()
    await leave()
    expect([openLayers.dialogs.length, isSheetOpen.value]).toEqual([0, true])
    await leave()
    expect(isSheetOpen.value).toBe(false)
  }
  pressEscape()
  expect(leaveForm).not.toHaveBeenCalled()
  await pressBack()
  expect(leaveForm).toHaveBeenCalledOnce()
})

test('shows a tab in its place if the page above it closes while sliding in', async () => {
  const other = { render: () => null }
  app = await openPage('pages/home/home', other)
  const { classList } = document.querySelector('[data-page="pages/home/home"]')!
  await navigateTo('subpages/common/document/document')
  await nextTick()
  expect([...classList]).toContain('page-forward-leave')
  await switchTab('pages/home/home')
  await nextTick()
  expect([...classList]).not.toContain('page-forward-leave')
})

test("only the full-screen chart follows the phone's orientation", async () => {
  const lockOrientation = vi.fn(async () => {})
  const host = phoneHost()
  installPhoneHost({ ...host, lockOrientation })
  app = await openPage('pages/home/home', { render: () => null })
  useUserStore().setAuth('token', { id: 'ann' })
  await navigateTo('subpages/analysis/chart-fullscreen/chart-fullscreen')
  await nextTick()
  await pressBack()
  expect(lockOrientation.mock.calls.flat()).toEqual(['portrait', 'any', 'portrait'])
  installPhoneHost(host)
  useUserStore().logout()
})

test("resets the browser's title when the page that has set it closes", async () => {
  const setup = () => (setNavigationBarTitle('用户协议'), () => null)
  const path = 'subpages/common/document/document'
  app = await openPage('pages/home/home', { render: () => null }, { others: { [path]: { setup } } })
  await navigateTo(path)
  await vi.waitFor(() => expect(document.title).toBe('用户协议'))
  await pressBack()
  expect(document.title).toBe('Velmora')
})
