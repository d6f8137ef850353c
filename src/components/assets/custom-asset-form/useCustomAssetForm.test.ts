import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent } from 'vue'
import type { Asset } from '@/api/assets'
import type { HomeStats } from '@/api/home'
import { setTransport } from '@/platform/http'
import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import { useCustomAssetForm } from './useCustomAssetForm'

let page: VueWrapper
let editor: ReturnType<typeof useCustomAssetForm>
let rate: number | undefined
let sent: Record<string, unknown>[]
/** The backend stores the write, but its response is lost. */
let losesResponses: boolean
/** Requests for the list of holdings fail. */
let hidesBooks: boolean

const host = defineComponent({
  setup() {
    editor = useCustomAssetForm(() => 'p')
    return () => null
  },
})

const fill = (fields = {}) => {
  editor.open()
  Object.assign(editor.form.value, { name: '美元存款', form: 'deposit', amount: '100', ...fields })
}
const settle = async () => {
  for (let round = 0; round < 10; round++) await flushPromises()
}

beforeEach(async () => {
  expectConsole('[Request]', '[Write]', '[pnlColor]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  sent = []
  rate = undefined
  losesResponses = hidesBooks = false
  setTransport(async (request) => {
    if (request.url.endsWith('/exchange-rates/latest/USD/CNY'))
      return Response.json({ rate }, { status: rate ? 200 : 500 })
    if (request.method === 'GET') return Response.json(sent, { status: hidesBooks ? 500 : 200 })
    sent.push(await request.json())
    if (losesResponses) throw new TypeError('connection lost')
    return Response.json({ id: '1' })
  })
  page = await openPage('subpages/portfolio/detail/detail?id=p', host)
  fill()
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  setTransport()
})

test('waits for the exchange rate of a foreign amount, with retries, or keeps the form unsaved', async () => {
  await editor.chooseCurrency('USD')
  const first = editor.save()
  await settle()
  await press('取消')
  expect([await first, sent]).toEqual([false, []])

  const second = editor.save()
  await settle()
  rate = 7.1
  await press('重试')
  expect(await second).toBe(true)
  expect(sent).toMatchObject([{ original_amount: 100, exchange_rate: 7.1, amount: 710 }])
})

test('finds a holding whose response was lost instead of adding it again', async () => {
  losesResponses = true
  useChartCacheStore().setHomeStats({} as HomeStats)
  expect([await editor.save(), sent.length]).toEqual([true, 1])
  expect(useChartCacheStore().isHomeDataExpired).toBe(true)
  expect([await editor.save(), sent.length]).toEqual([false, 1])
})

test('adds a second equal holding only after the user has confirmed', async () => {
  losesResponses = hidesBooks = true
  const first = editor.save()
  await settle()
  await press('稍后再说')
  expect([await first, sent.length]).toEqual([false, 1])

  losesResponses = hidesBooks = false
  const second = editor.save()
  await settle()
  await press('返回检查')
  expect([await second, sent.length]).toEqual([false, 1])

  fill({ name: '欧元存款' })
  const third = editor.save()
  await settle()
  await press('两次都保留')
  expect([await third, sent.length]).toEqual([true, 2])
})

test('after a lost response, a field that the user changes back is saved with its first value', async () => {
  let stored = { id: '1', portfolio_id: 'p', name: '甲', description: '', custom_asset_form: 'deposit' }
  losesResponses = true
  setTransport(async (request) => {
    if (request.method === 'GET') return Response.json(stored)
    if (request.method === 'PUT' || request.method === 'PATCH') {
      stored = { ...stored, ...(await request.json()) }
      if (losesResponses) throw new TypeError('connection lost')
    }
    return Response.json(stored)
  })
  editor.open(stored as Asset)
  editor.form.value.name = '乙'
  const first = editor.save()
  await settle()
  await press('稍后再说')
  expect([await first, stored.name]).toEqual([false, '乙'])

  losesResponses = false
  stored = { ...stored, description: '新' }
  editor.form.value.name = '甲'
  expect(await editor.save()).toBe(true)
  expect(stored).toMatchObject({ name: '甲', description: '新' })
})

test('keeps the renewal that another device enters while the interest basis is changed', async () => {
  const deposit = {
    name: '存单',
    custom_asset_form: 'deposit',
    interest_enabled: true,
    interest_days_basis: 360,
  }
  const term = { annual_rate: 0.02, custom_start_date: '2026-01-05', custom_maturity_date: '2027-01-05' }
  const renewal = { annual_rate: 0.015, custom_maturity_date: '2028-01-05' }
  let stored = { id: '1', portfolio_id: 'p', ...deposit, ...term }
  setTransport(async (request) => {
    if (request.method === 'PUT') stored = { ...stored, ...(await request.json()) }
    return Response.json(stored)
  })
  editor.open(stored as Asset)
  editor.form.value.interest_days_basis = 365
  stored = { ...stored, ...renewal }
  expect(await editor.save()).toBe(true)
  expect(stored).toMatchObject({ interest_days_basis: 365, custom_maturity_date: '2028-01-05' })
  expect(Number(stored.annual_rate)).toBe(0.015)
})
