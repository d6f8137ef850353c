import { expect, test } from 'vitest'
import {
  chunkTools,
  featureCatalogue,
  getToolsPerRow,
  isWideToolsLayout,
  normalizeRowsPerPage,
  orderVisibleTools,
  resolveHomeToolKeys,
  resolveHomeTools,
} from './toolCatalogue'

const catalogue = featureCatalogue.map((tool) => tool.key)
const after = (...lead: string[]) => [...lead, ...catalogue.filter((key) => !lead.includes(key))]

test.each([
  ['nothing arranged', null, catalogue],
  ['unknown keys and other kinds are left out', { visible: ['insurance', 'gone', 7] }, after('insurance')],
  ['an empty lead gives way to the order', { visible: [], order: ['liability'] }, after('liability')],
  ['the lead comes before the order', { visible: ['recurring'], order: ['liability'] }, after('recurring')],
])("sorts the home tab's tools: %s", (_, config, keys) => {
  expect(resolveHomeToolKeys(config as never)).toEqual(keys)
  expect(resolveHomeTools(config as never).map((tool) => tool.key)).toEqual(keys)
})

test('keeps the order of lists, and omits hidden tools', () => {
  const tools = featureCatalogue.slice(0, 4).map((tool, index) => ({ ...tool, defaultVisible: index !== 1 }))
  const [first, , third, fourth] = tools.map((tool) => tool.key)
  expect(orderVisibleTools({ order: [fourth!] }, tools).map((tool) => tool.key)).toEqual([
    fourth,
    first,
    third,
  ])
})

test('divides tools into rows and pages', () => {
  expect([1024, 800, 600, NaN].map((width) => getToolsPerRow(width, true))).toEqual([8, 6, 5, 5])
  expect(getToolsPerRow(1024, false)).toBe(5)
  expect(getToolsPerRow(750, true, 7)).toBe(7)
  expect([isWideToolsLayout(true, 6), isWideToolsLayout(true, 5), isWideToolsLayout(false, 8)]).toEqual([
    true,
    false,
    false,
  ])
  expect(['2', 2.7, 3, 0, null, 'x'].map(normalizeRowsPerPage)).toEqual([2, 2, 1, 1, 1, 1])
  const sizes = (pageSize: unknown) => chunkTools(featureCatalogue, pageSize).map((page) => page.length)
  expect([sizes(5), sizes(0), sizes('x'), sizes(10)]).toEqual([
    [5, 5, 1],
    [5, 5, 1],
    [5, 5, 1],
    [10, 1],
  ])
})
