import { expect, test } from 'vitest'
import type { PendingTransaction } from '@/api/trades'
import {
  canComplete,
  completedTrade,
  missingFigures,
  orderedTrade,
  pendingView,
  toPendingChange,
  updatedOrder,
  type Completion,
} from './pendingCompletion'

const buy: PendingTransaction = {
  id: 'o',
  asset_id: 'a',
  portfolio_id: 'p',
  direction: 'buy',
  nav_date: '2024-03-15',
  nav_ready: true,
  amount: 1000,
  quantity: null,
  fee: 1.5,
  asset_type: 'fund',
}
const sell: PendingTransaction = { ...buy, direction: 'sell', amount: null, quantity: 100, fee: null }
const form: Completion = { price: '1.25', quantity: '798.8000', amount: '1000.00', fee: '1.50', remark: '' }

test('an order shows what is known, and what is still missing', () => {
  const textOf = (order: PendingTransaction, price = '') =>
    pendingView(order, price).map(({ label, text }) => `${label} ${text}`)
  expect(textOf(buy, '1.25')).toEqual([
    ...['净值日 2024-03-15（周五）', '净值 1.25', '申购金额 ¥1000.00', '份额 按金额 ÷ 净值计算'],
    ...['手续费 ¥1.50', '资金账户 未关联', '备注 无'],
  ])
  expect(textOf({ ...sell, nav_ready: false, linked_asset_id: 'gone' })).toEqual([
    ...['净值日 2024-03-15（周五）', '净值 未公布', '卖出份额 100.00 份', '金额 净值公布后计算'],
    ...['手续费 未填，补全时再填', '资金账户 关联资产已删除', '备注 无'],
  ])
})

test("masks the order's figures and the name of another holding", () => {
  const rows = pendingView({ ...buy, linked_asset_id: 'cash', linked_asset_name: '零钱' }, '1.25')
  const labels = (kind: 'isOwn' | 'isName') => rows.filter((row) => row[kind]).map(({ label }) => label)
  expect([labels('isOwn'), labels('isName')]).toEqual([['净值', '申购金额', '手续费'], ['资金账户']])
})

test('keeps the ordered amount of a purchase, the quantity of a sale, and a missing fee', () => {
  expect(orderedTrade(buy, '1.25')).toEqual({
    price: '1.25',
    leading: 'amount',
    size: '1000.00',
    fee: '1.50',
  })
  expect(orderedTrade(sell, '')).toEqual({ price: '', leading: 'quantity', size: '100.0000', fee: '' })
})

test('can be completed once price, quantity and fee are known, and otherwise says what is missing', () => {
  expect(canComplete({ nav_ready: false }, form)).toBe(true)
  expect(canComplete({ nav_ready: false }, { ...form, fee: '' })).toBe(false)
  expect(missingFigures(buy, form)).toBe('')
  expect(missingFigures(buy, { ...form, price: '', fee: '', amount: '0' })).toBe(
    '请填写净值、手续费、申购金额',
  )
  expect(missingFigures(sell, { ...form, quantity: '' })).toBe('请填写份额')
  // An order that still waits for its price keeps its amount, but the other figures can wait, too.
  const waiting = { ...buy, nav_ready: false }
  expect(missingFigures(waiting, { ...form, price: '', fee: '' })).toBe('')
  expect(missingFigures(waiting, { ...form, price: '', fee: '', amount: '' })).toBe('请填写申购金额')
})

test('sends texts as typed, and the payment account only if it was changed', () => {
  const typed = { price: '1.25', quantity: '798.8000', fee: '1.50', remark: '' }
  expect(toPendingChange(buy, form)).toEqual({ ...typed, amount: '1000.00' })
  const ordered = toPendingChange(sell, { ...form, fee: '' })
  expect(updatedOrder(sell, [ordered, { ...ordered, quantity: '90' }])).toEqual({
    price: '1.25',
    quantity: '90',
    remark: '',
  })
  expect(toPendingChange(buy, { ...form, fee: '' }).fee).toBeNull()
  expect(toPendingChange(buy, form, { kind: 'asset', id: 'x' })).toMatchObject({
    linked_asset_id: 'x',
    cash_account_id: null,
  })
})

test('the resulting transaction costs what was ordered', () => {
  const dollars = { original_currency: 'USD', exchange_rate: 7.1 }
  expect(completedTrade({ ...buy, ...dollars }, { ...form, quantity: '798.7900' })).toMatchObject({
    original_amount: 1000,
    amount: 7100,
    original_fee: 1.5,
    date_kind: 'nav',
  })
  expect(completedTrade(sell, { ...form, quantity: '100' }).original_amount).toBe(125)
})
