import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { getFeedbackList } from '@/api/feedback'
import { getIndexAnalysis, getIndexOverview, getSupportedIndexes, updateIndexMembers } from '@/api/indexes'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import {
  breakConnectionAfterSave,
  closeApp,
  deliverResponses,
  loseResponse,
  network,
  openApp,
  replaceLostEntry,
  settle,
} from '../../../tests/signedInApp'
import AllIndexes from './all-indexes.vue'
import IndexSort from './index-sort.vue'
import Analysis from './index.vue'
import Records from './records.vue'
import SelectAssets from './select-assets.vue'

let page: VueWrapper
let portfolio_id: string
const code = '990300.SH'

/** Adds a position without a purchase, so that it has no index cost. */
const addHolding = async (system_asset_id: string, name: string) => {
  const body = {
    portfolio_id,
    system_asset_id,
    name,
    type: 'fund',
    code: '',
    quantity: 100,
    is_custom: false as const,
  }
  return (await call(createAsset, { body })).id
}
const tap = async (text: string) => {
  await page
    .findAll('button')
    .find((button) => button.text() === text)!
    .trigger('click')
  await settle()
}
const members = async () => (await call(getIndexAnalysis, { code })).assets.map(({ asset_id }) => asset_id)
const openAnalysis = async (address = `index_code=${code}`) => {
  page = await openPage(`subpages/index-cost/index?${address}`, Analysis)
  await settle(2000)
}

beforeEach(async () => {
  await openApp('2026-12-22')
  portfolio_id = (await call(createPortfolio, { body: { name: '股票账户' } })).id
})
afterEach(() => {
  page.unmount()
  closeApp()
})

test.each([
  ['index', Analysis, '这条指数不存在'],
  ['records', Records, '还没有买卖记录'],
])('the page "%s" ends its loading state if the URL names no index', async (name, content, message) => {
  page = await openPage(`subpages/index-cost/${name}`, content)
  expect(page.text()).toContain(message)
})

test('shows an index without assets also if the service leaves out empty lists', async () => {
  setTransport(async () => Response.json({ index_code: code, index_name: '大盘300指数', pnl_summary: {} }))
  await openAnalysis()
  expect(page.text()).toContain('还没有包含任何资产')
})

test('hides an index at once, and shows it again if the backend refuses', async () => {
  await addHolding('a-519801', '澜石大盘300ETF')
  page = await openPage('subpages/index-cost/all-indexes', AllIndexes)
  await settle(2000)
  network.fault = (_path, method) => (method === 'PUT' ? 'held' : undefined)
  await tap('隐藏')
  expect(page.text()).toMatch(/显示中 0.*已隐藏 1/)
  await deliverResponses()
  await settle(2000)
  expect((await call(getIndexOverview)).indexes).toMatchObject([{ is_hidden: true, visible: false }])

  network.fault = (_path, method) => (method === 'PUT' ? 'refused' : undefined)
  await press('已隐藏')
  await tap('显示')
  await settle(500)
  expect(page.text()).toMatch(/显示中 0.*已隐藏 1/)
  expect(openLayers.toast?.title).toBe('操作失败，请重试')
})

test('keeps the order by value once the user has saved it', async () => {
  await addHolding('a-519801', '澜石大盘300ETF')
  await addHolding('a-519812', '澜石中盘500ETF')
  const order = async () => (await call(getIndexOverview)).indexes.map(({ index_code }) => index_code)
  const before = await order()
  page = await openPage('subpages/index-cost/index-sort', IndexSort)
  await settle(2000)
  await tap('保存排序')
  await settle(2000)
  const second = before[0] === code ? 'a-980112-otc' : 'a-980101-otc'
  for (let count = 0; count < 2; count++) await addHolding(second, '联接A')
  expect(await order()).toEqual(before)
})

test('offers to request a missing index', async () => {
  page = await openPage('subpages/index-cost/all-indexes?feedback=1', AllIndexes)
  await settle(2000)
  await press('提交反馈')
  expect(openLayers.toast?.title).toBe('请填写指数名称')
  const [name] = document.querySelectorAll<HTMLInputElement>('[role=dialog] input')
  name!.value = ' 全球债券 '
  name!.dispatchEvent(new Event('input'))
  await press('提交反馈')
  await settle(2000)
  expect(await call(getFeedbackList)).toMatchObject([
    { type: 'index_apply', content: '【指数申请】\n指数名称：全球债券\n指数代码：未填写' },
  ])
})

test('removing a member keeps those that were added meanwhile, and the last one', async () => {
  const etf = await addHolding('a-519801', '澜石大盘300ETF')
  await openAnalysis()
  await tap('未计入')
  await press('从方案移除')
  expect([openLayers.toast?.title, openLayers.dialogs.length]).toEqual(['至少保留 1 个资产', 0])
  const fund = await addHolding('a-980101-otc', '澜石大盘300指数联接A')
  const share = await addHolding('a-609101', '澜川银行')
  await call(updateIndexMembers, { code, body: { asset_ids: [etf, fund, share] } })
  await settle(2000)
  network.fault = (path, method) => (path.endsWith(code) && method === 'GET' ? 'refused' : undefined)
  await press('从方案移除')
  await settle(5000)
  expect(await call(getIndexOverview)).toMatchObject({ indexes: [{ asset_count: 3 }] })
  network.fault = () => undefined
  await press('从方案移除')
  await settle(1000)
  await press('移除')
  await settle(2000)
  expect(await members()).toEqual([fund, share])
  expect(page.text()).toContain('2 只')
})

test('shows the response to the last request, and reports an unknown index', async () => {
  await addHolding('a-519801', '澜石大盘300ETF')
  await openAnalysis()
  const change = () => page.get('.change').text()
  const year = change()
  network.fault = (path) => (path.endsWith(code) ? 'held' : undefined)
  await press('近3月')
  expect(change()).toBe(year)
  network.fault = () => undefined
  await press('近1月')
  await settle(1000)
  const month = change()
  await deliverResponses()
  expect([change(), month === year]).toEqual([month, false])

  network.fault = (path) => (path.endsWith(code) ? 'refused' : undefined)
  await press('近2年')
  await settle(5000)
  expect(change()).toBe(month)
  expect(page.get('[aria-selected=true]').text()).toBe('近1月')
  page.unmount()

  network.fault = () => undefined
  for (const address of ['index_code=990000.SH', 'plan_id=gone', '']) {
    await openAnalysis(address)
    expect(page.text()).toContain('这条指数不存在')
    page.unmount()
  }
})

test('an index whose response was lost has the assets that are finally chosen', async () => {
  const etf = await addHolding('a-519801', '澜石大盘300ETF')
  const share = await addHolding('a-609101', '澜川银行')
  const { indexes } = await call(getSupportedIndexes)
  const other = indexes.find((index) => index.code !== code)!.code
  page = await openPage(`subpages/index-cost/select-assets?index_code=${other}`, SelectAssets)
  await settle(2000)
  const choose = async (name: string) => {
    await press(name)
    openLayers.dialogs.at(-1)?.close({ confirm: true, content: '' })
    await settle()
  }
  await press('展开')
  await choose('澜石大盘300ETF')
  await loseResponse('/index-cost/', () => press('完成'))
  await choose('澜石大盘300ETF')
  await choose('澜川银行')
  await press('完成')
  await replaceLostEntry()
  const counted = async (index: string) => (await call(getIndexAnalysis, { code: index })).assets
  expect(await counted(other)).toMatchObject([{ asset_id: share }])
  expect(await counted(code)).toMatchObject([{ asset_id: etf }])
})

test('removes an asset from an index that was added without a response', async () => {
  const etf = await addHolding('a-519801', '澜石大盘300ETF')
  const fund = await addHolding('a-980101-otc', '澜石大盘300指数联接A')
  await call(updateIndexMembers, { code, body: { asset_ids: [etf] } })
  page = await openPage(`subpages/index-cost/select-assets?index_code=${code}&mode=edit`, SelectAssets)
  await settle(2000)
  await press('澜石大盘300指数联接A')
  await breakConnectionAfterSave(() => press('保存'))
  expect(await members()).toEqual([etf, fund])
  await press('澜石大盘300指数联接A')
  await press('保存')
  await settle(1000)
  openLayers.dialogs.at(-1)?.close({ confirm: true, content: '' })
  await settle(3000)
  expect(await members()).toEqual([etf])
})

test('removes an asset from an index, and keeps one that another device adds meanwhile', async () => {
  const etf = await addHolding('a-519801', '澜石大盘300ETF')
  const fund = await addHolding('a-980101-otc', '澜石大盘300指数联接A')
  const share = await addHolding('a-609101', '澜川银行')
  await call(updateIndexMembers, { code, body: { asset_ids: [etf, share] } })
  page = await openPage(`subpages/index-cost/select-assets?index_code=${code}&mode=edit`, SelectAssets)
  await settle(2000)
  await press('澜川银行')
  await call(updateIndexMembers, { code, body: { asset_ids: [etf, fund, share] } })
  await press('保存')
  await settle(1000)
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle(3000)
  expect(await members()).toEqual([etf, fund])
})
