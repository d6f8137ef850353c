import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTagType, getTagTypes, saveTagValues, type SentTagValue } from '@/api/tags'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, loseResponse, openApp, settle } from '../../../../tests/signedInApp'
import TagManager from './tag-manager.vue'

let page: VueWrapper
beforeEach(() => openApp('2026-03-04'))
afterEach(() => {
  page.unmount()
  closeApp()
})

const sent = (...values: [string | null, string][]): SentTagValue[] =>
  values.map(([id, value], order) => ({ id, value, color: null, order }))
const stored = async () => (await call(getTagTypes, {}))[0]!.values.map(({ value }) => value)

async function add(name: string) {
  await press('添加')
  const field = [...document.querySelectorAll<HTMLInputElement>('[role="dialog"] input')].at(-1)!
  field.value = name
  field.dispatchEvent(new Event('input'))
}

test('keeps values that two devices add, and stores one whose response was lost once', async () => {
  const { id } = await call(createTagType, { body: { name: '用途' } })
  await call(saveTagValues, { id, body: { values: sent([null, '长期'], [null, '旧']) } })
  const [long] = (await call(getTagTypes, {}))[0]!.values
  page = await openPage('subpages/portfolio/tag-manager/tag-manager', TagManager)
  await settle(1000)
  await press('编辑用途的标签值')
  await add('短期')
  // On another device, about which this one isn't notified:
  const values = sent([long!.id, '长线'], [null, '备用'])
  await request({ url: `/tags/types/${id}/batch-values`, method: 'POST', data: { values } })
  await loseResponse('/batch-values', () => press('保存'))
  expect(await stored()).toEqual(['长线', '短期', '备用'])
  await press('保存')
  await settle(2000)
  expect(await stored()).toEqual(['长线', '短期', '备用'])
})
