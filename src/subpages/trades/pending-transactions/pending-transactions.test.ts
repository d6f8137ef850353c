import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createPendingTransaction, getPendingTransactions } from '@/api/trades'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import PendingTransactions from './pending-transactions.vue'

let page: VueWrapper

beforeEach(() => openApp('2026-12-23'))
afterEach(() => {
  page.unmount()
  closeApp()
})

test('reports an order as completed although the response was lost', async () => {
  const portfolio = await call(createPortfolio, { body: { name: '家' } })
  const fund = { system_asset_id: 'a-980101-otc', name: '', type: 'fund', code: '', quantity: 100 }
  const { id: asset_id } = await call(createAsset, {
    body: { ...fund, portfolio_id: portfolio.id, is_custom: false as const },
  })
  await call(createPendingTransaction, {
    body: { asset_id, portfolio_id: portfolio.id, direction: 'buy', nav_date: '2026-12-21', amount: '500' },
  })
  page = await openPage('subpages/transaction/pending-transactions/pending-transactions', PendingTransactions)
  await settle(2000)
  await press('澜石大盘300')
  await settle(2000)
  const fee = document.querySelector<HTMLInputElement>('[role=group][aria-label="手续费"] input')!
  fee.value = '0'
  fee.dispatchEvent(new Event('input'))
  await settle(2000)
  await press('预览')
  await settle(2000)
  network.fault = (_path, method) => (method === 'PUT' ? 'lost' : undefined)
  await press('完成')
  await settle(5000)
  expect([openLayers.dialogs.at(-1)?.title, openLayers.toast?.title]).toEqual(['还没有等到结果', undefined])
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  expect(openLayers.toast?.title).toBe('已补全并计入持仓')
  expect(await call(getPendingTransactions)).toEqual([])
})

test("shows an error if pending orders can't be loaded, not the history", async () => {
  network.fault = (path) => (path === '/pending-transactions/' ? 'refused' : undefined)
  page = await openPage('subpages/transaction/pending-transactions/pending-transactions', PendingTransactions)
  await settle(5000)
  expect(page.text()).toContain('加载失败')
})
