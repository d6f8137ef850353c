import type { SentTagValue, TagType, TagTypePayload, TagValue } from '@/api/tags'
import { defaultTagColor, ownTagTypes, scopesOf } from './tags'

/** The texts and forms for the user's tag types. */

const scopeLabels: Record<string, string> = { portfolio: '组合', asset: '资产', chart: '图表' }

/** The scopes that users can choose. Charts need no scope. */
export const offeredScopes = ['portfolio', 'asset'].map((value) => ({ value, label: scopeLabels[value]! }))

export const tagColors = [
  ...['#0052D9', '#2BA471', '#D54941', '#EBB105', '#722ED1', '#08979C', '#D46B08'],
  ...['#B37FEB', '#36CFC9', '#73D13D', '#FF7875', '#FF9C6E', '#FFD666', '#BAE637'],
]

export const scopeText = (type: TagType): string =>
  scopesOf(type)
    .map((scope) => scopeLabels[scope] ?? scope)
    .join(', ') || '全部'

/** The user's tag types that are available in one of the scopes. */
export function listedTagTypes(types: TagType[], scopes: ReadonlySet<string>): TagType[] {
  return ownTagTypes(types).filter((type) => {
    const scopesOfType = scopesOf(type)
    return scopesOfType.length === 0 || scopesOfType.some((scope) => scopes.has(scope))
  })
}

export interface TagTypeForm {
  /** Empty for a new type. */
  id: string
  name: string
  /** May contain scopes that the form doesn't show; they are kept. */
  scope: string[]
  color: string
}

export function newTagTypeForm(random = Math.random): TagTypeForm {
  const color = tagColors[Math.floor(random() * tagColors.length)] ?? defaultTagColor
  return { id: '', name: '', scope: ['portfolio', 'asset'], color }
}

export function editTagTypeForm(type: TagType): TagTypeForm {
  const scopes = scopesOf(type)
  // For a type that is available everywhere, all scopes are selected.
  const scope = scopes.length ? scopes : Object.keys(scopeLabels)
  return { id: type.id, name: type.name, scope, color: type.color || defaultTagColor }
}

/** Why the form can't be saved. A type needs a visible scope, otherwise it couldn't be found again. */
export function tagTypeProblem({ name, scope }: TagTypeForm): string {
  if (!name.trim()) return '请输入名称'
  return offeredScopes.some(({ value }) => scope.includes(value)) ? '' : '请选择适用范围'
}

export const tagTypePayload = ({ name, scope, color }: TagTypeForm): TagTypePayload => ({
  name,
  scope,
  color,
})

/** A tag in the form; a new one has no id. */
export interface ValueRow {
  key: string
  id: string | null
  text: string
}

/** The complete list of the type's tags, in their order. */
export function valuesToSave(rows: ValueRow[]): SentTagValue[] {
  return rows
    .map(({ id, text }) => ({ id, value: text.trim() }))
    .filter(({ value }) => value)
    .map((row, order) => ({ ...row, color: null, order }))
}

export const valueRows = (values: TagValue[]): ValueRow[] =>
  values.map(({ id, value }) => ({ key: id, id, text: value }))
