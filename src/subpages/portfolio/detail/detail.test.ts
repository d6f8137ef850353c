import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import type { Asset } from '@/records/assets'
import type { TagType } from '@/records/tags'
import { useUserStore } from '@/stores/user'
import { openPage, press } from '../../../../tests/openPage'
import Detail from './detail.vue'

let page: VueWrapper | undefined
let holdings: Partial<Asset>[]
let sort: string
let tagTypes: Partial<TagType>[] | null
let isDown: boolean
/** Right after a holding was deleted. */
let breaksDown: boolean
/** Answers of the list wait for this. */
let slow: Promise<void>

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  holdings = [
    { id: '1', name: '三年存款', amount: 100, is_custom: true },
    { id: '2', name: '旧车', amount: 50, is_custom: true },
  ]
  sort = 'custom'
  tagTypes = null
  isDown = breaksDown = false
  slow = Promise.resolve()
  setTransport(async (request) => {
    const path = new URL(request.url).pathname.replace('/api/v1', '')
    if (isDown) return new Response('{}', { status: 500 })
    if (request.method === 'DELETE') {
      holdings = holdings.filter(({ id }) => path !== `/assets/${id}`)
      isDown = breaksDown
    }
    if (path === '/portfolios/p') {
      if (request.method === 'GET') await slow
      return new Response('{"id":"p","name":"家底","total_amount":150}')
    }
    if (path === '/tags/types') return new Response(JSON.stringify(tagTypes))
    if (path.endsWith('/tags')) return new Response('[]')
    if (path.endsWith('/display-settings')) {
      if (request.method === 'PUT') await slow
      return new Response(JSON.stringify({ asset_sort: sort }))
    }
    if (path !== '/assets/') return new Response('null')
    const answer = JSON.stringify(holdings)
    await slow
    return new Response(answer)
  })
})
afterEach(() => {
  page?.unmount()
  setTransport()
})

const settle = async () => {
  for (let turn = 0; turn < 20; turn++) await flushPromises()
}
async function open(query = '') {
  page = await openPage(`subpages/portfolio/detail/detail?id=p${query}`, Detail)
  await settle()
  return page.element
}
const comeBack = async () => {
  topPage.value?.life.hide()
  topPage.value?.life.show()
  await settle()
}

test('a refresh that fails keeps what is shown and says so once', async () => {
  const element = await open()
  expect(element.textContent).toMatch(/家底.*共 2 项资产.*¥150\.00.*三年存款.*旧车.*共 2 项活跃资产/)
  isDown = true
  await comeBack()
  expect(element.textContent).toMatch(/三年存款.*旧车/)
  expect(element.textContent).toContain('手动刷新')
  expect(openLayers.toast?.title).toBe('刷新失败，可下拉重试')
  hideToast()
  await comeBack()
  expect(openLayers.toast?.title).not.toBe('刷新失败，可下拉重试')

  isDown = false
  await press('手动刷新')
  await settle()
  expect(element.textContent).not.toContain('手动刷新')
})

test('a holding deleted while the list is on its way does not come back with it', async () => {
  const element = await open()
  let answer = () => {}
  slow = new Promise((resolve) => (answer = resolve))
  await comeBack()
  await press('更多')
  await press('删除资产')
  slow = Promise.resolve()
  await press('删除')
  await settle()
  answer()
  await settle()
  expect(element.textContent).toContain('共 1 项资产')
})

test('a deleted holding is gone, also when the list cannot be read again', async () => {
  const element = await open()
  breaksDown = true
  await press('更多')
  await press('删除资产')
  await press('删除')
  await settle()
  expect(element.textContent).toContain('共 1 项资产')
})

test('a goal saved while the page refreshes makes no failed refresh of it', async () => {
  const element = await open()
  let answer = () => {}
  slow = new Promise((resolve) => (answer = resolve))
  await comeBack()
  slow = Promise.resolve()
  await press('管理')
  await press('组合目标设置')
  const amount = document.querySelector<HTMLInputElement>('[placeholder="请输入目标金额"]')!
  amount.value = '1000'
  amount.dispatchEvent(new Event('input'))
  await press('保存')
  await settle()
  expect(openLayers.toast?.title).toBe('已保存')
  answer()
  await settle()
  expect(openLayers.toast?.title).toBe('已保存')
  expect(element.textContent).not.toContain('手动刷新')
})

test('the chosen order stays when it cannot be read again', async () => {
  sort = 'amount_asc'
  const element = await open()
  expect(element.textContent).toMatch(/金额升序.*旧车.*三年存款/)
  isDown = true
  await comeBack()
  expect(element.textContent).toMatch(/金额升序.*旧车.*三年存款/)
})

test('a choice stands, also when the page is loaded while it is being saved', async () => {
  const element = await open()
  let store = () => {}
  slow = new Promise((resolve) => (store = resolve))
  await press('排序：自定义')
  await press('名称排序')
  await press('紧凑')
  slow = Promise.resolve()
  await comeBack()
  store()
  await settle()
  expect(element.textContent).toContain('排序：名称排序')
  expect(element.querySelector('[aria-label="卡片样式"] [aria-checked="true"]')?.textContent).toContain(
    '紧凑',
  )
})

test('tags that could not be read are asked for again, and never look like none', async () => {
  await open()
  await press('更多')
  await press('设置标签')
  await settle()
  expect(document.body.textContent).toContain('加载标签失败')
  expect(document.body.textContent).not.toContain('还没有用户标签')
  tagTypes = [{ id: '1', name: '用途', values: [] }]
  await press('重新加载')
  await settle()
  expect(document.body.textContent).toContain('用途')
})

test('nothing of a former user stays', async () => {
  const element = await open()
  useUserStore().logout()
  await settle()
  expect(element.textContent).not.toMatch(/家底|150|三年存款/)
})

test('the address may ask for the form of a custom holding, also when nothing could be loaded', async () => {
  isDown = true
  const element = await open('&action=addCustomAsset')
  expect(element.textContent).toContain('资产加载失败，请下拉刷新重试')
  expect(document.body.textContent).toContain('添加自定义资产')
})
