import { expect, it } from 'vitest'
import { wrapName } from './labelText'

it.each([
  ['沪深300ETF', 2.8, '沪深\n300\nETF'],
  ['利率债', 2.8, '利率\n债'],
  ['利率债', 4, '利率债'],
  ['澜石中证红利低波动100交易型开放式指数证券投资基金联接A', 2.8, '澜石\n中证\n…接A'],
  ['', 4, ''],
])('wraps "%s" to a width of %d', (name, room, expected) => {
  expect(wrapName(name, room)).toBe(expected)
})
