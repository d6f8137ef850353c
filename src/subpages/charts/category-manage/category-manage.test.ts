import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createCategory, getChartCategory } from '@/api/charts'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import {
  breakConnectionAfterSave,
  closeApp,
  network,
  openApp,
  respond,
  settle,
} from '../../../../tests/signedInApp'
import CategoryManage from './category-manage.vue'

let page: VueWrapper
const names = async () => (await call(getChartCategory)).values.map(({ value }) => value)

beforeEach(() => openApp('2026-03-04'))
afterEach(() => {
  page.unmount()
  closeApp()
})

test('renames a new category whose response was lost in the next attempt instead of adding another one', async () => {
  const before = await names()
  page = await openPage('subpages/analysis/category-manage/category-manage', CategoryManage)
  await settle()
  await press('添加')
  const name = () => page.findAll('li input').at(-1)!
  await name().setValue('养老')
  network.fault = (_, method) => (method === 'POST' ? 'lost' : undefined)
  await press('保存')
  await settle(30_000)
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  network.fault = () => undefined
  await settle()
  await name().setValue('退休')
  await press('保存')
  await settle(2000)
  expect(await names()).toEqual([...before, '退休'])
})

test('saves a name that is changed back after a lost response', async () => {
  const { id: tag_type_id } = await call(getChartCategory)
  await call(createCategory, { body: { tag_type_id, value: '养老', color: '#0052D9', order: 0 } })
  page = await openPage('subpages/analysis/category-manage/category-manage', CategoryManage)
  await settle()
  await page.get('li input').setValue('退休')
  await breakConnectionAfterSave(() => press('保存'))
  expect(await names()).toEqual(['退休'])
  await page.get('li input').setValue('养老')
  await press('保存')
  await settle(3000)
  expect(await names()).toEqual(['养老'])
})

test("reports a new category as saved also if the service doesn't return its id", async () => {
  page = await openPage('subpages/analysis/category-manage/category-manage', CategoryManage)
  await settle()
  setTransport(async (request) => {
    const response = await respond(request)
    return request.method === 'POST' ? Response.json(null) : response
  })
  await press('添加')
  await page.findAll('li input').at(-1)!.setValue('养老')
  await press('保存')
  await settle()
  expect(openLayers.toast?.title).toBe('保存成功')
})
