import { expect, test } from 'vitest'
import type { ChartDefinition } from '@/api/charts'
import type { TagType } from '@/api/tags'
import {
  chooseGrouping,
  chooseKind,
  chooseLevel,
  chooseTarget,
  defaultChartName,
  emptyForm,
  groupingTypes,
  isGrouped,
  levelTypes,
  readChart,
  toDraft,
  toggleLine,
  type ChartForm,
} from './chartForm'
import { chartLabel, getChartFamily, getFamilyChartTypes } from './families'

const type = (id: string, more: Partial<TagType> = {}): TagType => ({
  id,
  name: `按${id}`,
  values: [],
  ...more,
})
const level = (id: string) => ({ tag_type_id: id, name: `按${id}` })
const sunburst = { chart_type: 'sunburst', style: 'hollow', label: '' } as const
const tree = { chart_type: 'allocation_tree', label: '' } as const
const line = { chart_type: 'line', label: '' } as const

const formWithLevels = (kind: typeof sunburst | typeof tree, ...levels: string[]): ChartForm =>
  levels.reduce(
    (form, id, index) => (id ? chooseLevel(form, index, level(id)) : form),
    chooseKind(chooseTarget(emptyForm, 'asset'), 'composition', kind),
  )

test.each([
  ['sunburst', 'hollow', 'composition_layered', '旭日图（空心）'],
  ['sunburst', 'solid', 'composition_layered', '旭日图（实心）'],
  ['sunburst', undefined, undefined, 'sunburst'],
  ['bar', undefined, 'composition_flat', '条形图'],
  ['area', undefined, 'trend', '面积图'],
] as const)('%s drawn as %s belongs to %s', (chart_type, style, family, label) => {
  const chart = { chart_type, advanced_config: style && { style } }
  expect([getChartFamily(chart), chartLabel(chart)]).toEqual([family, label])
  expect(getFamilyChartTypes(undefined)).toEqual([])
})

test('keeps levels between hierarchical types, and removes them with other types', () => {
  const form = formWithLevels(tree, 'a', '', 'c')
  expect(toDraft(form, '名')).toMatchObject({
    tag_type_id: 'a',
    advanced_config: {
      hierarchy: [
        { level: 1, tag_type_id: 'a' },
        { level: 2, tag_type_id: 'c' },
      ],
    },
  })
  expect(toDraft(chooseKind(form, 'composition', sunburst), '名')?.advanced_config).toMatchObject({
    style: 'hollow',
    hierarchy: [{ tag_type_id: 'a' }, { tag_type_id: 'c' }],
  })
  const flat = toDraft(chooseKind(form, 'trend', line), '名')
  expect(flat).toMatchObject({ tag_type_id: '', advanced_config: null })
})

test('offers the tag type of a level that the new chart type hides', () => {
  const form = chooseKind(formWithLevels(tree, 'a', 'b', '', 'd'), 'composition', sunburst)
  const types = [type('a'), type('b'), type('c'), type('d')]
  expect(levelTypes(form, 2, types).map(({ id }) => id)).toEqual(['c', 'd'])
  const again = chooseKind(chooseLevel(form, 2, level('d')), 'composition', tree)
  expect(again.levels.map(({ tag_type_id }) => tag_type_id)).toEqual(['a', 'b', 'd', '', '', ''])
})

test.each([
  [formWithLevels(tree, 'a'), true],
  [formWithLevels(tree), false],
  [formWithLevels(sunburst, 'a'), false],
  [formWithLevels(sunburst, 'a', 'b'), true],
])('a chart is grouped once its required levels are chosen', (form, grouped) =>
  expect(isGrouped(form)).toBe(grouped),
)

test('a trend accepts five lines of one type', () => {
  const chosen = chooseGrouping(chooseKind(chooseTarget(emptyForm, 'asset'), 'trend', line), 'a')
  expect(isGrouped(chosen)).toBe(false)
  const five = ['1', '2', '3', '4', '5'].reduce((form, id) => toggleLine(form, id)!, chosen)
  expect(isGrouped(five)).toBe(true)
  expect(toggleLine(five, '6')).toBeUndefined()
  expect(toggleLine(five, '1')?.selected_tag_value_ids).toEqual(['2', '3', '4', '5'])
  expect(chooseGrouping(five, 'b').selected_tag_value_ids).toEqual([])
  const asPie = chooseKind(five, 'composition', { chart_type: 'pie', label: '' })
  expect(toDraft(asPie, '名')?.selected_tag_value_ids).toEqual([])
  expect(defaultChartName(five, [type('a')])).toBe('按a趋势')
  expect(defaultChartName(formWithLevels(sunburst, 'a', 'b'), [])).toBe('按a·按b构成')
  expect(defaultChartName(formWithLevels(sunburst, 'a'.repeat(40), 'b'.repeat(40)), []).length).toBeLessThan(
    50,
  )
})

test('resets the levels if another target is chosen, but not if the same one is tapped again', () => {
  const form = formWithLevels(sunburst, 'a', 'b')
  expect(isGrouped(chooseTarget(form, 'asset'))).toBe(true)
  expect(isGrouped(chooseTarget(form, 'portfolio'))).toBe(false)
})

test('offers suitable tags for grouping, and opens older charts unchanged', () => {
  const types = [
    type('a', { scope: ['asset'] }),
    type('b', { scope: '["portfolio"]' }),
    type('c'),
    type('off', { is_enabled: false }),
    type('other', { usage: 'billing' }),
  ]
  expect(groupingTypes(types, 'asset').map(({ id }) => id)).toEqual(['a', 'c'])
  expect(groupingTypes(types, 'portfolio').map(({ id }) => id)).toEqual(['b', 'c'])
  const stored: ChartDefinition = { id: '1', name: '旧图', chart_type: 'sunburst', scenario: 'composition' }
  expect(readChart(stored).advanced_config).toEqual({ style: 'hollow' })
})
