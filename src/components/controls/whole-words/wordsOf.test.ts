import { expect, test, vi } from 'vitest'

test.each([
  ['数据导入需要在具体组合里进行', ['数据', '导入', '需要', '在', '具体', '组合', '里', '进行']],
  ['还差¥1,234.50（约 3%）。', ['还', '差', '¥1,234.50', '（约 ', '3%）。']],
  ['组合里 1,500 份，2 项资产', ['组合', '里 ', '1,500 份，', '2 项', '资产']],
  ['在 2027-01-22 到期', ['在 ', '2027-01-22 ', '到期']],
  [
    '于 2027-01-22。\n\n还剩 5 份\n确认',
    ['于 ', '2027-01-22。', '\n', '\n', '还', '剩 ', '5 份', '\n', '确认'],
  ],
  ['300指数联接A', ['300指数', '联接A']],
  ['过去的买入/卖出', ['过去', '的', '买入', '/', '卖出']],
  ['', []],
])('breaks "%s" only between words', async (text, words) => {
  const { wordsOf } = await import('./wordsOf')
  expect(wordsOf(text)).toEqual(words)
})

test("returns the whole text if the browser can't find words", async () => {
  vi.stubGlobal('Intl', {})
  vi.resetModules()
  const { wordsOf } = await import('./wordsOf')
  expect(wordsOf('数据导入，完成')).toEqual(['数据导入，完成'])
  vi.unstubAllGlobals()
  vi.resetModules()
})
