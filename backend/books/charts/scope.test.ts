import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import { portfoliosIn, readScope, scopeOfToday } from './scope'

test('selects portfolios by choice, by exclusion or by their current tags', () => {
  const account = openTestAccount()
  const first = account.get('portfolios', 'p')!
  const tags = [{ tagTypeId: 'use', tagValueId: 'core' }]
  account.put('portfolios', 'q', { ...first, id: 'q', tags })
  const ids = (scope: object) => portfoliosIn(account, readScope({ ...scope })).map(({ id }) => id)
  const byTag = (...tagValueIds: string[]) => ({
    mode: 'portfolio_tag',
    filters: [{ tagTypeId: 'use', tagValueIds }],
  })
  expect(ids({ mode: 'all' })).toEqual(['p', 'q'])
  expect(ids({ mode: 'include', portfolioIds: ['q', 'gone'] })).toEqual(['q'])
  expect(ids({ mode: 'exclude', portfolioIds: ['q'] })).toEqual(['p'])
  expect(ids(byTag('rest', 'core'))).toEqual(['q'])
  expect(ids(byTag('rest'))).toEqual([])
  account.put('portfolios', 'r', { ...first, id: 'r', tags })
  expect(ids(byTag('core'))).toEqual(['q', 'r'])
  for (const vague of [{ mode: 'include', portfolioIds: [] }, byTag(), { mode: 'some' }, {}])
    expect(() => ids(vague)).toThrow()
})

test.each([
  [
    { mode: 'include', portfolioIds: ['p', 'gone'] },
    { mode: 'include', portfolioIds: ['p'] },
  ],
  [
    { mode: 'include', portfolioIds: ['gone'] },
    { mode: 'include', portfolioIds: [] },
  ],
  [
    { mode: 'exclude', portfolioIds: ['gone'] },
    { mode: 'all', portfolioIds: [] },
  ],
  [
    {
      mode: 'portfolio_tag',
      filters: [{ tagTypeId: 'risk_level', tagValueIds: ['gone', 'risk_level.低风险'] }],
    },
    {
      mode: 'portfolio_tag',
      filters: [{ tagTypeId: 'risk_level', tagValueIds: ['risk_level.低风险'], match: 'any' }],
    },
  ],
])('of %o with a deleted one, keeps %o', (chosen, left) => {
  expect(scopeOfToday(openTestAccount(), readScope(chosen))).toEqual(left)
})
