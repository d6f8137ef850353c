import { expect, test } from 'vitest'
import { createAsset, setSubscriptionFeeRate } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { getTransactions } from '@/api/trades'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../tests/signedInApp'
import SimpleTransactions from './simple-transactions.vue'

test("includes the fund's fee in a purchase that is typed before the fund has loaded", async () => {
  await openApp('2026-03-04')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const fund = { portfolio_id, system_asset_id: 'a-980101-otc', quantity: 0 }
  const { id } = await call(createAsset, { body: fund as never })
  await call(setSubscriptionFeeRate, { id, body: { rate: 0.15 } })
  network.fault = (path) => (path === `/assets/${id}` ? 'held' : undefined)
  const address = `subpages/asset/simple-transactions/simple-transactions?assetId=${id}`
  const page = await openPage(address, SimpleTransactions)
  const [price, quantity] = page.findAll('article input')
  await price!.setValue('2')
  await quantity!.setValue('1000')
  await press('全部保存')
  await settle()
  // Generated purchases include the fee, too.
  await press('定投批量生成')
  expect(document.querySelector('[role="dialog"]')).toBeNull()
  await deliverResponses()
  await press('全部保存')
  await settle()
  const [purchase] = await call(getTransactions, { asset_id: id, type: 'buy' })
  expect(purchase).toMatchObject({ quantity: 1000, fee: 3 })
  page.unmount()
  closeApp()
})
