import { expect, test } from 'vitest'
import { isCounted, linksOf, offeredGroups } from './goalMembers'

const asset = (id: string, portfolio_id: string, amount: number) => ({
  id,
  portfolio_id,
  amount,
  name: `基金${id}`,
  code: `00${id}`,
})
const offered = [asset('1', 'p', 100), asset('2', 'p', 50), { ...asset('3', 'q', 30), alias: '养老' }]
const portfolios = [
  { id: 'q', name: '二' },
  { id: 'p', name: '一' },
  { id: 'r', name: '空' },
]

test('lists assets in the order of portfolios, filtered by keyword', () => {
  const shown = (keyword: string) =>
    offeredGroups(portfolios, offered, keyword).map(({ id, amount }) => [id, amount])
  expect(shown('')).toEqual([
    ['q', 30],
    ['p', 150],
  ])
  expect(shown(' 002 ')).toEqual([['p', 50]])
  expect([shown('养老'), shown('基金3')]).toEqual([[['q', 30]], [['q', 30]]])
})

test('an asset is linked itself or through its portfolio, and stays linked when its position is closed', () => {
  const chosen = { portfolios: new Set(['p']), assets: new Set(['sold', '3', '1']) }
  expect(offered.filter((one) => isCounted(one, chosen))).toHaveLength(3)
  expect(linksOf(chosen, offered).map(({ target_type, target_id }) => `${target_type} ${target_id}`)).toEqual(
    ['portfolio p', 'asset sold', 'asset 3'],
  )
})
