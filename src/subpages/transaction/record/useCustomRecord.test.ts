import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { analytics } from '@/utils/analytics'
import { openPage } from '../../../../tests/openPage'
import { useCustomRecord } from './useCustomRecord'

afterEach(() => setTransport())

test('a foreign transfer is never counted one to one while its rate is on the way', async () => {
  setActivePinia(createPinia())
  const previewed: unknown[] = []
  let quote: (rate: number | null) => void = () => {}
  setTransport(async (request) => {
    if (request.url.includes('/exchange-rates/')) {
      const rate = await new Promise((resolve) => (quote = resolve))
      return new Response(JSON.stringify({ rate }))
    }
    if (request.url.endsWith('/preview')) previewed.push(await request.json())
    return new Response(JSON.stringify({ id: 'a', portfolio_id: 'p', original_currency: 'USD' }))
  })

  let record!: ReturnType<typeof useCustomRecord>
  const place = defineComponent(() => {
    record = useCustomRecord()
    return () => null
  })
  const app = await openPage('subpages/transaction/record/record-custom', place)
  void record.load('a')
  await flushPromises()
  record.form.originalAmount = '100'
  const pressed = record.openPreview()
  await flushPromises()
  expect(previewed).toEqual([])
  quote(null)
  await pressed
  expect([previewed, openLayers.toast?.title]).toEqual([[], '暂时查不到汇率，请稍后重试'])

  const again = record.openPreview()
  await flushPromises()
  quote(7)
  await again
  expect(previewed).toMatchObject([{ amount: 700, original_amount: 100, exchange_rate: 7 }])
  app.unmount()
})

test('telemetry hears of the size of an entry, not of its amount', async () => {
  setActivePinia(createPinia())
  const track = vi.spyOn(analytics, 'track')
  setTransport((request) => {
    const isList = request.method === 'GET' && request.url.includes('/transactions')
    return Response.json(isList ? [] : { id: 'a', portfolio_id: 'p', original_currency: 'CNY' })
  })
  let record!: ReturnType<typeof useCustomRecord>
  const place = defineComponent(() => {
    record = useCustomRecord()
    return () => null
  })
  const app = await openPage('subpages/transaction/record/record-custom', place)
  await record.load('a')
  record.form.originalAmount = '4321.5'
  await record.submit()
  const [, facts] = track.mock.calls.find(([name]) => name === 'transaction_add') ?? []
  expect(facts).toMatchObject({ amount: '1k-10k', original_amount: '1k-10k', currency: 'CNY' })
  track.mockRestore()
  app.unmount()
})
