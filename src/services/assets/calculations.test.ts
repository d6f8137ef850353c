import { expect, test } from 'vitest'
import { calculations } from './calculations'

test('explains a sum by its parts, the number of transactions, and what is unknown', () => {
  const rows = calculations({
    asset: { book_currency: 'CNY', type: 'fund' },
    available: true,
    has_anchor: false,
    conclusion: { net_invested: 650 },
    composition: { bought: 1000, bought_count: 3, fee: 1.5, sold: 350, cash_dividend: 20 },
    cost_methods: { average_buy: { cash_dividend: 12, position_pnl: -4 } },
  })
  const linesOf = (of: 'invested' | 'position') =>
    rows[of].map(({ label, text, count, tone }) => [label, text, count || tone].filter(Boolean).join(' '))
  expect(linesOf('invested')).toEqual([
    ...['累计买入 + 1,000.00 3 笔', '交易费用 + 1.50', '累计卖出 − 350.00', '现金分红 − 20.00'],
    '= 净投入 650.00',
  ])
  expect(linesOf('position')).toEqual([
    ...['持仓市值 --', '成本基数 --', '累计现金分红 + 12.00', '= 当前持仓收益 -4.00 down'],
  ])
  expect(rows.dividendNote).toBeDefined()
})
