import { expect, test } from 'vitest'
import type { Asset } from '@/records/assets'
import { automaticRate, pendingFee, pendingProblem, toPendingPayload, type PendingForm } from './pendingTrade'

const fund: Asset = {
  id: 'a1',
  portfolio_id: 'p1',
  name: '基金',
  type: 'fund',
  system_asset_id: 's1',
  subscription_fee_rate: 1.5,
}
const form = (change: Partial<PendingForm> = {}): PendingForm => ({
  asset: fund,
  direction: 'buy',
  navDate: '2026-03-02',
  value: '1000',
  fee: '',
  remark: '',
  ...change,
})

test('an entry carries only what was given', () => {
  const common = { asset_id: 'a1', portfolio_id: 'p1', nav_date: '2026-03-02' }
  expect(toPendingPayload(form())).toEqual({ ...common, direction: 'buy', amount: '1000' })
  expect(
    toPendingPayload(form({ direction: 'sell', fee: '0', remark: '减仓', cashAccountId: 'c1' })),
  ).toEqual({
    ...common,
    direction: 'sell',
    quantity: '1000',
    fee: '0',
    remark: '减仓',
    cash_account_id: 'c1',
  })
})

test('a buy takes its fee from the default rate, a sell or a share has none', () => {
  expect(pendingFee('1000', automaticRate(fund, 'buy'))).toBe('14.78')
  expect(pendingFee('', automaticRate(fund, 'buy'))).toBeUndefined()
  expect(automaticRate(fund, 'sell')).toBeNull()
  expect(automaticRate({ ...fund, is_exchange_traded: true }, 'buy')).toBeNull()
})

test.each([
  [{ value: '' }, '请填写申购金额'],
  [{ value: '0', direction: 'sell' as const }, '请填写卖出份额'],
  [{ value: '1,000' }, '请填写申购金额'],
  [{ fee: '1.2.3' }, '手续费请填写数字'],
  [{ fee: '0' }, ''],
])('%j: "%s"', (change, problem) => expect(pendingProblem(form(change))).toBe(problem))
