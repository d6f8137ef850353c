import { expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import { closeApp, leaveBeforeResponse, openApp } from '../../../tests/signedInApp'
import StatementPaste from './statement-paste.vue'

test("doesn't open the preview above another page if this one was left meanwhile", async () => {
  await openApp('2026-12-22')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const share = { portfolio_id, system_asset_id: 'a-609101', quantity: 0 }
  const { id } = await call(createAsset, { body: share as never })
  const address = `subpages/asset/simple-transactions/statement-paste?assetIds=${id}`
  const page = await openPage(address, StatementPaste)
  await page
    .get('textarea')
    .setValue('基金代码,交易日期,方向,金额,净值,份额,手续费\n609101,2026-12-01,买入,1005,10,100,5')
  await leaveBeforeResponse('/imports/statement/parse', () => press('解析并预览'))
  expect(currentLocation().path).toBe('pages/home/home')
  page.unmount()
  closeApp()
})
