import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createPendingTransaction, getPendingTransactions } from '@/api/trades'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../../tests/signedInApp'
import PendingTransactions from './pending-transactions.vue'

let page: VueWrapper

beforeEach(() => openApp('2026-12-23'))
afterEach(() => {
  page.unmount()
  closeApp()
})

/** Adds funds, each with an order of ¥500, and opens the page. */
async function openOrders(...funds: string[]) {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家' } })
  for (const system_asset_id of funds) {
    const { id: asset_id } = await call(createAsset, {
      body: { portfolio_id, system_asset_id, quantity: 100 } as never,
    })
    await call(createPendingTransaction, {
      body: { asset_id, portfolio_id, direction: 'buy', nav_date: '2026-12-21', amount: '500' },
    })
  }
  page = await openPage('subpages/transaction/pending-transactions/pending-transactions', PendingTransactions)
  await settle(2000)
}

/** Opens an order, completes it and presses "预览". */
async function preview(fund: string) {
  await press(fund)
  await settle(2000)
  const fee = document.querySelector<HTMLInputElement>('[role=group][aria-label="手续费"] input')!
  fee.value = '0'
  fee.dispatchEvent(new Event('input'))
  await settle(2000)
  await press('预览')
  await settle(2000)
}

test('reports an order as completed although the response was lost', async () => {
  await openOrders('a-980101-otc')
  await preview('澜石大盘300')
  network.fault = (_path, method) => (method === 'PUT' ? 'lost' : undefined)
  await press('完成')
  await settle(5000)
  expect([openLayers.dialogs.at(-1)?.title, openLayers.toast?.title]).toEqual(['还没有等到结果', undefined])
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  expect(openLayers.toast?.title).toBe('已补全并计入持仓')
  expect(await call(getPendingTransactions)).toEqual([])
})

test("doesn't show a late preview above another order, which would then be completed with its figures", async () => {
  await openOrders('a-980101-otc', 'a-980201-otc')
  network.fault = (path) => (path === '/transactions/preview' ? 'held' : undefined)
  await preview('澜石大盘300')
  await press('取消')
  await settle(2000)
  await press('知微均衡成长')
  await settle(2000)
  await deliverResponses()
  expect(document.body.textContent).not.toContain('交易预览')
})

test("shows an error if pending orders can't be loaded, not the history", async () => {
  network.fault = (path) => (path === '/pending-transactions/' ? 'refused' : undefined)
  page = await openPage('subpages/transaction/pending-transactions/pending-transactions', PendingTransactions)
  await settle(5000)
  expect(page.text()).toContain('加载失败')
})
