import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createLiability } from '@/api/liabilities'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { navigateTo, topPage } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { expectConsole } from '../../../tests/expectConsole'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import { closeApp, network, openApp, respond, settle } from '../../../tests/signedInApp'
import Detail from './detail.vue'
import List from './list.vue'

const today = '2026-12-20'
const path = 'subpages/notification'
let page: VueWrapper

const rows = () => page.findAll('.message-row')

/** A user with many debts that are all due today. */
beforeEach(async () => {
  expectConsole('[/notifications/]')
  await openApp(today)
  for (let place = 1; place <= 22; place++) {
    const due = { repayment_day: 20, advance_days: 0, start_date: '2026-12-01' }
    const debt = { name: `借款${place}`, liability_type: 'other' as const, principal: '100' }
    await call(createLiability, { body: { ...debt, ...due, original_currency: 'CNY', exchange_rate: 1 } })
  }
  page = await openPage(`${path}/list`, List, { others: { [`${path}/detail`]: Detail } })
})
afterEach(() => {
  page.unmount()
  closeApp()
})

test('a message links to its subject and is then marked as read', async () => {
  await settle(2000)
  expect(page.text()).toContain('未读 23')
  await rows()[0]!.trigger('click')
  await settle(2000)
  expect(currentLocation()).toMatchObject({ path: `${path}/detail` })
  expect(page.text()).toContain('「借款22」的还款日是 2026-12-20')
  await press('立即查看')
  expect(currentLocation()).toEqual({
    path: 'subpages/liability/detail/detail',
    query: { id: expect.any(String) },
  })
  await press('返回')
  await press('返回')
  await settle(2000)
  expect(page.text()).toContain('未读 22')
  expect(rows()[0]!.classes()).not.toContain('unread')

  useUserStore().setHideAssets(true)
  useUserStore().setUserHideName(true)
  await settle()
  expect(rows()[0]!.text()).toContain('「借**2」的还款日是 2026-12-20')
})

test('keeps the list if a further page fails, retries it, and marks all messages as read or none', async () => {
  await settle(2000)
  network.fault = () => 'refused'
  topPage.value!.lifecycle.on.reachBottom.forEach((reach) => reach({ wasInView: false }))
  await settle(2000)
  expect(rows()).toHaveLength(20)
  network.fault = () => undefined
  await press('更多消息未能读取')
  await settle(2000)
  expect(rows()).toHaveLength(23)
  expect(page.text()).toContain('没有更多了')

  network.fault = (request) => (request.endsWith('/read-all') ? 'refused' : undefined)
  await press('全部已读')
  await settle(500)
  expect(openLayers.toast?.title).toBe('操作失败')
  expect(page.findAll('.unread')).toHaveLength(23)
  network.fault = () => undefined
  // The service may leave out empty lists and counts of 0.
  setTransport((request) => (request.url.includes('unread') ? Response.json({ data: {} }) : respond(request)))
  await press('全部已读')
  await settle(2000)
  expect(page.findAll('.unread')).toHaveLength(0)
  expect(page.text()).not.toMatch(/未读 \d/)
  await press('未读')
  await settle(2000)
  expect(page.text()).toContain('暂无消息')
})

test("doesn't request a message with an invalid id", async () => {
  network.requests.length = 0
  await navigateTo(`${path}/detail`, { id: 'v0f' })
  await settle(100)
  expect(openLayers.toast?.title).toBe('无效的通知ID')
  expect(network.requests.filter((request) => request.includes('v0f'))).toEqual([])
})
