import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { pendingProblem, toPendingPayload, type PendingForm } from './pendingTrade'

const fund: Asset = {
  id: 'a1',
  portfolio_id: 'p1',
  name: '基金',
}
const form = (change: Partial<PendingForm> = {}): PendingForm => ({
  asset: fund,
  direction: 'buy',
  navDate: '2026-03-02',
  value: '1000',
  fee: '',
  remark: '',
  source: { kind: 'unset' },
  ...change,
})

test('only sends fields with a value', () => {
  const common = { asset_id: 'a1', portfolio_id: 'p1', nav_date: '2026-03-02' }
  expect(toPendingPayload(form())).toEqual({ ...common, direction: 'buy', amount: '1000' })
  expect(
    toPendingPayload(
      form({ direction: 'sell', fee: '0', remark: '减仓', source: { kind: 'cash', id: 'c1' } }),
    ),
  ).toEqual({
    ...common,
    direction: 'sell',
    quantity: '1000',
    fee: '0',
    remark: '减仓',
    cash_account_id: 'c1',
  })
})

test.each([
  [{ value: '' }, '请填写申购金额'],
  [{ value: '0', direction: 'sell' as const }, '请填写卖出份额'],
  [{ value: '1,000' }, '请填写申购金额'],
  [{ fee: '1.2.3' }, '手续费请填写数字'],
  [{ fee: '0' }, ''],
])('%j: "%s"', (change, problem) => expect(pendingProblem(form(change))).toBe(problem))
