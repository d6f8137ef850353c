import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '../../../src/api/assets'
import type {
  ChartData,
  ChartDataResponse,
  ChartDefinition,
  ChartNode,
  ChartTemplate,
} from '../../../src/api/charts'
import type { Portfolio } from '../../../src/api/portfolios'
import type { TagFilterResponse, TagType } from '../../../src/api/tags'
import { ask, closeBackend, openBackend, setDay, signIn } from '../../testBackend'

/** Two portfolios with deposits, so that all shares can be checked by hand. */
let home: string
let abroad: string

beforeEach(async () => {
  setDay('2026-03-02')
  openBackend()
  await signIn()
  home = (await ask<Portfolio>('POST', '/portfolios/', { name: '家里' })).id
  abroad = (await ask<Portfolio>('POST', '/portfolios/', { name: '海外' })).id
  await add(home, '活期', 6000, { custom_asset_category: '现金类', custom_risk_level: '低风险' })
  await add(home, '金条', 1000, { custom_asset_category: '黄金类', custom_risk_level: '中风险' })
  await add(abroad, '美元债', 400, {
    original_currency: 'USD',
    custom_asset_category: '债券类',
    custom_risk_level: '低风险',
  })
  await add(abroad, '借出', 500, {})
})
afterEach(closeBackend)

const add = (portfolio_id: string, name: string, original_amount: number, more: object) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, is_custom: true, name, original_amount, ...more })

const draft = {
  name: '构成',
  chart_type: 'pie',
  scenario: 'composition',
  target_type: 'asset',
  tag_type_id: 'asset_category',
  selected_tag_value_ids: [],
  advanced_config: null,
  scope: { mode: 'all', portfolioIds: [] },
  time_range: '3m',
}
const hierarchy = (...ids: string[]) => ids.map((tag_type_id) => ({ tag_type_id, name: '' }))
const preview = (more: object) => ask<ChartData>('POST', '/analysis/charts/preview', { ...draft, ...more })
const listed = (query = '') => ask<ChartDefinition[]>('GET', `/analysis/charts${query}`)
const dataOf = async (id: string, query = '') =>
  (await ask<ChartDataResponse>('GET', `/analysis/charts/${id}/data${query}`)).data as ChartData
const amounts = (nodes: ChartNode[] = []) => nodes.map(({ name, value }) => [name, value])

test('all chart types show the same total, grouped by tags', async () => {
  const { data: slices = [] } = await preview({})
  const dollars = slices.find(({ name }) => name === '债券类')!.value
  expect(dollars).toBeGreaterThan(2000)
  // Unclassified assets come last, regardless of their amount.
  expect(amounts(slices)).toEqual([
    ['现金类', 6000],
    ['债券类', dollars],
    ['黄金类', 1000],
    ['未分类', 500],
  ])
  const { data: rings = [] } = await preview({
    chart_type: 'sunburst',
    tag_type_id: 'risk_level',
    advanced_config: { style: 'hollow', hierarchy: hierarchy('risk_level', 'asset_category') },
  })
  expect(amounts(rings)).toEqual([
    ['低风险', 6000 + dollars],
    ['中风险', 1000],
    ['未分类', 500],
  ])
  expect(amounts(rings[0]!.children)).toEqual([
    ['现金类', 6000],
    ['债券类', dollars],
  ])
  const flow = await preview({
    chart_type: 'sankey',
    advanced_config: { hierarchy: hierarchy('risk_level', 'asset_category') },
  })
  expect(flow.links?.map(({ value }) => value)).toEqual([6000, dollars, 1000, 500])
  const lines = await preview({
    chart_type: 'line',
    scenario: 'trend',
    selected_tag_value_ids: ['asset_category.债券类', 'asset_category.现金类', 'asset_category.股票类'],
  })
  expect(lines.series?.map(({ name, data }) => [name, data.at(-1)])).toEqual([
    ['债券类', dollars],
    ['现金类', 6000],
    ['股票类', 0],
  ])
})

test("an overdrawn account reduces cash, and closed positions count in their group's profit", async () => {
  for (const [currency, amount] of [['CNY', 1000] as const, ['HKD', -500] as const]) {
    await ask('GET', `/cash/accounts?ensure=true&currency=${currency}`)
    const entry_type = amount > 0 ? 'deposit' : 'withdraw'
    await ask('POST', '/cash/entries', { currency, entry_type, amount: Math.abs(amount) })
  }
  await add(home, '到期的理财', 0, { custom_asset_category: '现金类', cumulative_pnl_original: 90 })
  const levels = { style: 'solid', hierarchy: hierarchy('asset_category', 'risk_level') }
  const { data: [cash] = [] } = await preview({ chart_type: 'sunburst', advanced_config: levels })
  const lines = await preview({
    chart_type: 'line',
    scenario: 'trend',
    selected_tag_value_ids: ['asset_category.现金类'],
  })
  expect(cash).toMatchObject({ value: lines.series![0]!.data.at(-1), cumulative_pnl: 90 })
  expect(cash!.value).toBeLessThan(7000)
  expect(cash!.children).toHaveLength(1)
})

test('a scope excludes portfolios, and portfolios are grouped by their own tags', async () => {
  const type = await ask<TagType>('POST', '/tags/types', { name: '用途', scope: ['portfolio'] })
  await ask('POST', `/tags/types/${type.id}/batch-values`, { values: [{ value: '养老' }] })
  const [value] = (await ask<TagType[]>('GET', '/tags/types')).find(({ id }) => id === type.id)!.values
  await ask('PUT', `/portfolios/${home}/tags`, {
    tagData: [{ tagTypeId: type.id, tagValueId: value!.id }],
  })
  const byPurpose = await preview({ target_type: 'portfolio', tag_type_id: type.id })
  expect(amounts(byPurpose.data)[0]).toEqual(['养老', 7000])
  expect(byPurpose.data).toHaveLength(2)

  const scope = { mode: 'exclude', portfolioIds: [abroad] }
  expect(amounts((await preview({ scope })).data)).toEqual([
    ['现金类', 6000],
    ['黄金类', 1000],
  ])
  const filters = [{ tagTypeId: type.id, tagValueIds: [value!.id], match: 'any' }]
  expect((await preview({ scope: { mode: 'portfolio_tag', filters } })).data).toHaveLength(2)
  await ask('DELETE', `/tags/types/${type.id}`)
  expect(await preview({ tag_type_id: type.id })).toMatchObject({ empty: true })
})

test('after its excluded portfolio was deleted, a chart shows everything, like its settings', async () => {
  await ask('GET', '/cash/accounts?ensure=true&currency=CNY')
  await ask('POST', '/cash/entries', { currency: 'CNY', entry_type: 'deposit', amount: 300 })
  await ask('POST', '/analysis/charts', { ...draft, scope: { mode: 'exclude', portfolioIds: [abroad] } })
  expect(await listed()).toMatchObject([{ scope: { mode: 'exclude' } }])
  await ask('DELETE', `/portfolios/${abroad}`)
  const [chart] = await listed()
  expect(chart).toMatchObject({ scope: { mode: 'all' } })
  const shown = await dataOf(chart!.id)
  expect(amounts(shown.data)).toEqual([
    ['现金类', 6300],
    ['黄金类', 1000],
  ])
  expect(await preview(chart!)).toEqual(shown)
})

test('lists the same holdings for a group as the chart counts, with cash and within its scope', async () => {
  await ask('GET', '/cash/accounts?ensure=true&currency=CNY')
  await ask('POST', '/cash/entries', { currency: 'CNY', entry_type: 'deposit', amount: 300 })
  await add(home, '到期的理财', 0, { custom_asset_category: '现金类' })
  const levels = hierarchy('asset_category', 'invest_market')
  const pick = (tag_type_id: string, tag_value_id: string) => ({ tag_type_id, tag_value_id })
  const tags = [pick('asset_category', 'asset_category.现金类'), pick('invest_market', '')]
  for (const [scope, names] of [
    [draft.scope, ['活期', '现金账户（CNY）']],
    [{ mode: 'include', portfolioIds: [home] }, ['活期']],
    [{ mode: 'include', portfolioIds: [abroad] }, []],
  ] as const) {
    const drawn = await preview({
      chart_type: 'allocation_tree',
      advanced_config: { hierarchy: levels },
      scope,
    })
    const { items } = await ask<TagFilterResponse>('POST', '/assets/tag-filter/search', {
      relation: 'and',
      tags,
      scope: drawn.scope,
    })
    expect(items.map(({ asset_name }) => asset_name)).toEqual(names)
    const group = drawn.tree?.find(({ name }) => name === '现金类')?.children?.[0]
    expect(items.reduce((sum, { market_value }) => sum + market_value, 0)).toBe(group?.value ?? 0)
  }
})

test('omits lines whose tags were deleted, and previews a chart without a name', async () => {
  const type = await ask<TagType>('POST', '/tags/types', { name: '用途', scope: ['asset'] })
  const save = (values: object[]) => ask('POST', `/tags/types/${type.id}/batch-values`, { values })
  await save([{ value: '养老' }, { value: '教育' }])
  const { values } = (await ask<TagType[]>('GET', '/tags/types')).find(({ id }) => id === type.id)!
  const lines = {
    chart_type: 'line',
    scenario: 'trend',
    tag_type_id: type.id,
    selected_tag_value_ids: values.map(({ id }) => id),
  }
  await preview({ ...lines, name: '很长的名字'.repeat(20) })
  await ask('POST', '/analysis/charts', { ...draft, ...lines })
  await save([values[1]!])
  const [chart] = await listed()
  expect(chart!.selected_tag_value_ids).toEqual([values[1]!.id])

  const [held] = await ask<Asset[]>('GET', '/assets/')
  const tagData = [{ tagTypeId: type.id, tagValueId: values[1]!.id }]
  await ask('PUT', `/assets/${held!.id}/tags`, { tagData })
  expect(await dataOf(chart!.id)).toMatchObject({ series: [{ name: '教育' }] })
  await save([])
  expect(await dataOf(chart!.id)).toMatchObject({ empty: true })
})

test('compares targets with the shares within a scope, and keeps targets when other levels change', async () => {
  const levels = hierarchy('asset_category', 'risk_level')
  const advanced_config = { hierarchy: levels }
  const scope = { mode: 'include', portfolioIds: [home] }
  await ask('POST', '/analysis/charts', { ...draft, chart_type: 'allocation_tree', advanced_config, scope })
  const [chart] = await listed()
  const targets = { '现金类.低风险': 60, '黄金类.中风险': 12.5 }
  const path = `/analysis/charts/${chart!.id}`
  await ask('PUT', path, { advanced_config: { ...chart!.advanced_config, targets } })
  const { tree = [], total_value } = await dataOf(chart!.id)
  expect(total_value).toBe(7000)
  expect(tree.map(({ name, ratio, target_ratio }) => [name, ratio, target_ratio])).toEqual([
    ['现金类', (6 / 7) * 100, 60],
    ['黄金类', (1 / 7) * 100, 12.5],
  ])
  const tooMuch = { ...advanced_config, targets: { '现金类.低风险': 100, '黄金类.中风险': 0.1 } }
  await ask('PUT', path, { advanced_config: tooMuch }, 422)
  expect((await listed())[0]!.advanced_config).toMatchObject({
    targets,
    hierarchy: [{ level: 1 }, { level: 2 }],
  })
})

test('a renamed tag keeps its target, also if it joins another one', async () => {
  const { id } = await ask<TagType>('POST', '/tags/types', { name: '用途', scope: ['asset'] })
  const rename = async (...names: string[]) => {
    const { values = [] } = (await ask<TagType[]>('GET', '/tags/types')).find((type) => type.id === id)!
    const renamed = names.map((value, index) => ({ ...values[index], value }))
    await ask('POST', `/tags/types/${id}/batch-values`, { values: renamed })
  }
  await rename('养老', '买房', '存 1.5 年')
  const targets = {
    '现金类.养老': 30,
    '现金类.买房': 20,
    '现金类.存 1.5 年': 10,
    '黄金类.养老': 5,
    '养老.现金类': 1,
    // From when the chart had a third level.
    '现金类.养老.低风险': 2,
  }
  const advanced_config = { hierarchy: hierarchy('asset_category', id), targets }
  await ask('POST', '/analysis/charts', { ...draft, chart_type: 'allocation_tree', advanced_config })
  await rename('买房', '养老', '存 18 个月', '旅行')
  expect((await listed())[0]!.advanced_config!.targets).toEqual({
    '现金类.买房': 30,
    '现金类.养老': 20,
    '现金类.存 18 个月': 10,
    '黄金类.买房': 5,
    '养老.现金类': 1,
    '现金类.买房.低风险': 2,
  })
  // Tags with the same name are one group.
  await rename('养老', '养老', '旅行')
  expect((await listed())[0]!.advanced_config!.targets).toMatchObject({
    '现金类.养老': 50,
    '现金类.旅行': 10,
    '黄金类.养老': 5,
  })
  await rename('旅行')
  expect((await listed())[0]!.advanced_config!.targets).toMatchObject({ '现金类.旅行': 50 })
})

test('charts can be categorised, hidden, reordered and deleted, and new ones come first', async () => {
  const { id: category } = await ask<{ id: string }>('POST', '/tags/values', {
    value: '每周看',
    color: '#0052D9',
    order: 0,
    tag_type_id: 'chart_category',
  })
  for (const name of ['一', '二', '三']) await ask('POST', '/analysis/charts', { ...draft, name })
  const names = async (query?: string) => (await listed(query)).map(({ name }) => name)
  expect(await names()).toEqual(['三', '二', '一'])
  const [third, second, first] = (await listed()).map(({ id }) => id)
  await ask('POST', '/analysis/charts/reorder', [
    { id: second, sort_order: 0 },
    { id: 'gone', sort_order: 1 },
    { id: first, sort_order: 2 },
    { id: third, sort_order: 3 },
  ])
  expect(await names()).toEqual(['二', '一', '三'])
  await ask('PUT', `/analysis/charts/${first}`, { chart_tags: [category], is_hidden: true })
  const filed = `?filter_type=tag&tag_value_id=${category}`
  expect(await listed(filed)).toMatchObject([
    { name: '一', is_hidden: true, tags_detail: [{ value: '每周看' }] },
  ])
  await ask('DELETE', `/tags/values/${category}`)
  expect(await names(filed)).toEqual([])
  expect((await listed())[1]).toMatchObject({ name: '一', tags_detail: [] })
  await ask('DELETE', `/analysis/charts/${second}`)
  await ask('GET', `/analysis/charts/${second}/data`, undefined, 404)
  expect(await names()).toEqual(['一', '三'])
})

test.each([
  ['no levels', { chart_type: 'sunburst', advanced_config: { hierarchy: hierarchy('risk_level') } }],
  ['no group', { tag_type_id: '' }],
  ['no line', { chart_type: 'line', scenario: 'trend' }],
  ['another family', { chart_type: 'line' }],
  ['nothing to count', { scope: { mode: 'include', portfolioIds: [] } }],
  ['no name', { name: ' ' }],
])('refuses a chart with %s', async (_, more) => {
  await ask('POST', '/analysis/charts', { ...draft, ...more }, 422)
  expect(await listed()).toEqual([])
})

test('each template creates a chart that has data for every time range', async () => {
  setDay('2026-03-12')
  const templates = await ask<ChartTemplate[]>('GET', '/chart-templates/')
  for (const { id } of templates) await ask('POST', `/chart-templates/${id}/apply`, {})
  const charts = await listed()
  expect(charts).toHaveLength(templates.length)
  for (const { id, name, scenario, advanced_config } of charts) {
    // Deposits have no price, so no month has a profit.
    const isMonthly = advanced_config?.aggregation === 'monthly'
    expect(await dataOf(id), name).toMatchObject({ empty: isMonthly })
    if (scenario !== 'trend' || isMonthly) continue
    const past = await dataOf(id, '?time_range=2026-03-03,2026-03-05')
    expect(past.xAxis).toEqual(['2026-03-03', '2026-03-04', '2026-03-05'])
    expect(past.series?.find((line) => line.name === '现金类')?.data).toEqual([6000, 6000, 6000])
    await ask('GET', `/analysis/charts/${id}/data?time_range=2026-03-03,soon`, undefined, 422)
  }
})
