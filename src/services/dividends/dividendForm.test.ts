import { expect, test } from 'vitest'
import type { SimpleAsset } from '@/api/catalogue'
import type { DividendRecord } from '@/api/dividends'
import { emptyReceipt } from '@/services/trades/dividend'
import { noSource } from '@/services/trades/moneySource'
import {
  dividendPayload,
  fillForm,
  formProblem,
  recordNearby,
  recordOfDay,
  sharesOf,
  type DividendForm,
} from './dividendForm'

const asset = { id: 'a', original_currency: 'CNY', dividend_mode: null } as SimpleAsset
const defaults = { rate: null, source: noSource }
const taxed = (tax: string) => ({ receipt: { ...emptyReceipt(), tax } })
const received = (actual: string) => ({ receipt: { field: 'actual' as const, tax: '', actual } })
const filled: DividendForm = {
  ...fillForm({ asset }),
  exDate: '2026-06-01',
  perUnit: '0.5',
  quantity: '1000',
}
const stored: DividendRecord = {
  record_id: 'r',
  ex_date: '2026-06-01',
  status: 'manual',
  cash_div_tax: 0.5,
  currency: 'CNY',
  quantity: 1000,
  amount: 500,
  actual_amount: null,
  has_transaction: true,
  sub_type: 'cash',
}

test.each<[Partial<DividendForm>, string | undefined]>([
  [{}, undefined],
  [{ exDate: '' }, '请填写完整信息'],
  [{ quantity: '' }, '请填写完整信息'],
  [{ quantity: '1,000' }, '份额须是大于 0 的数字'],
  [{ perUnit: '0' }, '每份分红须是大于 0 的数字'],
  [taxed('500'), '红利税须小于应得分红'],
  [received('501'), '实际到账不能大于应得分红'],
  [{ currency: 'USD', receivedIn: 'CNY', ...received('3500') }, undefined],
  [{ syncs: true, mode: 'reinvest' }, '请填写除息日净值'],
  [{ syncs: true, mode: 'reinvest', price: '2' }, undefined],
  [{ currency: 'USD', rate: 'x' }, '汇率须是大于 0 的数字'],
  // The form doesn't show the exchange rate if the payment has another currency.
  [{ currency: 'USD', rate: '', receivedIn: 'CNY', ...received('3500') }, undefined],
  [{ currency: 'USD', rate: '', receivedIn: 'CNY', mode: 'reinvest' }, '汇率须是大于 0 的数字'],
])('message', (change, said) => {
  expect(formProblem({ ...filled, ...change })?.text).toBe(said)
})

test('keeps a recorded received amount, whatever the calculated one is', () => {
  expect(formProblem({ ...filled, ...received('501') }, 501)).toBeUndefined()
})

test('sends what was typed, and null for a removed value', () => {
  const send = (change: Partial<DividendForm> = {}, more: object = {}, record?: DividendRecord) =>
    dividendPayload({ ...filled, ...change }, { asset, record }, { ...defaults, ...more })
  const plain = {
    asset_id: 'a',
    ex_date: '2026-06-01',
    cash_div_tax: 0.5,
    quantity: 1000,
    currency: 'CNY',
    note: null,
  }
  expect(send()).toEqual(plain)
  expect(send(taxed('20')).actual_amount).toBe(480)
  expect(send({ currency: 'USD' }, { rate: 7.1 }).exchange_rate).toBe(7.1)
  const inYuan = send({ currency: 'USD', receivedIn: 'CNY', ...received('3500') }, { rate: 7.1 })
  expect([inYuan.actual_currency, inYuan.actual_amount, inYuan.exchange_rate]).toEqual([
    'CNY',
    3500,
    undefined,
  ])

  expect(send({}, {}, stored)).toEqual({ ...plain, actual_amount: null, sync_transaction: false })
  expect(send({ syncs: true }, { source: { kind: 'cash', id: 'purse' } }, stored)).toEqual({
    ...plain,
    actual_amount: null,
    sync_transaction: true,
    dividend_type: 'cash',
    linked_asset_id: null,
    cash_account_id: 'purse',
  })
  // Removing the account. A service that doesn't state it would otherwise lose it.
  expect(send({ syncs: true }, {}, { ...stored, linked_asset_id: 'fund' }).linked_asset_id).toBe(null)
  expect('linked_asset_id' in send({ syncs: true }, {}, stored)).toBe(false)
  const shares = send({ syncs: true, mode: 'reinvest', price: '2', ...taxed('20') })
  expect(shares).toMatchObject({ dividend_type: 'reinvest', nav_price: 2, reinvest_shares: 250 })
  expect('actual_amount' in shares).toBe(false)
})

test('calculates the shares until they are typed', () => {
  const record = { ...stored, sub_type: 'reinvest' as const, nav_price: 2, reinvest_shares: 250.01 }
  const form = fillForm({ asset, record })
  expect([
    sharesOf(form),
    sharesOf({ ...form, price: '4' }),
    sharesOf({ ...form, quantity: '2000' }),
  ]).toEqual([...['250.01', '125.0000', '500.0000']])
  expect(sharesOf({ ...form, price: '4', shares: '130' })).toBe('130')
})

test('finds a dividend on the same day, and one within a week', () => {
  const pending = { ...stored, ex_date: '2026-06-20', status: 'pending' }
  const known = [pending, stored]
  expect([recordOfDay(known, '2026-06-01'), recordOfDay(known, '2026-06-20')]).toEqual([stored, undefined])
  const near = ['2026-06-01', '2026-06-04', '2026-06-08', '2026-06-09'].map((day) => recordNearby(known, day))
  expect(near).toEqual([undefined, stored, stored, undefined])
})
