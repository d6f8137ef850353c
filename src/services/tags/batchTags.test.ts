import { expect, it } from 'vitest'
import type { Asset } from '@/api/assets'
import { invertSelection, readPickedTags, replacedTags, scopeLabel, tagBatch, addIds } from './batchTags'
import type { TagChip } from './tags'

const chip = (typeId: string, valueId: string): TagChip => ({
  typeId,
  valueId,
  typeName: typeId,
  text: valueId,
  color: '',
})

it('names the tags that the new ones replace, and sends only those', () => {
  const holding = (id: string, value?: string): Asset => ({
    id,
    portfolio_id: 'p',
    name: id,
    tags_detail: value ? [{ id: value, tag_id: 'risk', value }] : undefined,
  })
  const holdings = [
    holding('a', '高'),
    holding('b', '低'),
    holding('c', '中'),
    holding('d'),
    holding('e', '高'),
  ]
  const chips = [chip('risk', '中'), chip('use', '养老')]
  expect(replacedTags(holdings, chips)).toEqual([
    {
      typeName: 'risk',
      to: '中',
      from: [
        ['高', 2],
        ['低', 1],
      ],
    },
  ])
  expect(tagBatch(['b', 'a'], chips).updates).toEqual(
    ['b', 'a'].map((target_id) => ({
      target_id,
      tag_data: [
        { tag_type_id: 'risk', tag_value_id: '中' },
        { tag_type_id: 'use', tag_value_id: '养老' },
      ],
    })),
  )
  const picked = [{ tagTypeId: 'risk', tagValueId: '中' }, { tagTypeId: 'use' }]
  expect([...readPickedTags(JSON.stringify(picked)), ...readPickedTags('%7B')]).toEqual([['risk', '中']])
})

it('keeps holdings selected that the filter hides', () => {
  expect(addIds(['x', 'b'], ['a', 'b'])).toEqual(['x', 'b', 'a'])
  expect(invertSelection(['x', 'b'], ['a', 'b', 'c'])).toEqual(['x', 'a', 'c'])
})

it.each([
  ['', '暂无组合'],
  ['甲乙丙丁戊', '全部组合', '甲乙丙丁戊'],
  ['甲乙丙丁戊', '未选择', ''],
  ['甲乙丙丁戊', '乙、丁', '丁乙'],
  ['甲乙丙丁戊', '甲、丙 等 3 个', '戊丙甲'],
])('describes the filter of %s as %s', (all, label, scope = '') => {
  const portfolios = [...all].map((name) => ({ id: name, name }))
  expect(scopeLabel(portfolios, new Set(scope))).toBe(label)
})
