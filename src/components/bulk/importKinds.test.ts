import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset, getAsset } from '@/api/assets'
import { parseStatement } from '@/api/imports'
import { createPortfolio } from '@/api/portfolios'
import { createSimpleTransactions } from '@/api/simpleTransactions'
import { importItem, omitAmount, rowOfPicture, rowOfStatement } from '@/services/bulk/importRows'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { undoBatch } from './undoBatch'

let backend: LocalBackend
beforeEach(async () => {
  setActivePinia(createPinia())
  backend = startLocalBackend({ today: '2026-12-22' })
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
})
afterEach(() => {
  useUserStore().logout()
  backend.end()
})

/** A purchase of 100 units at 10 with a fee of 5, and a sale of 40 units. */
const bought = { trade_date: '2026-12-01', amount: 1005, price: 10, quantity: 100, fee: 5 }
const sold = { trade_date: '2026-12-08', amount: 440, price: 11, quantity: 40, fee: 4 }
/** The same transactions, settled in CNY. */
const inYuan = [
  { ...bought, amount: 904.5 },
  { ...sold, amount: 396 },
] as const

test('saves transactions of one day in the order of their times, also equal parts of one order', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const body = { portfolio_id, system_asset_id: 'a-609101', quantity: 0 }
  const { id } = await call(createAsset, { body: body as never })
  const text = `基金代码,交易日期,方向,金额,净值,份额
609101,2026-12-08 14:01:30,卖出,1100,11,100
609101,2026-12-08 9:36,买入,1000,10,100
609101,2026-12-08 9:35,买入,1000,10,100
609101,2026-12-08 14:20:00,买入,600,12,50`
  const { rows } = await call(parseStatement, { body: { text, assets: [{ asset_id: id }], format: 'auto' } })
  const read = rows.map(rowOfStatement)
  expect(read.every(({ isSelected }) => isSelected)).toBe(true)
  const items = read.map((row) => importItem(row))
  await call(createSimpleTransactions, { body: { asset_id: id, mode: 'full', items } })
  expect(await call(getAsset, { id })).toMatchObject({ quantity: 150, position_cost: 1600 })
})

test('deletes a long import that the user replaces', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
  const body = { portfolio_id, system_asset_id: 'a-609101', quantity: 0 }
  const { id } = await call(createAsset, { body: body as never })
  const purchase = { direction: 'buy', tx_date: '2026-12-01', amount: 0, price: 10 } as const
  const items = Array.from({ length: 201 }, (_, index) => ({ ...purchase, quantity: 100 + index }))
  const saved = await call(createSimpleTransactions, { body: { asset_id: id, mode: 'full', items } })
  await undoBatch(saved, { key: 'undo' })
  expect(await call(getAsset, { id })).toMatchObject({ quantity: 0 })
})

test.each<
  [string, string, object, readonly [typeof bought, typeof sold], { currency: string; cost: number }]
>([
  ['a fund', 'a-980101-otc', {}, [bought, sold], { currency: 'CNY', cost: 603 }],
  ['a share', 'a-609101', {}, [bought, sold], { currency: 'CNY', cost: 603 }],
  ['gold', 'a-au9999', {}, [bought, sold], { currency: 'CNY', cost: 603 }],
  ['a share from New York', 'us-lksp', {}, [bought, sold], { currency: 'USD', cost: 603 }],
  ['a share from Hong Kong', 'hk-09812', {}, [bought, sold], { currency: 'HKD', cost: 603 }],
  ['Hong Kong Connect', 'hk-09812', { is_hk_connect: true }, inYuan, { currency: 'CNY', cost: 542.7 }],
])(
  'trades of %s cost what was paid, from a statement as from a picture',
  async (_, id, kind, trades, left) => {
    const { id: portfolio_id } = await call(createPortfolio, { body: { name: '测试' } })
    const add = async () => {
      const body = { portfolio_id, system_asset_id: id, quantity: 0, ...kind }
      return call(getAsset, { id: (await call(createAsset, { body: body as never })).id })
    }
    const stated = await add()
    const pictured = await add()

    const [buy, sale] = trades
    const lines = [
      ['买入', buy],
      ['卖出', sale],
    ] as const
    const text = [
      '基金代码,交易日期,方向,金额,净值,份额,手续费',
      ...lines.map(([word, one]) =>
        [stated.code, one.trade_date, word, one.amount, one.price, one.quantity, one.fee].join(),
      ),
    ].join('\n')
    const body = { text, assets: [{ asset_id: stated.id }], format: 'auto' as const }
    const { rows } = await call(parseStatement, { body })
    const read = rows.map((row) => omitAmount(importItem(rowOfStatement(row), stated)))
    await call(createSimpleTransactions, { body: { asset_id: stated.id, mode: 'auto', items: read } })

    const seen = [
      { ...buy, row_index: 1, direction: 'buy' },
      { ...sale, row_index: 2, direction: 'sell' },
    ].map((item) => importItem(rowOfPicture(item as never), pictured))
    await call(createSimpleTransactions, { body: { asset_id: pictured.id, mode: 'full', items: seen } })

    for (const asset of [stated, pictured]) {
      expect(await call(getAsset, { id: asset.id })).toMatchObject({
        quantity: 60,
        position_currency: left.currency,
        position_cost: left.cost,
      })
    }
  },
)
