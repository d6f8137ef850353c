import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset, getAssets, setSubscriptionFeeRate } from '@/api/assets'
import { getPlans } from '@/api/plans'
import { createPortfolio, getPortfolios } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import {
  closeApp,
  deliverResponses,
  leaveBeforeResponse,
  network,
  openApp,
  settle,
} from '../../../../tests/signedInApp'
import AddAssetRecurring from './add-asset-recurring.vue'

let page: VueWrapper

beforeEach(() => openApp('2026-03-04'))
afterEach(() => {
  page.unmount()
  closeApp()
})

async function open(query = 'systemAssetId=a-980101-otc&name=指数联接&code=980101&type=fund') {
  page = await openPage(
    `subpages/portfolio/add-asset-recurring/add-asset-recurring?${query}`,
    AddAssetRecurring,
  )
  await settle()
  await page.get('[role=group][aria-label="金额"] input').setValue('500')
}

test('adds nothing without a portfolio', async () => {
  await open()
  await press('保存')
  await settle()
  expect(openLayers.toast?.title).toBe('请先选择或创建所属组合')
  expect(await call(getAssets)).toEqual([])
})

test("adds an asset once if its plan couldn't be saved, and retries with that asset", async () => {
  await call(createPortfolio, { body: { name: '养老' } })
  await open()
  network.fault = (path, method) =>
    method === 'POST' && path.includes('/recurring-plans/') ? 'refused' : undefined
  await press('保存')
  await settle(5000)
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  expect(await call(getAssets)).toHaveLength(1)
  expect(await call(getPlans, {})).toEqual([])
  expect(page.get('.portfolio').attributes('disabled')).toBeDefined()

  network.fault = () => undefined
  await press('保存')
  await settle(1000)
  // The page was opened by a link.
  expect(currentLocation().path).toBe('pages/home/home')
  const [asset, ...others] = await call(getAssets)
  expect(others).toEqual([])
  expect(await call(getPlans, {})).toMatchObject([{ asset_id: asset!.id, amount: 500, type: 'buy' }])
})

test('saves the plan, too, if the page is left while its asset is being added', async () => {
  await call(createPortfolio, { body: { name: '养老' } })
  await open()
  await leaveBeforeResponse('/assets/', () => press('保存'))
  const [asset] = await call(getAssets)
  expect(await call(getPlans, {})).toMatchObject([{ asset_id: asset!.id, amount: 500 }])
})

test("doesn't add an asset whose response was lost to another portfolio without asking", async () => {
  await call(createPortfolio, { body: { name: '养老' } })
  await call(createPortfolio, { body: { name: '教育' } })
  await open()
  network.fault = (path, method) => (method === 'POST' && path === '/assets/' ? 'lost' : undefined)
  await press('保存')
  await settle(30_000)
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  network.fault = () => undefined
  await settle()
  await page.get('.portfolio').trigger('click')
  await press('教育')
  await press('保存')
  await settle(2000)
  expect(openLayers.actionSheet?.title).toContain('现在核对到已经保存')
  openLayers.actionSheet!.close(0)
  await settle(2000)
  const { id } = (await call(getPortfolios)).find(({ name }) => name === '教育')!
  expect((await call(getAssets)).map(({ portfolio_id }) => portfolio_id)).toEqual([id])
})

async function addFundWithFee() {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const fund = { portfolio_id, system_asset_id: 'a-980101-otc', quantity: 1000 }
  const { id } = await call(createAsset, { body: fund as never })
  await call(setSubscriptionFeeRate, { id, body: { rate: 0.15 } })
  return id
}

test.each([
  ['is saved before the fund has loaded', 'held'],
  ["is saved again after the fund couldn't be loaded", 'refused'],
] as const)("a plan that %s includes the fund's fee", async (_, fault) => {
  const id = await addFundWithFee()
  network.fault = (path) => (path === `/assets/${id}` ? fault : undefined)
  await open(`mode=existing&assetId=${id}`)
  await press('保存')
  await settle()
  expect(await call(getPlans, {})).toEqual([])
  network.fault = () => undefined
  await deliverResponses()
  await press('保存')
  await settle()
  expect(await call(getPlans, {})).toMatchObject([{ fee_mode: 'percent', fee_value: 0.15 }])
})

test('a plan can be saved if the fund has loaded and only refetching it fails', async () => {
  const id = await addFundWithFee()
  await open(`mode=existing&assetId=${id}`)
  network.fault = (path, method) => (method === 'GET' && path === `/assets/${id}` ? 'refused' : undefined)
  // Makes the page refetch the fund.
  await call(setSubscriptionFeeRate, { id, body: { rate: 0.15 } })
  await settle()
  await press('保存')
  await settle()
  expect(await call(getPlans, {})).toMatchObject([{ fee_mode: 'percent', fee_value: 0.15 }])
})
