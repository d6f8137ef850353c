import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createTagType, getTagTypes, saveTagValues, tagMany } from '@/api/tags'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import AssetTagFilter from './asset-tag-filter.vue'

let backend: LocalBackend
let page: VueWrapper
let typeId: string

const settle = async () => {
  for (let round = 0; round < 20; round++) await flushPromises()
}
const pageText = () => page.element.textContent ?? ''
async function type(text: string) {
  await page.find('input').setValue(text)
  await page.find('input').trigger('keydown', { key: 'Enter' })
  await settle()
}

beforeEach(async () => {
  setActivePinia(createPinia())
  backend = startLocalBackend()
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家底' } })
  const add = (name: string) =>
    call(createAsset, { body: { name, portfolio_id, is_custom: true, amount: 5, original_amount: 5 } })
  const car = await add('旧车')
  await add('存款')
  typeId = (await call(createTagType, { body: { name: '去向', scope: ['asset'] } })).id
  await call(saveTagValues, { id: typeId, body: { values: [{ value: '50%+自用' }] } })
  const value = (await call(getTagTypes))[0]!.values[0]!
  const tag_data = [{ tag_type_id: typeId, tag_value_id: value.id }]
  const updates = [{ target_id: car.id, tag_data }]
  await call(tagMany, { body: { target_type: 'asset', mode: 'merge', updates } })
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  backend.end()
})

/** Opens the page like a tap on a chart's group. */
async function openGroup() {
  const tags = encodeURIComponent(JSON.stringify([{ tag_type_id: typeId, tag_name: '50%+自用' }]))
  const address = `subpages/portfolio/asset-tag-filter/asset-tag-filter?source=allocation_tree&tags=${tags}`
  page = await openPage(address, AssetTagFilter)
  await settle()
}

test('a tapped chart group finds its holdings by tag names, and a search text replaces the tags', async () => {
  await openGroup()
  expect(pageText()).toMatch(/50%\+自用.*共匹配 1 个资产.*旧车/)

  await type('存')
  expect(pageText()).toMatch(/共匹配 1 个资产.*存款/)
  expect(pageText()).not.toContain('自用')
  await type('没有')
  expect(pageText()).toContain('未找到「没有」')
})

test('reports a failed search and retries it', async () => {
  page = await openPage('subpages/portfolio/asset-tag-filter/asset-tag-filter', AssetTagFilter)
  await settle()
  expect(pageText()).toContain('输入名称或代码，快速找到资产')
  setTransport(async () => Response.json({}, { status: 400 }))
  await type('存')
  expect(pageText()).toContain('搜索失败')
  expect(pageText()).not.toContain('未找到')
  setTransport(backend.respond)
  await press('重新加载')
  await settle()
  expect(pageText()).toContain('存款')

  // The service may leave out an empty list.
  setTransport(async () => Response.json({}))
  await type('没有')
  expect(pageText()).toContain('未找到「没有」')
})

const isForTagTypes = ({ url }: Request) => url.endsWith('/tag-filter/options')

test('reports that the tag types failed to load, and then finds the holdings of a tapped chart group', async () => {
  setTransport(async (request) =>
    isForTagTypes(request) ? Response.json({}, { status: 400 }) : backend.respond(request),
  )
  await openGroup()
  expect(pageText()).toContain('搜索失败')
  setTransport(backend.respond)
  await press('重新加载')
  await settle()
  expect(pageText()).toMatch(/共匹配 1 个资产.*旧车/)
})

test('keeps a typed search text when the tag types arrive', async () => {
  let arrive = () => {}
  const arrival = new Promise<void>((resolve) => (arrive = resolve))
  setTransport(async (request) => {
    if (isForTagTypes(request)) await arrival
    return backend.respond(request)
  })
  await openGroup()
  await type('存')
  arrive()
  await settle()
  expect(pageText()).toMatch(/共匹配 1 个资产.*存款/)
})
