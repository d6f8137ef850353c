import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { describe, expect, test, vi } from 'vitest'
import type { ChartData, ChartSlice } from '@/api/charts'
import AllocationTree from '@/components/charts/allocation-tree/allocation-tree.vue'
import ChartView from '@/components/charts/chart-view/chart-view.vue'
import * as pages from '@/platform/pages'
import { chartColorFamilies } from '@/services/charts/chartColors'
import AnalysisChart from './analysis-chart.vue'
import { sankeyLegend, sunburstLegend } from './legend'

function show(chartType: string, scenario: string, data: ChartData | ChartSlice[], props: object = {}) {
  const chart = mount(AnalysisChart, {
    props: { chartId: '1', chartType, scenario, data, ...props },
    global: { plugins: [createPinia()], stubs: { ChartView: true } },
  })
  const drawn = () => chart.findComponent(ChartView).props()
  return { chart, drawn }
}

const slices = [
  { name: '美股', value: 70_000, display_value: 10_000 },
  { name: '港股', value: 5, display_value: null },
]

describe('data in the display currency', () => {
  test.each([
    ['a list of slices', slices],
    ['an answer with its currency', { data: slices }],
  ])('%s', (_, data) => {
    const { drawn } = show('pie', 'composition', data, { displayCurrency: 'USD' })
    expect(drawn()).toMatchObject({
      displayCurrency: 'USD',
      data: { data: [{ value: 10_000 }, { value: 5 }] },
    })
  })

  test("marks a line's extremes unless amounts are masked", () => {
    const data = {
      xAxis: ['2024-01-01T00:00:00', '2024-01-02', '2024-01-03'],
      display_currency: 'USD',
      series: [{ name: 'a', data: [7, 7, 7], display_data: [10_000, 30_000, 20_000] }],
    }
    const line = show('line', 'trend', data).drawn().data as { categories: string[]; series: object[] }
    expect(line.categories[0]).toBe('2024-01-01')
    expect(line.series[0]).toMatchObject({ data: [10_000, 30_000, 20_000], symbol: 'none' })
    const { label } = (line.series[0] as { markPoint: { label: { formatter(mark: object): string } } })
      .markPoint
    expect(label.formatter({ value: 30_000 })).toBe('$3.0万')
    const hidden = show('line', 'trend', data, { hideAssets: true }).drawn()
    expect(hidden.data).not.toHaveProperty('series.0.markPoint')
    expect(hidden.options).toMatchObject({ tooltip: { show: false } })
  })
})

test.each([
  ['sunburst', {}, '420rpx'],
  ['sankey', {}, '350rpx'],
  ['pie', {}, '400rpx'],
  ['sunburst', { height: '500rpx' }, '500rpx'],
])('a %s with %j is %s high', (type, props, height) => {
  expect(show(type, 'composition', {}, props).drawn().height).toBe(height)
})

describe('legends', () => {
  const tree = [
    { name: '股票', value: 150_000, children: [{ name: 'A股', value: 150_000 }] },
    { name: '债券', value: 50_000 },
  ]

  test('expand branch by branch, and collapse with all below', async () => {
    const deep = [
      {
        name: '股票',
        value: 1,
        children: [{ name: 'A股', value: 1, children: [{ name: '茅台', value: 1 }] }],
      },
    ]
    const { chart } = show('sunburst', 'composition', { data: deep })
    const names = () => chart.findAll('.name').map((name) => name.text())
    const tap = (index: number) => chart.findAll('.row')[index]?.trigger('click')
    expect(names()).toEqual(['股票'])
    await tap(0)
    await tap(1)
    expect(names()).toEqual(['股票', 'A股', '茅台'])
    await tap(0)
    expect(names()).toEqual(['股票'])
  })

  test("show a sunburst's colours and shares", () => {
    const rows = sunburstLegend(tree, '$')
    expect(
      rows.map(({ name, percent, formattedValue, parentIndex }) => [
        name,
        percent,
        formattedValue,
        parentIndex,
      ]),
    ).toEqual([
      ['股票', '75.0', '$15.0万', -1],
      ['A股', '75.0', '$15.0万', 0],
      ['债券', '25.0', '$5.0万', -1],
    ])
    const [first, second] = chartColorFamilies
    expect(rows.map(({ color }) => color)).toEqual([first?.main, first?.light, second?.main])
  })

  test("sort a Sankey chart's nodes by value on each level, with a shared node below both sources", () => {
    const nodes = [
      { name: 'small', level: 0 },
      { name: 'large', level: 0, original_name: '大' },
      { name: 'shared', level: 1 },
      { name: 'other', level: 1 },
      { name: 'last', level: 2 },
    ]
    const links = [
      { source: 'small', target: 'shared', value: 1 },
      { source: 'large', target: 'other', value: 2 },
      { source: 'large', target: 'shared', value: 7 },
      { source: 'shared', target: 'last', value: 8 },
      { source: 'last', target: 'shared', value: 0 },
    ]
    const rows = sankeyLegend(nodes, links, '')
    expect(rows.map(({ name, level }) => `${level} ${name}`)).toEqual([
      '0 大',
      '1 shared',
      '2 last',
      '1 other',
      '0 small',
      '1 shared',
      '2 last',
    ])
    expect(rows[2]?.color).toBe(chartColorFamilies[0]?.lighter)
  })
})

test('keep branches collapsed while the page scrolls', async () => {
  const tree = [{ name: '股票', value: 1, children: [{ name: 'A股', value: 1 }] }]
  const { chart } = show('allocation_tree', 'composition', { tree })
  expect(chart.findAll('.body .row')).toHaveLength(2)
  await chart.get('.body .row').trigger('click')
  await chart.setProps({ pageScrollTop: 50 })
  expect(chart.findAll('.body .row')).toHaveLength(1)
})

test.each([
  [
    ['股票', '沪深300.ETF'],
    ['class', 'market'],
    ['股票', '沪深300.ETF'],
  ],
  [['股票', 'A股'], ['class'], ['股票']],
  [['股票'], [], undefined],
])('opens the holdings of leaf %j below the levels %j with the tags %j', (names, levels, tagged) => {
  const navigate = vi
    .spyOn(pages, 'navigateTo')
    .mockReset()
    .mockResolvedValue(undefined as never)
  const hierarchy = levels.map((tag_type_id) => ({ tag_type_id }))
  const { chart } = show('allocation_tree', 'composition', { tree: [], hierarchy })
  chart.findComponent(AllocationTree).vm.$emit('leafClick', { name: '', path: '', names, level: 0 })
  if (!tagged) expect(navigate).not.toHaveBeenCalled()
  else {
    expect(navigate).toHaveBeenCalledExactlyOnceWith('subpages/portfolio/asset-tag-filter/asset-tag-filter', {
      source: 'allocation_tree',
      tags: JSON.stringify(tagged.map((tag_name, index) => ({ tag_type_id: levels[index], tag_name }))),
      relation: 'and',
    })
  }
})
