import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createRebalancePlan } from '@/api/rebalancing'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { invalidateQueries } from '@/utils/queryCache'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../tests/signedInApp'
import Rebalancing from './index.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

const hierarchy = [{ source: 'system', field: 'asset_category', tag_type_id: null, name: '资产大类' }]
const addPlan = (name: string, targets = {}) => {
  const plan = { name, hierarchy, scope: { mode: 'all' }, source: 'custom', template_id: null, targets }
  return call(createRebalancePlan, { body: plan as never })
}

test('updates an open category when a transaction changes its assets', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家' } as never })
  const addCustom = (name: string, custom_asset_category: string, original_amount: number) => {
    const asset = { portfolio_id, is_custom: true, name, custom_asset_category, original_amount }
    return call(createAsset, { body: asset as never })
  }
  await addCustom('股票', '股票类', 6000)
  await addCustom('存款', '现金类', 4000)
  await addPlan('攻守', { 股票类: 50 })
  const page = await openPage('subpages/rebalance/index', Rebalancing)
  await settle(1000)
  await press('股票类')
  await settle(1000)
  const shown = () =>
    [...document.querySelectorAll('.asset-drawer dd:not(.note), .asset-drawer .asset')].map(
      (one) => one.textContent,
    )
  expect(shown()).toEqual(['5000', '6000', '+1000', '股票家6000100.0%'])
  await addCustom('更多股票', '股票类', 2000)
  await settle(1000)
  expect(shown()).toEqual(['6000', '8000', '+2000', '股票家600075.0%', '更多股票家200025.0%'])
  page.unmount()
})

test('lists policies with the same name once each after their order has changed', async () => {
  const tree = [{ name: '其他', path: '其他', value: 100, ratio: 100 }]
  const plan = { id: 'a', name: '攻守', as_of_date: '2026-03-04', tree, health: { level: 'unset' } }
  const policy = (value: number) => ({ name: '终身寿险', value })
  const deposit = (value: number) => ({ asset_id: 'a', name: '存款', value })
  let assets: object[] = [deposit(50), policy(30), policy(20)]
  setTransport(async ({ url }) =>
    Response.json(url.endsWith('/plans') ? { plans: [plan] } : url.includes('/assets') ? { assets } : plan),
  )
  const page = await openPage('subpages/rebalance/index', Rebalancing)
  await settle(1000)
  await press('其他')
  await settle(1000)
  assets = [policy(30), policy(20), deposit(10)]
  invalidateQueries('/transactions/')
  await settle(1000)
  const rows = [...document.querySelectorAll('.asset-drawer .money b')].map(({ textContent }) => textContent)
  expect(rows).toEqual(['30', '20', '10'])
  page.unmount()
})

test('stays with a plan that is chosen again while another one loads', async () => {
  await addPlan('攻守')
  const { id } = await addPlan('养老')
  const page = await openPage('subpages/rebalance/index', Rebalancing)
  await settle(1000)
  network.fault = (path) => (path.endsWith(`/${id}`) ? 'held' : undefined)
  for (const name of ['养老', '攻守']) {
    await press('切换方案')
    const names = [...document.querySelectorAll<HTMLElement>('[role="dialog"] .name')]
    names.find(({ textContent }) => textContent === name)!.click()
    await settle(1000)
  }
  await deliverResponses()
  expect(page.get('.summary').text()).toContain('攻守')
  page.unmount()
})

test('shows 0% for a category without assets, also if the service omits it', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家' } as never })
  const asset = { portfolio_id, is_custom: true, name: '股票', custom_asset_category: '股票类' }
  await call(createAsset, { body: { ...asset, original_amount: 6000 } as never })
  await addPlan('攻守', { 股票类: 60, 债券类: 40 })
  network.omitsEmptyValues = true
  const page = await openPage('subpages/rebalance/index', Rebalancing)
  await settle(1000)
  expect(page.text()).toContain('目标240040%实际00%差额-2400')
  page.unmount()
})

test('shows an empty plan in the display currency, also if the service omits what is empty or 0', async () => {
  const health = { level: 'unset', label: '未设目标' }
  const plan = { id: 'a', name: '按用途', as_of_date: '2026-03-04', display_currency: 'USD', health }
  setTransport(async ({ url }) => Response.json(url.endsWith('/plans') ? { plans: [plan] } : plan))
  const page = await openPage('subpages/rebalance/index', Rebalancing)
  await settle(1000)
  expect(page.text()).toContain('持仓总额$0.00')
  page.unmount()
})
