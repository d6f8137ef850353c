import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { searchInstruments } from '@/api/catalogue'
import { createPortfolio } from '@/api/portfolios'
import { createSimpleTransactions, updateSimpleTransaction } from '@/api/simpleTransactions'
import {
  createPendingTransaction,
  getPendingTransaction,
  getTransactions,
  updatePendingTransaction,
} from '@/api/trades'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import List from './list.vue'

let backend: LocalBackend
let page: VueWrapper

beforeEach(async () => {
  expectConsole('批量删除失败', '[Write]')
  setActivePinia(createPinia())
  backend = startLocalBackend({ today: '2026-03-04' })
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  backend.end()
})

const settle = async () => {
  for (let round = 0; round < 40; round++) {
    await new Promise((resolve) => setTimeout(resolve, 5))
    await flushPromises()
  }
}

/** Creates a holding of 10 units; by default a fund. */
async function createHolding(code = '980101', change: object = {}) {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const [instrument] = await call(searchInstruments, { keyword: code })
  const { id: system_asset_id, name, type } = instrument!
  const first = { first_tx_date: '2026-02-02', first_tx_price: 1.5, first_tx_quantity: 10, first_tx_fee: 0 }
  return call(createAsset, {
    body: {
      portfolio_id,
      system_asset_id,
      name,
      type,
      code,
      is_custom: false,
      add_mode: 'transaction',
      ...first,
      ...change,
    } as never,
  })
}

test('after an interrupted deletion says what is left, and continues from there', async () => {
  const { id } = await createHolding()
  const items = Array.from({ length: 249 }, (_, day) => ({
    direction: 'buy' as const,
    amount: 15,
    price: 1.5,
    quantity: 10,
    allow_duplicate: true,
    tx_date: new Date(Date.UTC(2025, 0, 1 + day)).toISOString().slice(0, 10),
  }))
  await call(createSimpleTransactions, { body: { asset_id: id, mode: 'full', items } })
  const left = async () => (await call(getTransactions, { asset_id: id, limit: 2000 })).length
  expect(await left()).toBe(250)

  let pieces = 0
  let isCutOff = false
  setTransport(async (request) => {
    const isPiece = request.url.endsWith('/batch-delete')
    if (isPiece && ++pieces === 2) return Response.json({ detail: '忙' }, { status: 400 })
    const response = await backend.respond(request)
    return isCutOff ? Response.json({}, { status: 500 }) : response
  })
  page = await openPage(`subpages/transaction/list/list?assetId=${id}`, List)
  await settle()
  await press('批量删除')
  await press('全选')
  // Tapping the filter that is already chosen keeps the selection.
  await press('全部')
  const confirm = async () => {
    await press('删除 (')
    openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
    await settle()
  }
  await confirm()
  expect(openLayers.dialogs.at(-1)?.content).toBe('已删除 200 笔，剩余 50 笔未删除，可再次点击删除继续。')
  expect([await left(), page.text().includes('已选 50 笔')]).toEqual([50, true])
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })

  isCutOff = true
  await confirm()
  expect(openLayers.dialogs.at(-1)?.content).toContain('50 笔可能已经删除')
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })

  isCutOff = false
  await confirm()
  expect([await left(), page.text().includes('暂无交易记录')]).toEqual([0, true])
})

/** Sends a request from another device, about which this app isn't notified. */
async function sendElsewhere(method: string, path: string, body?: object): Promise<{ id: string }> {
  const headers = { Authorization: `Bearer ${useUserStore().token}`, 'Content-Type': 'application/json' }
  const url = `http://127.0.0.1:8000/api/v1${path}`
  const response = await backend.respond(
    new Request(url, { method, headers, ...(body && { body: JSON.stringify(body) }) }),
  )
  return JSON.parse((await response.text()) || '{}') as { id: string }
}

test('opens an order that the cached list lacks, and removes one that no longer exists', async () => {
  const { id: asset_id, portfolio_id } = await createHolding()
  const address = `subpages/transaction/list/list?assetId=${asset_id}`
  page = await openPage(address, List)
  await settle()
  page.unmount()
  const order = { asset_id, portfolio_id, direction: 'buy', nav_date: '2026-03-04', amount: '500' }
  const { id } = await sendElsewhere('POST', '/pending-transactions/', order)
  page = await openPage(`${address}&openTransactionId=${id}`, List)
  await settle()
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('待补全交易')
  await press('关闭')

  await sendElsewhere('DELETE', `/pending-transactions/${id}`)
  await press('500.00')
  await settle()
  expect(openLayers.toast?.title).toBe('这笔待补全交易已不存在')
  expect(page.text()).not.toContain('等净值')
})

/** Adds an order and opens its form. */
async function editNewOrder(): Promise<string> {
  const { id: asset_id, portfolio_id } = await createHolding()
  const order = { asset_id, portfolio_id, direction: 'buy', nav_date: '2026-03-04', amount: '500' } as const
  const { id } = await call(createPendingTransaction, { body: order })
  page = await openPage(`subpages/transaction/list/list?assetId=${asset_id}&openTransactionId=${id}`, List)
  await settle()
  await press('编辑')
  await settle()
  return id
}

test('a new remark for an order keeps the figures that another device has changed meanwhile', async () => {
  const id = await editNewOrder()
  await call(updatePendingTransaction, { id, body: { amount: '800', fee: '1.5', remark: '' } })
  await settle()
  await page.get('input[placeholder="添加备注..."]').setValue('工资')
  await press('保存')
  await settle()
  expect(await call(getPendingTransaction, { id })).toMatchObject({ amount: 800, fee: 1.5, remark: '工资' })
})

test('saving an order that another device has deleted closes the form and updates the list', async () => {
  const id = await editNewOrder()
  await sendElsewhere('DELETE', `/pending-transactions/${id}`)
  await press('保存')
  await settle()
  expect(openLayers.toast?.title).toBe('这笔待补全交易已不存在')
  expect([document.querySelector('[role=dialog]'), page.text().includes('等净值')]).toEqual([null, false])
})

test('a new remark for a past entry keeps the amount that another device has changed meanwhile', async () => {
  const { id: asset_id } = await createHolding()
  const entry = { direction: 'buy', tx_date: '2026-03-02', amount: 100, fee: 0 } as const
  await call(createSimpleTransactions, { body: { asset_id, mode: 'auto', items: [entry] } })
  const stored = async () => (await call(getTransactions, { asset_id, type: 'simple' }))[0]!
  page = await openPage(`subpages/transaction/list/list?assetId=${asset_id}`, List)
  await settle()
  await press('100.00')
  await settle()
  await call(updateSimpleTransaction, { id: (await stored()).id, body: { ...entry, amount: 200 } })
  // The service may only know the details of complete transactions.
  setTransport((request) =>
    request.url.endsWith('/detail')
      ? Promise.resolve(new Response('{}', { status: 404 }))
      : backend.respond(request),
  )
  await page.get('[aria-label=备注] input').setValue('工资')
  await press('保存')
  await settle()
  expect(await stored()).toMatchObject({ amount: 200, remark: '工资' })
})

test("doesn't open the requested transaction above another page that the user has opened meanwhile", async () => {
  const { id: asset_id, portfolio_id } = await createHolding()
  const address = `subpages/transaction/list/list?assetId=${asset_id}`
  page = await openPage(address, List)
  await settle()
  page.unmount()
  const purchase = { asset_id, portfolio_id, type: 'buy', date: '2026-03-03T00:00:00', quantity: 10 }
  const figures = { original_price: 1.5, original_amount: 15, original_currency: 'CNY', exchange_rate: 1 }
  const { id } = await sendElsewhere('POST', '/transactions/', { ...purchase, ...figures })
  let respond = () => {}
  const opened = new Promise<void>((resolve) => (respond = resolve))
  setTransport((request) => opened.then(() => backend.respond(request)))
  page = await openPage(`${address}&openTransactionId=${id}`, List)
  await press('记一笔')
  await settle()
  respond()
  await settle()
  expect(currentLocation().path).toBe('subpages/transaction/record/record')
})

test('shows Hong Kong Connect trades in CNY although the service only marks their holding', async () => {
  const { id } = await createHolding('09826', { is_hk_connect: true })
  setTransport(async (request) => {
    const response = await backend.respond(request)
    if (!request.url.includes('/transactions/?')) return response
    const entries = (await response.json()) as object[]
    return Response.json(
      entries.map((entry) => ({ ...entry, is_hk_connect: undefined, settlement_currency: null })),
    )
  })
  page = await openPage(`subpages/transaction/list/list?assetId=${id}`, List)
  await settle()
  expect(page.get('.transaction-row .money').text()).toBe('¥13.30')
  expect(page.get('.totals').text()).toContain('累计买入 1 笔¥13.30')
})
