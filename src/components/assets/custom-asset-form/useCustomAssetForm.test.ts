import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { setTransport } from '@/platform/http'
import type { HomeStats } from '@/records/home'
import { useChartCacheStore } from '@/stores/chartCache'
import { openPage, press } from '../../../../tests/openPage'
import { useCustomAssetForm } from './useCustomAssetForm'

let page: VueWrapper
let editor: ReturnType<typeof useCustomAssetForm>
let rate: number | undefined
let sent: Record<string, unknown>[]
/** Stores, but the answer is lost. */
let losesAnswers: boolean

const host = defineComponent({
  setup() {
    editor = useCustomAssetForm(() => 'p')
    return () => null
  },
})

beforeEach(async () => {
  setActivePinia(createPinia())
  sent = []
  rate = undefined
  losesAnswers = false
  setTransport(async (request) => {
    if (request.url.endsWith('/exchange-rates/latest/USD/CNY')) {
      return new Response(JSON.stringify({ rate }), { status: rate ? 200 : 500 })
    }
    if (request.method === 'GET') return new Response(JSON.stringify(sent))
    if (request.method === 'POST' && request.url.endsWith('/assets/')) sent.push(await request.json())
    if (losesAnswers) throw new TypeError('connection lost')
    return new Response('{"id":"1"}')
  })
  page = await openPage('subpages/portfolio/detail/detail', host)
  editor.begin()
  Object.assign(editor.form.value, { name: '美元存款', form: 'deposit', amount: '100' })
})
afterEach(() => {
  page.unmount()
  setTransport()
})

test('a foreign amount waits for its rate: the user may try again, or keep it unsaved', async () => {
  await editor.chooseCurrency('USD')
  const first = editor.save()
  await flushPromises()
  await press('取消')
  expect([await first, sent]).toEqual([false, []])

  const second = editor.save()
  await flushPromises()
  rate = 7.1
  await press('重试')
  expect(await second).toBe(true)
  expect(sent).toMatchObject([{ original_amount: 100, exchange_rate: 7.1, amount: 710 }])
})

test('a holding whose first save got no answer is not added again unasked', async () => {
  losesAnswers = true
  expect(await editor.save()).toBe(false)
  losesAnswers = false
  const second = editor.save()
  await flushPromises()
  await press('返回检查')
  expect([await second, sent.length]).toEqual([false, 1])

  editor.form.value.amount = '200'
  useChartCacheStore().setHomeStats({} as HomeStats)
  expect([await editor.save(), sent.length]).toEqual([true, 2])
  expect(useChartCacheStore().homeData.stats).toBeNull()
})
