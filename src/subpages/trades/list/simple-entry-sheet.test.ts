import { expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createSimpleTransactions } from '@/api/simpleTransactions'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../../tests/signedInApp'
import List from './list.vue'

test('stays open for another entry when an earlier one has been deleted', async () => {
  await openApp('2026-12-22')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const share = { portfolio_id, system_asset_id: 'a-609101', quantity: 100 }
  const { id } = await call(createAsset, { body: share as never })
  const items = ['2026-12-01', '2026-12-02'].map((tx_date, index) => ({
    direction: 'buy' as const,
    amount: 1000 + index,
    tx_date,
  }))
  await call(createSimpleTransactions, { body: { asset_id: id, mode: 'auto', items } })
  const page = await openPage(`subpages/transaction/list/list?assetId=${id}`, List)
  await settle(2000)
  const amount = () => document.querySelector<HTMLInputElement>('[aria-label="金额"] input')?.value
  await press('1,000.00')
  await settle(1000)
  network.fault = (_, method) => (method === 'DELETE' ? 'held' : undefined)
  await press('删除')
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle()
  await press('取消')
  await settle(1000)
  await press('1,001.00')
  await settle(1000)
  await deliverResponses()
  expect(amount()).toBe('1,001.00')
  page.unmount()
  closeApp()
})
