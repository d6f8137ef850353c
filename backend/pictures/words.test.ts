import { expect, test } from 'vitest'
import { wordsOf } from './words'

const labels = ['市值', '数量', '持有份额', 'Avg price', 'Market value']
const partsOf = (text: string) =>
  wordsOf([{ text, box: { x: 0, y: 0, width: 300, height: 30 } }], (part) => labels.includes(part))

test.each([
  ['持有份额1,000.00份', '持有份额|1,000.00份'],
  ['数量300', '数量|300'],
  ['609118 100', '609118|100'],
  ['澜石纯债债券A15,765.20', '澜石纯债债券A|15,765.20'],
  ['100股 × 8.120元 = 812.00元', '100股|×|8.120元|=|812.00元'],
  ['市 值 12,844.00+2.5%', '市值|12,844.00|+2.5%'],
  ['2026-12-08 10:21 500.00元', '2026-12-08 10:21|500.00元'],
  ['涨跌幅/参考市值持有收益(元)仓位', '涨跌幅/参考市值|持有收益(元)|仓位'],
  ['Avg price Market value', 'Avg price|Market value'],
  ['桐里家电200股@74.48', '桐里家电|200股|@|74.48'],
  // Names, and texts that may be one.
  ['澜石大盘300指数联接A', '澜石大盘300指数联接A'],
  ['Fernvale 500 Index Fund', 'Fernvale 500 Index Fund'],
  ['100140,000.00', '100140,000.00'],
])('reads "%s" as %s', (text, parts) => {
  expect(
    partsOf(text)
      .sort((one, other) => one.box.x - other.box.x)
      .map((word) => word.text)
      .join('|'),
  ).toBe(parts)
})

test.each([
  ['-1.2万', { value: -12_000, isChange: true }],
  ['HK$800', { value: 800, currency: 'HKD', unit: 'money' }],
  ['1,500股', { value: 1500, unit: 'units' }],
  ['20261208', undefined],
  ['009052', undefined],
  ['100140,000.00', undefined],
  ['1.864932,057.95', undefined],
])('reads "%s" as the number %o', (text, figure) => {
  const [word] = partsOf(text)
  if (figure) expect(word!.figure).toMatchObject(figure)
  else expect(word!.figure).toBeUndefined()
})
