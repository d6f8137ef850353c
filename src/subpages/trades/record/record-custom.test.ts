import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAsset, getAsset, type Asset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { getTransactions } from '@/api/trades'
import DateField from '@/components/controls/date-field/date-field.vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import { respond, closeApp, deliverResponses, network, openApp, settle } from '../../../../tests/signedInApp'
import RecordCustom from './record-custom.vue'

let page: VueWrapper
let deposit: Asset
/** Removes the exchange rate from the holding, too. */
let hidesRate: boolean
let previewed: { amount: number; original_amount: number; exchange_rate: number }[]

async function openForm(currency = 'CNY') {
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  const worth = { original_currency: currency, original_amount: 50_000, amount: 50_000 }
  deposit = await call(createAsset, {
    body: { name: '三年存款', portfolio_id: id, is_custom: true, ...worth },
  })
}

beforeEach(async () => {
  expectConsole('更新收益字段失败')
  previewed = []
  hidesRate = false
  await openApp('2026-03-04')
  setTransport(async (request) => {
    if (request.url.endsWith('/preview')) previewed.push(await request.clone().json())
    const response = await respond(request)
    if (!hidesRate || !request.url.endsWith(`/assets/${deposit.id}`)) return response
    return Response.json({ ...((await response.json()) as object), exchange_rate: null })
  })
})
afterEach(() => {
  page.unmount()
  closeApp()
})

async function open() {
  page = await openPage(`subpages/transaction/record/record-custom?assetId=${deposit.id}`, RecordCustom)
  await settle()
}
const type = async (placeholder: string, text: string) => {
  await page.get(`input[placeholder="${placeholder}"]`).setValue(text)
  await settle()
}
const pressAndSettle = async (text: string) => {
  await press(text)
  await settle()
}
const answerDialog = async (confirm: boolean) => {
  openLayers.dialogs.at(-1)!.close({ confirm, content: '' })
  await settle(1000)
}
const books = async () => {
  const { original_amount, manual_holding_pnl_original } = await call(getAsset, { id: deposit.id })
  return [original_amount, manual_holding_pnl_original]
}

test('never converts a foreign amount at 1:1 while its exchange rate is loading', async () => {
  await openForm('USD')
  hidesRate = true
  network.fault = (path) => (path.includes('/exchange-rates/') ? 'refused' : undefined)
  await open()
  await type('请输入金额', '100')
  await pressAndSettle('预览')
  expect([previewed, openLayers.toast?.title]).toEqual([[], '暂时查不到汇率，请稍后重试'])

  network.fault = (path) => (path.includes('/exchange-rates/') ? 'held' : undefined)
  await pressAndSettle('预览')
  expect(previewed).toEqual([])
  await deliverResponses()
  const [sent] = previewed
  expect(sent).toMatchObject({ original_amount: 100 })
  expect(sent!.exchange_rate).toBeGreaterThan(5)
  expect(sent!.amount).toBeCloseTo(100 * sent!.exchange_rate)
})

test('saves what the preview shows once, and reports only its magnitude to the usage statistics', async () => {
  await openForm()
  const track = vi.spyOn(analytics, 'track')
  await open()
  await type('请输入金额', '4321.5')
  await pressAndSettle('预览')
  await type('请输入金额', '9')
  network.fault = (path, method) => (method === 'POST' && path === '/transactions/' ? 'held' : undefined)
  for (let tap = 0; tap < 5; tap++) await press('提交')
  await deliverResponses()
  expect(await books()).toEqual([54_321.5, undefined])
  const [, facts] = track.mock.calls.find(([name]) => name === 'transaction_add') ?? []
  expect(facts).toMatchObject({ amount: '1k-10k', original_amount: '1k-10k', currency: 'CNY' })
  track.mockRestore()
})

test('saves a correction and its profit as one entry, however often the response is lost', async () => {
  await openForm()
  await open()
  await pressAndSettle('修正')
  await type('请输入最新总资产', '60000')
  await type('选填', '120')
  await pressAndSettle('预览')
  let losses = 4
  network.fault = (_, method) => (method === 'PATCH' && losses-- > 0 ? 'lost' : undefined)
  await press('提交')
  await settle(30_000)
  expect(openLayers.dialogs.at(-1)?.title).toBe('还没有等到结果')
  await answerDialog(true)
  expect([await books(), openLayers.toast?.title]).toEqual([[60_000, 120], '记录成功'])
  expect(await call(getTransactions, { asset_id: deposit.id, type: 'adjustment' })).toHaveLength(1)
})

test('reports a refused profit, and keeps the correction', async () => {
  await openForm()
  await open()
  await pressAndSettle('修正')
  await type('请输入最新总资产', '60000')
  await type('选填', '120')
  await pressAndSettle('预览')
  network.fault = (_, method) => (method === 'PATCH' ? 'refused' : undefined)
  await pressAndSettle('提交')
  expect([(await books())[0], openLayers.dialogs.at(-1)?.title]).toEqual([60_000, '修正已记录，收益未更新'])
})

test("doesn't compare a correction of an earlier date with today's value", async () => {
  await openForm()
  await open()
  await pressAndSettle('修正')
  await type('请输入最新总资产', '49000')
  expect(page.text()).toContain('-1,000.00（减值）')
  page.getComponent(DateField).vm.$emit('update:modelValue', '2026-03-02')
  await settle()
  expect(page.text()).toContain('变动金额--')
})

test.each([
  ['while its preview is open', false],
  ['while it is being saved', true],
])('shows a correction again if the value changes %s', async (_, duringSave) => {
  await openForm()
  await open()
  await pressAndSettle('修正')
  await type('请输入最新总资产', '60000')
  await pressAndSettle('预览')
  const move = { asset_id: deposit.id, portfolio_id: deposit.portfolio_id, type: 'buy', date: '2026-03-04' }
  const figures = { amount: 1000, original_amount: 1000, quantity: 0, fee: 0, exchange_rate: 1 }
  // From another device, about which this page isn't notified.
  const buyElsewhere = () =>
    respond(
      new Request('http://127.0.0.1:8000/api/v1/transactions/', {
        method: 'POST',
        headers: { Authorization: `Bearer ${useUserStore().token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ ...move, ...figures, original_currency: 'CNY', date_kind: 'entry' }),
      }),
    )
  if (duringSave) {
    let isChanged = false
    setTransport(async (request) => {
      if (request.url.endsWith('/transactions/') && !isChanged) {
        isChanged = true
        await buyElsewhere()
      }
      return respond(request)
    })
  } else await buyElsewhere()
  await pressAndSettle('提交')
  expect(openLayers.dialogs.at(-1)?.title).toBe('总资产已有变化')
  expect((await books())[0]).toBe(51_000)
  expect(page.text()).toContain('51,000.00')
})
