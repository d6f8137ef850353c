import type { AssetScope } from '@/api/scope'
import type { TagType } from '@/api/tags'
import { toggled } from '@/utils/toggled'

/** The selection of portfolios for a chart or a plan, and its texts. */

interface Named {
  id: string
  name: string
}

export const everything: AssetScope = { mode: 'all', portfolioIds: [] }

const byTag = (tagTypeId: string, tagValueIds: string[]): AssetScope => ({
  mode: 'portfolio_tag',
  filters: [{ tagTypeId, tagValueIds, match: 'any' }],
})

export const chooseSource = (source: 'manual' | 'tag') => (source === 'tag' ? byTag('', []) : everything)

export const chooseMode = (scope: AssetScope, mode: 'all' | 'include' | 'exclude'): AssetScope => ({
  mode,
  portfolioIds: mode === 'all' ? [] : (scope.portfolioIds ?? []),
})

export const togglePortfolio = (scope: AssetScope, id: string): AssetScope => ({
  ...scope,
  portfolioIds: toggled(scope.portfolioIds ?? [], id),
})

export const chooseTagType = (id: string) => byTag(id, [])

export function toggleTagValue({ filters }: AssetScope, id: string): AssetScope {
  const { tagTypeId = '', tagValueIds = [] } = filters?.[0] ?? {}
  return byTag(tagTypeId, toggled(tagValueIds, id))
}

/** Whether the scope contains all portfolios, or at least one selected portfolio or tag. */
export function isScopeComplete({ mode, portfolioIds, filters }: AssetScope): boolean {
  if (mode === 'portfolio_tag') return Boolean(filters?.[0]?.tagTypeId && filters[0].tagValueIds.length)
  return mode === 'all' || (portfolioIds?.length ?? 0) > 0
}

/** The message if nothing is selected; otherwise empty. */
export function scopeProblem(scope: AssetScope): string {
  if (isScopeComplete(scope)) return ''
  return scope.mode === 'portfolio_tag' ? '请至少选择一个标签值' : '请至少选择一个组合'
}

/** Reads a stored scope: an object or its JSON text. Old charts have no mode. */
export function readScope(stored: unknown): AssetScope {
  const { mode, portfolioIds, filters, isAll } = (parse(stored) ?? {}) as Partial<AssetScope> & {
    isAll?: boolean
  }
  const ids = Array.isArray(portfolioIds) ? portfolioIds : []
  if (mode === 'portfolio_tag') {
    return Array.isArray(filters) && filters[0] ? { mode, filters } : chooseSource('tag')
  }
  if (mode) return { mode, portfolioIds: ids }
  return isAll || !ids.length ? everything : { mode: 'include', portfolioIds: ids }
}

function parse(stored: unknown): unknown {
  if (typeof stored !== 'string') return stored
  try {
    return JSON.parse(stored)
  } catch (error) {
    console.warn('Failed to parse chart scope', error)
    return undefined
  }
}

/** All portfolios, the included ones first. */
export function scopeRows(
  { mode, portfolioIds = [] }: AssetScope,
  portfolios: Named[],
  matched: string[],
): (Named & { counts: boolean })[] {
  const isIncluded = ({ id }: Named) => {
    if (mode === 'portfolio_tag') return matched.includes(id)
    return mode === 'all' || portfolioIds.includes(id) === (mode === 'include')
  }
  const rows = portfolios.map((each) => ({ id: each.id, name: each.name, counts: isIncluded(each) }))
  return [...rows.filter((row) => row.counts), ...rows.filter((row) => !row.counts)]
}

const modeNames: Record<string, string> = {
  all: '全部组合',
  include: '仅选中的组合',
  exclude: '除选中外全部',
  portfolio_tag: '按组合标签筛选',
}

const listNames = (ids: string[], nameOf: (id: string) => string | undefined) =>
  ids.map((id) => nameOf(id) ?? id).join('、')

/** Describes a scope in lines with a label and a text. */
export function scopeLines(
  { mode, portfolioIds = [], filters }: AssetScope,
  portfolios: Named[],
  tagTypes: TagType[],
  maskName: (name: string) => string = (name) => name,
): [label: string, text: string][] {
  const lines: [string, string][] = [['范围模式', modeNames[mode] ?? mode]]
  if (mode === 'include' || mode === 'exclude') {
    const nameOf = (id: string) => {
      const name = portfolios.find((each) => each.id === id)?.name
      return name && maskName(name)
    }
    lines.push([mode === 'include' ? '选中组合' : '排除组合', listNames(portfolioIds, nameOf) || '无'])
  }
  if (mode === 'portfolio_tag') {
    const { tagTypeId = '', tagValueIds = [] } = filters?.[0] ?? {}
    const type = tagTypes.find(({ id }) => id === tagTypeId)
    const valueOf = (id: string) => type?.values.find((value) => value.id === id)?.value
    lines.push(['标签类型', type?.name || tagTypeId || '未设置'])
    lines.push(['标签值', listNames(tagValueIds, valueOf) || '未设置'])
  }
  return lines
}
