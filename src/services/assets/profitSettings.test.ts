import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { profitGapMessage, profitTip, shownProfit, xirrTip } from './profitSettings'

test.each([
  [
    { tx_reason: 'missing_buys', tx_missing_qty: 100 },
    '当前持仓中有 100.00 份没有对应的买入记录。补录这部分买入，或用「数据校准」建立成本基准。',
  ],
  [
    { tx_reason: 'missing_buys', tx_missing_qty: '' },
    '当前持仓中有部分份额没有对应的买入记录。补录这部分买入，或用「数据校准」建立成本基准。',
  ],
  [
    { tx_reason: 'empty' },
    '还没有任何交易记录，无法计算持仓收益。先记一笔买入，或用「数据校准」直接录入当前持仓。',
  ],
  [{ tx_reason: null }, '暂时无法计算持仓收益，请先「补录完整交易」或「数据校准」后再开启。'],
])('explains a gap of %j with a solution', (config, text) =>
  expect(profitGapMessage('cost', config)).toBe(text),
)

test('shows a tip for a missing or pending figure', () => {
  expect(profitTip('cost', { cost_status: 'no_data' }, true)?.text).toBe('该资产已清仓，无持仓收益。')
  expect(profitTip('cumulative', { cum_status: 'incomplete' }, true)?.tone).toBe('warning')
  expect(profitTip('cumulative', {}, true)).toBeUndefined()
  expect(xirrTip({ status: 'not_eligible', holding_days: 120 })?.text).toBe(
    '持有满一年后可查看年化（已持有 120 天）',
  )
  expect(xirrTip({ status: 'not_eligible' })?.text).toBe('持有满一年后可查看年化')
  expect(xirrTip({ status: 'incomplete' })?.text).toContain('对不上当前份额')
})

test('shows a profit in its own currency and colour', () => {
  const asset = { id: 'a', original_currency: 'HKD', is_hk_connect: true, position_currency: 'CNY' } as Asset
  expect(shownProfit('cost', { ...asset, position_pnl: 12, position_pnl_rate: 0 })).toEqual({
    text: '+¥12.00',
    tone: 'up',
    rate: '0.00%',
  })
  const cumulative = { ...asset, cumulative_pnl: -9.2, cumulative_pnl_original: -10 }
  expect(shownProfit('cumulative', cumulative)).toEqual({ text: '-¥9.20', tone: 'down' })
  expect(shownProfit('cumulative', asset).text).toBe('--')
})
