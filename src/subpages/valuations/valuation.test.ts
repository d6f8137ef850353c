import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { addValuationRecord, createValuation, getValuation } from '@/api/valuations'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, loseResponse, openApp, replaceLostEntry, settle } from '../../../tests/signedInApp'
import Detail from './detail.vue'

let page: VueWrapper
let id: string

beforeEach(async () => {
  await openApp('2026-12-23')
  const flat = { name: '鸿大城', currency: 'CNY', counts_in_total: true, remark: null }
  id = (await call(createValuation, { body: { ...flat, value: 500, valued_on: '2026-01-05' } })).id
  await call(addValuationRecord, { id, body: { value: 480 } })
  page = await openPage(`subpages/valuation/detail?id=${id}`, Detail)
  await settle(2000)
  await press('更新估值')
  type('470')
  await loseResponse('/records', () => press('保存'))
})
afterEach(() => {
  page.unmount()
  closeApp()
})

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
