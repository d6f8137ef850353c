import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAsset, getAsset } from '@/api/assets'
import { parseStatement } from '@/api/imports'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { storage } from '@/utils/storage'
import { openPage, press } from '../../../tests/openPage'
import {
  closeApp,
  deliverResponses,
  leaveBeforeResponse,
  network,
  openApp,
  respond,
  settle,
} from '../../../tests/signedInApp'
import StatementPreview from './statement-preview.vue'

let page: VueWrapper
beforeEach(() => openApp('2026-12-22'))
afterEach(() => {
  page.unmount()
  closeApp()
})

/** Adds a holding and opens the preview of a statement with one purchase of it. Returns the holding's id. */
async function open(holding: object, purchase: string) {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const { id } = await call(createAsset, { body: { portfolio_id, quantity: 0, ...holding } as never })
  const { code } = await call(getAsset, { id })
  const text = `基金代码,交易日期,方向,金额,净值,份额,手续费\n${code},2026-12-01,买入,${purchase}`
  const body = { text, assets: [{ asset_id: id }], format: 'auto' as const }
  storage.set('statement_preview_payload', await call(parseStatement, { body }))
  page = await openPage('subpages/asset/simple-transactions/statement-preview', StatementPreview)
  await settle()
  return id
}

test('reports no failure if the page is left while the transactions are being saved', async () => {
  const id = await open({ system_asset_id: 'a-609101' }, '1005,10,100,5')
  await leaveBeforeResponse('/simple-transactions/batch', () => press('确认导入 1 笔'))
  expect(openLayers.dialogs).toEqual([])
  expect(await call(getAsset, { id })).toMatchObject({ quantity: 100 })
})

test('saves amounts in CNY for Hong Kong Connect, also if the holdings load late', async () => {
  network.fault = (path, method) => (path === '/assets/' && method === 'GET' ? 'held' : undefined)
  const id = await open({ system_asset_id: 'hk-09812', is_hk_connect: true }, '904.5,10,100,5')
  await press('确认导入 1 笔')
  await settle()
  await deliverResponses()
  await press('确认导入 1 笔')
  await settle()
  expect(await call(getAsset, { id })).toMatchObject({ quantity: 100, position_cost: 904.5 })
})

test('reports the saved transactions if the response lists them without their number', async () => {
  await open({ system_asset_id: 'a-609101' }, '1005,10,100,5')
  setTransport((request) =>
    request.url.endsWith('/simple-transactions/batch')
      ? Response.json({ items: [{ id: 't1', full: true }] })
      : respond(request),
  )
  await press('确认导入 1 笔')
  await settle()
  expect(openLayers.dialogs.at(-1)?.content).toBe('成功导入 1 笔，涉及 1 只基金。')
})

test('imports a selected purchase after the user has cleared its price and typed another one', async () => {
  const id = await open({ system_asset_id: 'a-609101' }, '1005,10,100,5')
  await press('2026-12-01')
  const price = page.get('[aria-label="价格"] input')
  await price.setValue('')
  await press('澜川银行')
  await press('确认导入 1 笔')
  expect(page.get('[role="alert"]').text()).toBe('这行缺少净值或份额。')
  await page.get('[aria-label="价格"] input').setValue('9.9')
  await press('确认导入 1 笔')
  await settle()
  expect(await call(getAsset, { id })).toMatchObject({ quantity: 100 })
})

test('scrolls to each row that cannot be saved, one after the other', async () => {
  await open({ system_asset_id: 'a-609101' }, '1005,10,100,5\n609101,2026-12-02,买入,1206,12,100,6')
  const scrolledTo: unknown[] = []
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    scrolledTo.push(this.closest('li')!.textContent!.slice(0, 10))
  })
  const typePrice = (price: string) => page.get('[aria-label="价格"] input').setValue(price)
  for (const date of ['2026-12-01', '2026-12-02']) {
    await press(date)
    await typePrice('')
  }
  await press('确认导入 2 笔')
  await settle()
  await typePrice('10')
  await press('确认导入 2 笔')
  await settle()
  expect(scrolledTo).toEqual(['2026-12-01', '2026-12-02'])
})

test('says only once why the service rejected the transactions of a holding', async () => {
  await open({ system_asset_id: 'a-609101' }, '1005,10,100,5')
  setTransport((request) =>
    request.url.endsWith('/simple-transactions/batch')
      ? Response.json({ detail: '2026-12-01 不能交易' }, { status: 422 })
      : respond(request),
  )
  await press('确认导入 1 笔')
  await settle()
  expect(openLayers.dialogs.map(({ content }) => content)).toEqual([
    '成功 0 笔，1 只基金失败：\n澜川银行：2026-12-01 不能交易',
  ])
  expect(openLayers.toast).toBeUndefined()
})
