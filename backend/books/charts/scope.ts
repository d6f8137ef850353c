import type { AssetScope } from '../../../src/api/scope'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readRecords, readText, type Body } from '../../input/body'
import type { StoredPortfolio } from '../../schema/portfolios'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { knownValues } from '../tags/tagTypes'

export const readIds = (value: unknown, name: string): string[] =>
  Array.isArray(value) ? value.map((id) => readText(id, name)) : fail(422, `${name}格式有误`)

/** Validates the scope of a chart or a plan. */
export function readScope(body: Body): AssetScope {
  const mode = oneOf(body.mode, ['all', 'include', 'exclude', 'portfolio_tag'], '组合范围')
  if (mode === 'all') return { mode, portfolioIds: [] }
  if (mode !== 'portfolio_tag') {
    const portfolioIds = readIds(body.portfolioIds, '组合')
    return portfolioIds.length ? { mode, portfolioIds } : fail(422, '请至少选择一个组合')
  }
  const [filter] = readRecords(body.filters, '组合标签')
  const tagTypeId = readText(filter?.tagTypeId, '标签类型')
  const tagValueIds = readIds(filter?.tagValueIds, '标签值')
  if (!tagTypeId || !tagValueIds.length) fail(422, '请至少选择一个标签值')
  return { mode, filters: [{ tagTypeId, tagValueIds, match: 'any' }] }
}

/** The scope without deleted portfolios and tags. */
export function scopeOfToday(account: Account, scope: AssetScope): AssetScope {
  const { mode, filters } = scope
  if (mode === 'portfolio_tag') {
    const isKnown = knownValues(account)
    const today = filters?.map((one) => ({ ...one, tagValueIds: one.tagValueIds.filter(isKnown) }))
    return { mode, filters: today }
  }
  if (mode !== 'include' && mode !== 'exclude') return scope
  const portfolioIds = scope.portfolioIds?.filter((id) => account.get('portfolios', id)) ?? []
  return { mode: mode === 'exclude' && !portfolioIds.length ? 'all' : mode, portfolioIds }
}

/** The portfolios in the scope now, including new ones that match. */
export function portfoliosIn(account: Account, scope: AssetScope): StoredPortfolio[] {
  const { mode, portfolioIds = [], filters = [] } = scope
  const counts = ({ id, tags }: StoredPortfolio) => {
    if (mode === 'portfolio_tag')
      return tags.some(({ tagValueId }) => filters[0]?.tagValueIds.includes(tagValueId))
    return mode === 'all' || portfolioIds.includes(id) === (mode === 'include')
  }
  return listPortfolios(account).filter(counts)
}
