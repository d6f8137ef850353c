import { expect, it } from 'vitest'
import type { TagType } from '@/api/tags'
import {
  editTagTypeForm,
  listedTagTypes,
  newTagTypeForm,
  scopeText,
  tagTypePayload,
  tagTypeProblem,
  valuesToSave,
} from './tagManager'

const type = (id: string, fields: Partial<TagType> = {}): TagType => ({ id, name: id, values: [], ...fields })

it("lists the user's tag types in their order for the chosen purpose", () => {
  const types = [
    type('last', { create_time: '2026-01-01T00:00:00Z' }),
    type('newer last', { create_time: '2026-02-01T00:00:00Z' }),
    type('second', { order: 1, scope: ['asset'] }),
    type('first', { order: 0, scope: ['portfolio', 'chart'] }),
    type('system', { is_system: true }),
  ]
  const listed = (...scopes: string[]) => listedTagTypes(types, new Set(scopes)).map(({ id }) => id)
  expect(listed('portfolio', 'asset')).toEqual(['first', 'second', 'newer last', 'last'])
  expect(listed('asset')).toEqual(['second', 'newer last', 'last'])
  expect(listed()).toEqual(['newer last', 'last'])
  expect(types.map(scopeText)).toEqual(['全部', '全部', '资产', '组合, 图表', '全部'])
})

it("keeps the scopes that the form doesn't show, and requires a name and a scope", () => {
  const saved = (scope: string[]) => tagTypePayload(editTagTypeForm(type('a', { scope }))).scope
  expect([saved(['asset', 'chart']), saved([])]).toEqual([
    ['asset', 'chart'],
    ['portfolio', 'asset', 'chart'],
  ])
  const form = { ...newTagTypeForm(() => 0.99), name: ' 风险 ' }
  expect(tagTypePayload(form)).toEqual({ name: ' 风险 ', scope: ['portfolio', 'asset'], color: '#BAE637' })
  const problems = [form, { ...form, name: '  ' }, { ...form, scope: ['chart'] }].map(tagTypeProblem)
  expect(problems).toEqual(['', '请输入名称', '请选择适用范围'])
})

it('numbers the values that have a text', () => {
  const rows = [
    { key: '7', id: '7', text: 'A' },
    { key: '1', id: null, text: ' ' },
    { key: '2', id: null, text: ' B ' },
  ]
  expect(valuesToSave(rows)).toEqual([
    { id: '7', value: 'A', color: null, order: 0 },
    { id: null, value: 'B', color: null, order: 1 },
  ])
})
