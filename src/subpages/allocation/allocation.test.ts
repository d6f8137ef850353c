import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../tests/signedInApp'
import AssetBreakdown from './asset-breakdown-detail.vue'
import FundHoldings from './fund-holdings.vue'

beforeEach(() => openApp('2026-12-22'))
afterEach(closeApp)

test.each([
  {
    shown: 'a fund without published holdings',
    path: 'fund-holdings?fund_code=980301',
    component: FundHoldings,
    response: { fund: { name: '澜石纯债债券A' } },
    text: '澜石纯债债券A980301暂无可用持仓数据',
  },
  {
    shown: 'a group without assets',
    path: 'asset-breakdown-detail',
    component: AssetBreakdown,
    response: { title: '资产大类分布', ratio_label: '', groups: [{ key: 'cash', name: '现金类' }] },
    text: '现金类',
  },
])('shows $shown if the service leaves out what is empty', async ({ path, component, response, text }) => {
  setTransport(async () => Response.json(response))
  const page = await openPage(`subpages/analysis/configuration/${path}`, component)
  await settle(1000)
  expect(page.text()).toContain(text)
  page.unmount()
})
