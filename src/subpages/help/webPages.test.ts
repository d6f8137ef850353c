import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openPage } from '../../../tests/openPage'
import Document from './document/document.vue'
import Webview from './webview/webview.vue'

const outside = { attached: false }
let page: VueWrapper
let reachable: boolean

beforeEach(() => {
  setActivePinia(createPinia())
  reachable = true
  vi.stubGlobal('fetch', async () => {
    if (!reachable) throw new Error('offline')
    return new Response()
  })
})
afterEach(() => {
  page.unmount()
  vi.unstubAllGlobals()
})

const frame = () => page.find('iframe')
const title = () => page.get('h1').text()

test.each([
  [
    'a web page',
    'url=https%3A%2F%2Fa.example%2Fx%3Fq%3D100%2525&title=%E8%AF%B4%E6%98%8E',
    'https://a.example/x?q=100%25',
    '说明',
  ],
  ['a title that was never encoded', 'url=https://a.example&title=说明', 'https://a.example', '说明'],
  ['no title', 'url=https://a.example', 'https://a.example', '加载中...'],
  ['a script', 'url=javascript:alert(1)&title=x', undefined, 'x'],
  ['data', 'url=data:text/html,x', undefined, '网页'],
  ['no address', '', undefined, '网页'],
])('shows a web page in the app: %s', async (_, query, address, name) => {
  page = await openPage(`subpages/common/webview/webview?${query}`, Webview, outside)
  expect(title()).toBe(name)
  expect(frame().exists() ? frame().attributes('src') : undefined).toBe(address)
  expect(page.text().includes('这个页面无法打开')).toBe(!address)
  // With `allow-scripts` and the app's origin, a framed page could read the app's storage.
  if (address) expect(frame().attributes('sandbox')).not.toContain('allow-same-origin')
  // Whoever sends a link also chooses its title.
  expect(page.text().includes('网页由 a.example 提供')).toBe(Boolean(address))
})

test("offers a retry for a page that can't be loaded", async () => {
  reachable = false
  page = await openPage('subpages/common/webview/webview?url=https://a.example', Webview, outside)
  await flushPromises()
  expect(page.text()).toContain('页面暂时打不开')
  reachable = true
  await page.get('[role="alert"] button').trigger('click')
  await flushPromises()
  expect(frame().attributes('src')).toBe('https://a.example')
})

test.each([
  ['user_agreement', 'user-agreement'],
  ['privacy_policy', 'privacy-policy'],
  ['toString', undefined],
])('shows the document "%s"', async (type, file) => {
  page = await openPage(`subpages/common/document/document?type=${type}`, Document, outside)
  expect(title()).toBe('文档')
  expect(frame().exists()).toBe(file !== undefined)
  if (file) expect(frame().attributes('src')).toBe(`/legal/${file}.html?theme=light`)
})
