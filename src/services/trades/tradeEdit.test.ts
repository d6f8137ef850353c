import { expect, test } from 'vitest'
import type { Transaction, TransactionDetail } from '@/api/trades'
import {
  changeOf,
  editProblem,
  oversoldBy,
  reinvestMismatch,
  storedTrade,
  toChange,
  type TradeEdit,
} from './tradeEdit'

const edit: TradeEdit = {
  type: 'buy',
  isCustom: false,
  isHkConnect: false,
  dividendType: 'cash',
  date: '2026-03-02',
  remark: '',
  amount: '152',
  received: '',
  tax: '',
  quantity: '100',
  price: '1.5',
  fee: '2',
  note: { trade: '', fee: '', settle: '' },
  noteItems: null,
}
const note = { trade: '480', fee: '12', settle: '492.00' }
const hongKong = { isHkConnect: true, note }
const dividend = { type: 'dividend', amount: '120', received: '108', quantity: '80', fee: '0' }

test.each<[string, Partial<TradeEdit>, object]>([
  ['a buy', {}, { original_amount: 152, original_fee: 2, quantity: 100, original_price: 1.5 }],
  ['a buy through Hong Kong Connect', hongKong, { original_amount: 492 / 0.8, original_fee: 15 }],
  ['a sell through Hong Kong Connect', { ...hongKong, type: 'sell' }, { original_amount: 600 }],
  ['a cash dividend', dividend, { original_amount: 108, gross_amount: 120, quantity: 0, sub_type: 'cash' }],
  ['one paid out in CNY', { ...dividend, isHkConnect: true }, { original_amount: 135, gross_amount: 120 }],
  ['a reinvested one', { ...dividend, dividendType: 'reinvest' }, { original_amount: 120, quantity: 80 }],
])('%s is sent in its own currency', (_, change, expected) => {
  expect(toChange({ ...edit, ...change }, 0.8)).toMatchObject(expected)
})

test('only the date and remark of a corrected quantity can be changed', () => {
  const change = toChange({ ...edit, type: 'adjustment', remark: '拆分' }, 1)
  expect(change).toEqual({ date: '2026-03-02T00:00:00', remark: '拆分' })
  expect(toChange({ ...edit, date: '2026-03-02T15:00:00' }, 1).date).toBe('2026-03-02T15:00:00')
  expect(toChange({ ...edit, ...dividend }, 1)).not.toHaveProperty('original_price')
})

// The service may only state amounts in CNY.
test.each(['original_amount', 'amount'])(
  'sends a dividend as it is in the form, unless another device has changed its %s',
  (name) => {
    const received = { id: 't', type: 'dividend', sub_type: 'cash', [name]: 108, quantity: 1000 }
    const opened = { ...received, date: '2026-03-02', asset_info: {} } as unknown as TransactionDetail
    const form = { ...edit, ...dividend }
    const versions = [form, { ...form, remark: '年报' }]
    expect(changeOf({ opened, latest: opened }, versions, 1)).toEqual(toChange(versions[1]!, 1))
    const latest = { ...opened, [name]: 90 }
    const corrected = { original_amount: 90, quantity: 0, remark: '年报' }
    expect(changeOf({ opened, latest }, versions, 1)).toMatchObject(corrected)
  },
)

test.each<[Partial<TradeEdit>, string]>([
  [{}, ''],
  [{ amount: '1,520' }, '金额请只填写数字'],
  [{ amount: '' }, '请输入交易金额'],
  [{ quantity: '0' }, '请输入份额'],
  [{ price: '' }, '请输入价格/净值'],
  [{ isCustom: true, quantity: '0', price: '' }, ''],
  [{ ...hongKong, amount: '' }, ''],
  [{ isHkConnect: true }, '请输入成交金额'],
  [{ ...hongKong, note: { ...note, settle: '500' } }, '三项金额对不上，相差 ¥8.00'],
  [{ ...hongKong, note: { ...note, trade: '480.005' } }, ''],
  [{ type: 'adjustment', amount: '', quantity: '' }, ''],
  [{ ...dividend, received: '130' }, '实际到账不能大于分红总额'],
  [{ ...dividend, amount: '120.504', received: '120.504' }, ''],
  [{ ...dividend, received: '0' }, '实际到账须大于 0'],
  [{ ...dividend, received: '0.00', tax: '1200' }, '红利税须小于分红总额'],
  [{ ...dividend, received: '120', tax: '一成' }, '红利税请只填写数字'],
  [{ ...dividend, dividendType: 'reinvest', quantity: '' }, '请输入再投份额'],
])('%o: %s', (change, problem) => {
  expect(editProblem({ ...edit, ...change })).toBe(problem)
})

const stored: Transaction = {
  id: 't',
  asset_id: 'a',
  portfolio_id: 'p',
  date: '2026-03-02T00:00:00',
  type: 'buy',
  quantity: 100,
  amount: 492,
  fee: 12,
  original_amount: 615,
  original_fee: 15,
  exchange_rate: 0.8,
  original_currency: 'HKD',
  is_hk_connect: true,
}

test('the form starts with the stored values', () => {
  expect(storedTrade(stored)).toMatchObject({ note: { trade: '480.00', fee: '12.00' }, price: '6.0000' })
  const own = { ...stored, is_hk_connect: false, original_price: 6.123456 }
  expect(storedTrade(own)).toMatchObject({
    price: '6.123456',
    fee: '15.00',
    kept: { quantity: '100.0000', amount: '615.00' },
  })
  expect(storedTrade(own, true)).toMatchObject({ leading: 'amount', size: '615.00' })
  // An order placed after 15:00 is executed at the price of the next trading day.
  expect(storedTrade({ ...own, as_of_date: '2026-03-03' }).date).toBe('2026-03-03')
})

test('compares a sale with the quantity without it', () => {
  const sale = { ...stored, type: 'sell', quantity: 50, asset_info: { quantity: 50 } } as TransactionDetail
  expect([oversoldBy(sale, 60).excess, oversoldBy(sale, 150).excess]).toEqual([0, 50])
  expect(oversoldBy({ ...sale, type: 'buy' }, 150).excess).toBe(0)
})

test("reports reinvested units that don't match the total", () => {
  const reinvested = { ...edit, amount: '100', price: '1.25' }
  expect(reinvestMismatch({ ...reinvested, quantity: '79' }, 1)).toMatch(
    /80\.0000 份，当前填写 79 份.*少于.* 1\.25/,
  )
  expect(reinvestMismatch({ ...reinvested, quantity: '79.50' }, 1)).toBe('')
})
