import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { setTransport } from '@/platform/http'
import { openPage, press } from '../../../tests/openPage'
import { useCustomAssetForm } from './useCustomAssetForm'

let page: VueWrapper
let editor: ReturnType<typeof useCustomAssetForm>
let rate: number | undefined
let sent: Record<string, unknown>[]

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
  setTransport(async (request) => {
    if (request.url.endsWith('/exchange-rates/latest/USD/CNY')) {
      return new Response(JSON.stringify({ rate }), { status: rate ? 200 : 500 })
    }
    if (request.method === 'POST' && request.url.endsWith('/assets/')) sent.push(await request.json())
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
