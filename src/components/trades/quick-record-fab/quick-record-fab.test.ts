import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { SimpleAsset } from '@/api/catalogue'
import { setTransport } from '@/platform/http'
import { groupByPortfolio } from '@/services/assets/assetGroups'
import { isCodeHit, searchGroups } from '@/services/trades/quickRecord'
import { useUserStore } from '@/stores/user'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import QuickRecordFab from './quick-record-fab.vue'

const asset = (name: string, code: string, portfolio = '') =>
  ({ id: name, name, code, portfolio_id: portfolio, portfolio_name: portfolio, alias: '养老' }) as SimpleAsset

const groups = groupByPortfolio([
  asset('Fernvale Fund', 'fvhd', '股票'),
  asset('零钱罐', '980501'),
  asset('潮声互联', '09801', '股票'),
])
const namesIn = (keyword: string) =>
  searchGroups(groups, keyword).map(({ name, assets }) => [name, ...assets.map((found) => found.name)])

test.each([
  [
    'no search',
    '  ',
    [
      ['股票', 'Fernvale Fund', '潮声互联'],
      ['未分组', '零钱罐'],
    ],
  ],
  ['a name, in capitals', 'FERN', [['股票', 'Fernvale Fund']]],
  ['a code, in capitals', ' FVHD ', [['股票', 'Fernvale Fund']]],
  [
    'part of codes in two portfolios',
    '980',
    [
      ['股票', '潮声互联'],
      ['未分组', '零钱罐'],
    ],
  ],
  ["the user's own name", '养老', []],
])('searches for a holding: %s', (_, keyword, found) => expect(namesIn(keyword)).toEqual(found))

test('only opens a holding directly for a complete code', () => {
  const fund = asset('Fernvale Fund', 'fvhd')
  expect(['FVHD ', 'FVH', ' '].map((keyword) => isCodeHit(fund, keyword))).toEqual([true, false, false])
})

test("doesn't show a list that couldn't be loaded as empty, and keeps one that was", async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  let isUp = false
  let requestCount = 0
  setTransport((request) => {
    if (!request.url.endsWith('/assets/simple')) return Response.json({})
    requestCount += 1
    return Response.json([asset('潮声互联', '09801')], { status: isUp ? 200 : 400 })
  })
  const app = await openPage('subpages/transaction/pending-transactions/pending-transactions', QuickRecordFab)
  const sheet = () => document.querySelector('[role=dialog]')?.textContent
  expect(requestCount).toBe(0)
  await press('记一笔')
  expect(sheet()).toMatch(/加载失败.*请检查网络后重试/)
  expect(sheet()).not.toContain('还没有资产')
  isUp = true
  await press('重新加载')
  expect(sheet()).toContain('09801')
  await press('未分组1只')
  await press('取消')
  isUp = false
  await press('记一笔')
  await flushPromises()
  expect([requestCount, sheet()]).toEqual([3, expect.not.stringContaining('09801')])
  await press('未分组1只')
  await press('09801')
  expect(currentLocation().query).toEqual({ assetId: '潮声互联' })
  app.unmount()
  useUserStore().logout()
  setTransport()
})
