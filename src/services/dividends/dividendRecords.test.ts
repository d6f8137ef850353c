import { expect, test } from 'vitest'
import type { DividendRecord } from '@/api/dividends'
import { recordTexts } from './dividendRecords'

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

test('shows the received amount in its own currency, or else the calculated one', () => {
  expect(recordTexts(stored)).toMatchObject({ amount: '¥500.00', isReceived: false, perUnit: '每份 ¥0.5000' })
  const received = { ...stored, currency: 'USD', actual_amount: 95, actual_currency: 'CNY' }
  expect(recordTexts(received)).toMatchObject({ amount: '¥95.00', isReceived: true, perUnit: '每份 $0.5000' })
})
