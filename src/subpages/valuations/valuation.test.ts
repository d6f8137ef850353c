import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addValuationRecord, createValuation, getValuation } from '@/api/valuations'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import {
  closeApp,
  loseResponse,
  openApp,
  replaceLostEntry,
  respond,
  settle,
} from '../../../tests/signedInApp'
import Detail from './detail.vue'
import List from './list.vue'

let page: VueWrapper
let id: string

beforeEach(async () => {
  await openApp('2026-12-23')
  id = await createHome()
  await call(addValuationRecord, { id, body: { value: 480 } })
  await loseValueOfToday()
})
afterEach(() => {
  page.unmount()
  closeApp()
})

async function createHome() {
  const flat = { name: '鸿大城', currency: 'CNY', counts_in_total: true, remark: null }
  return (await call(createValuation, { body: { ...flat, value: 500, valued_on: '2026-01-05' } })).id
}
async function loseValueOfToday() {
  page = await openPage(`subpages/valuation/detail?id=${id}`, Detail)
  await settle(2000)
  await press('更新估值')
  type('470')
  await loseResponse('/records', () => press('保存'))
}
function type(value: string) {
  const input = document.querySelector<HTMLInputElement>('[role=group][aria-label="估值金额"] input')!
  input.value = value
  input.dispatchEvent(new Event('input'))
}
const values = async () =>
  (await call(getValuation, { id })).records.map(({ valued_on, value }) => `${valued_on} ${value}`)

test('replaces a value whose response was lost when it is saved with another date', async () => {
  expect(await values()).toEqual(['2026-12-23 470', '2026-01-05 500'])
  type('460')
  await press('选填，默认今天')
  await press('昨天')
  await press('保存')
  await replaceLostEntry()
  expect(await values()).toEqual(['2026-12-23 480', '2026-12-22 460', '2026-01-05 500'])
})

test('replaces another value of the same day without asking', async () => {
  type('460')
  await press('保存')
  await settle(2000)
  expect(openLayers.actionSheet).toBeUndefined()
  expect(await values()).toEqual(['2026-12-23 460', '2026-01-05 500'])
})

const omitAsset = () =>
  setTransport(async (request) => {
    const response = await respond(request)
    return response.ok && request.url.endsWith('/records') ? Response.json({}) : response
  })

test("removes a replaced value also if the service's response doesn't contain the asset", async () => {
  page.unmount()
  id = await createHome()
  await loseValueOfToday()
  omitAsset()
  type('460')
  await press('选填，默认今天')
  await press('昨天')
  await press('保存')
  await replaceLostEntry()
  expect(await values()).toEqual(['2026-12-22 460', '2026-01-05 500'])
})

test("shows a new value also if the service's response doesn't contain the asset", async () => {
  omitAsset()
  type('460')
  await press('保存')
  await settle(1000)
  expect([openLayers.toast?.title, page.get('.hero-figure').text()]).toEqual(['已更新', '¥460.00'])
})

test("shows the assets without a total of 0 if the service's summary is empty", async () => {
  setTransport(async (request) => (request.url.endsWith('/summary') ? Response.json({}) : respond(request)))
  page.unmount()
  page = await openPage('subpages/valuation/list', List)
  await settle(1000)
  expect(page.text()).toContain('鸿大城')
  expect(page.text()).not.toContain('估值总额')
})

test('lets the user count an asset in the total also if the service omits that it is off', async () => {
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith(id)) return response
    return Response.json({ ...(await response.json()), counts_in_total: undefined })
  })
  page.unmount()
  page = await openPage(`subpages/valuation/detail?id=${id}`, Detail)
  await settle(1000)
  await press('编辑')
  await settle()
  expect(document.querySelector('[role=switch]')?.getAttribute('aria-checked')).toBe('false')
})
