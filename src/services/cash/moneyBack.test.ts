import { expect, test } from 'vitest'
import { moneyBackText } from './moneyBack'

test.each([
  [[], '现金账户和关联资产不受影响。'],
  [
    [
      { currency: 'CNY', amount: 10_000 },
      { currency: 'USD', amount: 450 },
      { currency: 'HKD', amount: -20 },
    ],
    '它的交易花掉的 ¥10,000.00、$450.00 会退回现金账户或关联资产。它的交易带来的 HK$20.00 会从现金账户或关联资产中扣回。',
  ],
])('announces that %o is returned', (sums, text) => expect(moneyBackText(sums)).toBe(text))
