import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createGoal, getGoal, linkGoal, type GoalLink } from '@/api/goals'
import { createPortfolio } from '@/api/portfolios'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage, press } from '../../../tests/openPage'
import {
  breakConnectionAfterSave,
  respond,
  closeApp,
  deliverResponses,
  network,
  openApp,
  settle,
} from '../../../tests/signedInApp'
import Edit from './edit.vue'
import List from './list.vue'
import SelectAssets from './select-assets.vue'

let page: VueWrapper
let id: string
const assets: Record<string, string> = {}

beforeEach(async () => {
  await openApp('2026-03-04')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  for (const name of ['存折', '金条', '邮票', '债券']) {
    const amount = { original_amount: 1000, original_currency: 'CNY', exchange_rate: 1, amount: 1000 }
    const body = { ...amount, name, portfolio_id, is_custom: true as const, custom_asset_form: 'other' }
    assets[name] = (await call(createAsset, { body: body as never })).id
  }
  const body = { name: '退休', target_amount: 100_000, target_currency: 'CNY' }
  id = (await call(createGoal, { body })).id
})
afterEach(() => {
  page.unmount()
  closeApp()
})

const goal = () => call(getGoal, { id })
const linksOf = (...names: string[]): GoalLink[] =>
  names.map((name) => ({ target_type: 'asset', target_id: assets[name]! }))
const members = async () => {
  const { links } = await goal()
  return Object.keys(assets).filter((name) => links.some(({ target_id }) => target_id === assets[name]))
}
/** Changes the goal on another device, about which this one isn't notified. */
const changeElsewhere = (path: string, data: object) =>
  request({ url: `/goal-accounts/${id}${path}`, method: 'PUT', data })

test('keeps what another device adds to a goal before this one refetches it', async () => {
  await call(linkGoal, { id, body: { links: linksOf('存折', '金条') } })
  page = await openPage(`subpages/goal-account/select-assets?goalId=${id}`, SelectAssets)
  await settle(1000)
  await press('存折')
  await press('邮票')
  await changeElsewhere('/links', { links: linksOf('存折', '金条', '债券') })
  network.fault = (path, method) => (path.endsWith(id) && method === 'GET' ? 'held' : undefined)
  await press('完成')
  await settle(3000)
  network.fault = () => undefined
  await deliverResponses()
  expect(await members()).toEqual(['金条', '邮票', '债券'])
})

test('keeps what another device adds while this one is saving', async () => {
  page = await openPage(`subpages/goal-account/select-assets?goalId=${id}`, SelectAssets)
  await settle(1000)
  await press('邮票')
  const others = ['债券', '金条']
  let isElsewhere = false
  setTransport(async (request) => {
    if (request.method !== 'PUT' || isElsewhere || !others.length) return respond(request)
    isElsewhere = true
    await changeElsewhere('/links', { links: linksOf(...(await members()), others.pop()!) })
    isElsewhere = false
    return respond(request)
  })
  await press('完成')
  await settle(3000)
  expect(await members()).toEqual(['金条', '邮票', '债券'])
})

test('after a lost response, assets that are chosen back are saved as shown', async () => {
  await call(linkGoal, { id, body: { links: linksOf('存折', '金条') } })
  page = await openPage(`subpages/goal-account/select-assets?goalId=${id}`, SelectAssets)
  await settle(1000)
  await press('存折')
  await press('邮票')
  await breakConnectionAfterSave(() => press('完成'))
  expect(await members()).toEqual(['金条', '邮票'])
  await press('存折')
  await press('邮票')
  await press('完成')
  await settle(3000)
  expect(await members()).toEqual(['存折', '金条'])
})

test('lists the assets to choose from by portfolio, with amounts in whole yuan', async () => {
  page = await openPage(`subpages/goal-account/select-assets?goalId=${id}`, SelectAssets)
  await settle(1000)
  expect(page.get('section').text()).toContain('养老4 项 · ¥4000存折自定义资产¥1000')
})

test("doesn't ask about assets for which the service names no other goals", async () => {
  const answered = Object.entries(assets).map(([target_name, target_id]) => ({ target_id, target_name }))
  setTransport(async (request) =>
    request.url.includes('/conflicts?') ? Response.json(answered) : respond(request),
  )
  page = await openPage(`subpages/goal-account/select-assets?goalId=${id}`, SelectAssets)
  await settle(1000)
  await press('邮票')
  await press('完成')
  await settle(3000)
  expect(await members()).toEqual(['邮票'])
})

test('renaming a goal keeps the target that another device has set', async () => {
  page = await openPage(`subpages/goal-account/edit?id=${id}`, Edit)
  await settle(1000)
  await page.get('input').setValue('养老')
  await changeElsewhere('', {
    name: '退休',
    target_amount: 800_000,
    target_currency: 'USD',
    description: '早点',
  })
  await press('保存')
  await settle(1000)
  const { name, target_amount, target_currency, description } = await goal()
  expect([name, target_amount, target_currency, description]).toEqual(['养老', 800_000, 'USD', '早点'])
})

test('shows a goal without assets, also if the service omits what is zero', async () => {
  const given = { id, name: '退休', target_amount: 100_000, remaining: 100_000, achieved: false }
  setTransport(async (request) =>
    request.url.endsWith('/goal-accounts/') ? Response.json([given]) : respond(request),
  )
  page = await openPage('subpages/goal-account/list', List)
  await settle(1000)
  expect(page.get('.goal').text()).toBe('0%退休 已存 ¥0.00/ 目标 ¥10.0万还差 ¥10.0万· 未设目标日期')
})

test('fills the editor if the service sends a time with the target date and omits a switch that is off', async () => {
  const changes = { target_date: '2030-06-01T00:00:00', show_returns: undefined }
  setTransport(async (request) => {
    const response = await respond(request)
    return request.url.endsWith(id) ? Response.json({ ...(await response.json()), ...changes }) : response
  })
  page = await openPage(`subpages/goal-account/edit?id=${id}`, Edit)
  await settle(1000)
  expect(page.text()).toMatch(/2030-06-01(?!T)/)
  expect(page.get('[role=switch]').attributes('aria-checked')).toBe('false')
})

test("keeps the chosen order of goals while the page is open if it can't be saved", async () => {
  await call(createGoal, { body: { name: '换车', target_amount: 200_000, target_currency: 'CNY' } })
  setTransport((request) =>
    request.method === 'POST' ? Response.json({}, { status: 403 }) : respond(request),
  )
  page = await openPage('subpages/goal-account/list', List)
  await settle(1000)
  await press('目标金额')
  await settle(1000)
  expect(page.findAll('.goal b').map((name) => name.text())).toEqual(['换车', '退休'])
})
