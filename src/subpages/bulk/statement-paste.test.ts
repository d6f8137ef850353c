import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import {
  closeApp,
  deliverResponses,
  leaveBeforeResponse,
  network,
  openApp,
  respond,
  settle,
} from '../../../tests/signedInApp'
import StatementPaste from './statement-paste.vue'

let page: VueWrapper
beforeEach(() => openApp('2026-12-22'))
afterEach(() => {
  page.unmount()
  closeApp()
})

/** Pastes a purchase of a new holding. */
async function paste() {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const share = { portfolio_id, system_asset_id: 'a-609101', quantity: 0 }
  const { id } = await call(createAsset, { body: share as never })
  const address = `subpages/asset/simple-transactions/statement-paste?assetIds=${id}`
  page = await openPage(address, StatementPaste)
  await page
    .get('textarea')
    .setValue('基金代码,交易日期,方向,金额,净值,份额,手续费\n609101,2026-12-01,买入,1005,10,100,5')
}

test("doesn't open the preview above another page if this one was left meanwhile", async () => {
  await paste()
  await leaveBeforeResponse('/imports/statement/parse', () => press('解析并预览'))
  expect(currentLocation().path).toBe('pages/home/home')
})

test("doesn't open the preview of a text that the user has replaced meanwhile", async () => {
  await paste()
  network.fault = (path) => (path === '/imports/statement/parse' ? 'held' : undefined)
  await press('解析并预览')
  await settle()
  await page.get('textarea').setValue('基金代码')
  await deliverResponses()
  expect(currentLocation().path).toBe('subpages/asset/simple-transactions/statement-paste')
  expect(page.text()).toContain('解析并预览')
})

test.each([
  // The app retries it three times.
  { name: 'the connection failed', fault: 'lost', ms: 3000, message: '还没有等到结果，请稍后重试' },
  { name: 'the service rejected the text', fault: 'refused', ms: 0, message: '解析失败' },
] as const)('says that $name', async ({ fault, ms, message }) => {
  await paste()
  network.fault = (path) => (path === '/imports/statement/parse' ? fault : undefined)
  await press('解析并预览')
  await settle(ms)
  expect(openLayers.toast?.title).toBe(message)
})

test('opens the preview if the service has no list of other funds', async () => {
  await paste()
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith('/statement/parse')) return response
    return Response.json({ ...(await response.json()), unmatched_codes: null })
  })
  await press('解析并预览')
  await settle()
  expect(currentLocation().path).toBe('subpages/asset/simple-transactions/statement-preview')
})
