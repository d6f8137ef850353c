import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createPendingTransaction, deletePendingTransaction } from '@/api/trades'
import { call } from '@/utils/call'
import { checkRemoteChanges } from '@/utils/remoteChanges'
import { request } from '@/utils/request'
import { onPage } from '../../tests/onPage'
import { closeApp, network, openApp, settle } from '../../tests/signedInApp'
import { usePendingTxStore } from './pendingTx'

beforeEach(() => openApp('2026-12-23'))
afterEach(closeApp)

test('removes an order that another device has deleted, but requests nothing for a hidden page', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家' } })
  const { id: asset_id } = await call(createAsset, {
    body: { portfolio_id, system_asset_id: 'a-980101-otc', quantity: 100 } as never,
  })
  const order = { asset_id, portfolio_id, direction: 'buy', nav_date: '2026-12-21', amount: '500' } as const
  const ids = [
    (await call(createPendingTransaction, { body: order })).id,
    (await call(createPendingTransaction, { body: order })).id,
  ]
  const {
    result: orders,
    hide,
    leave,
  } = onPage(() => {
    const store = usePendingTxStore()
    store.hydrate()
    return store
  })
  await orders.refreshIfStale()
  const deleteElsewhere = async (id: string) => {
    await request({ url: deletePendingTransaction.path.replace(':id', id), method: 'DELETE' })
    network.requests = []
    await checkRemoteChanges()
    await settle()
    return network.requests.filter((path) => path === '/pending-transactions/').length
  }
  expect(orders.items).toHaveLength(2)
  expect(await deleteElsewhere(ids[0]!)).toBe(1)
  expect(orders.items.map(({ id }) => id)).toEqual([ids[1]])
  hide()
  expect(await deleteElsewhere(ids[1]!)).toBe(0)
  leave()
})
