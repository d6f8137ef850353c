import type { PlanLevel, PlanTargets, PlanTemplate } from '@/api/rebalancing'
import type { AssetScope } from '@/api/scope'
import type { TagType } from '@/api/tags'
import { compareNames } from '@/services/assets/holdingLists'
import { everything } from '@/services/charts/scope'

/** The data that the pages for creating a plan share. Kept in memory. */
export interface PlanDraft {
  source: 'custom' | 'template'
  templateId: string
  templateName: string
  name: string
  hierarchy: PlanLevel[]
  targets: PlanTargets | null
  scope: AssetScope
}

const emptyDraft = (): PlanDraft => ({
  source: 'custom',
  templateId: '',
  templateName: '',
  name: '',
  hierarchy: [],
  targets: null,
  scope: everything,
})

let draft = emptyDraft()
export const rebalanceCreateState = {
  get: (): PlanDraft => draft,
  /** Starts a new plan, optionally with initial data. */
  reset: (initial: Partial<PlanDraft> = {}) => void (draft = { ...emptyDraft(), ...initial }),
}

export function uniquePlanName(base: string, names: string[]): string {
  const baseName = base.trim() || '我的方案'
  const numbered = Array.from({ length: 98 }, (_, index) => `${baseName} ${index + 2}`)
  return [baseName, ...numbered].find((name) => !names.includes(name)) ?? baseName
}

/** Reads the scope of a tag type: a list, its JSON text, or a single scope as text. */
function scopeOf({ scope }: TagType): unknown {
  if (typeof scope !== 'string') return scope
  try {
    return JSON.parse(scope) as unknown
  } catch {
    return [scope]
  }
}

const isEnabled = ({ is_enabled }: TagType) => is_enabled !== false

export const portfolioTagTypes = (types: TagType[]): TagType[] =>
  types.filter((type) => {
    const scope = scopeOf(type)
    return isEnabled(type) && Array.isArray(scope) && scope.includes('portfolio')
  })

/** What a level of the plan can group assets by, e.g. their market or a tag type. */
export interface DimensionOption extends PlanLevel {
  key: string
  /** Examples of the dimension's values. */
  preview?: string
}

const systemDimension = (field: NonNullable<PlanLevel['field']>, name: string): DimensionOption => ({
  key: `system:${field}`,
  source: 'system',
  field,
  tag_type_id: null,
  name,
})
export const systemPlanDimensions = [
  systemDimension('asset_category', '资产大类'),
  systemDimension('invest_market', '投资市场'),
  systemDimension('risk_level', '风险等级'),
]

export function userDimensions(types: TagType[]): DimensionOption[] {
  // Excludes standard tag types, as they equal `systemPlanDimensions`.
  const sortsAssets = (type: TagType) => {
    if (type.is_system) return false
    const scope = scopeOf(type)
    const applies = !Array.isArray(scope) || !scope.length || scope.includes('asset')
    return isEnabled(type) && (!type.usage || type.usage === 'analysis') && applies
  }
  return types.filter(sortsAssets).map(({ id, name, values }) => ({
    key: `user:${id}`,
    source: 'user',
    field: null,
    tag_type_id: id,
    name: name || '标签',
    preview: values
      .map(({ value }) => value)
      .filter(Boolean)
      .slice(0, 6)
      .join(' · '),
  }))
}

export const optionOf = (level: PlanLevel): DimensionOption => ({
  ...level,
  key: level.source === 'user' ? `user:${level.tag_type_id}` : `system:${level.field}`,
  name: level.name || (level.source === 'user' ? '标签' : (level.field ?? '')),
})

export const levelOf = ({ source, field, tag_type_id, name }: DimensionOption): PlanLevel => ({
  source,
  field,
  tag_type_id,
  name,
})

/** A text that is equal for plans with the same levels. A different name counts as a different level. */
export const hierarchySignature = (levels: Partial<PlanLevel>[]): string =>
  JSON.stringify(
    levels.map(({ source, field, tag_type_id, name }) =>
      [source, field, tag_type_id, name].map((part) => part || ''),
    ),
  )

export function scopeSummary({ mode, portfolioIds = [] }: AssetScope): string {
  if (mode === 'include') return `仅选中 ${portfolioIds.length} 个组合`
  if (mode === 'exclude') return `排除 ${portfolioIds.length} 个组合`
  return mode === 'portfolio_tag' ? '按组合标签' : '全部资产'
}

export const templateShares = ({ targets }: PlanTemplate): { name: string; value: number }[] =>
  Object.entries(targets)
    .map(([name, value]) => ({ name, value: Number(value) || 0 }))
    .filter(({ value }) => value > 0)
    .sort((one, other) => other.value - one.value || compareNames(one.name, other.name))
