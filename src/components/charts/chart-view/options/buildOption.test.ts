import { init } from 'echarts'
import { describe, expect, test } from 'vitest'
import { chartColorFamilies, getChartTheme } from '@/services/charts/chartColors'
import type { ChartOptions, ChartViewData } from '@/services/charts/charts'
import { buildChartOption } from './buildOption'
import type { ChartContext } from './context'

type Text = (entry: unknown) => string

/** The parts of the option object that these tests read. */
interface Drawn {
  grid: Record<string, unknown>
  tooltip: Record<string, unknown> & { formatter: Text }
  title?: { text: string }
  graphic?: { children: { style: { text: string } }[] }[]
  xAxis: Axis
  yAxis: Axis
  series: {
    type: string
    data: { name: string; itemStyle: { color: string }; children?: Drawn['series'][0]['data'] }[]
    label: { formatter: Text }
    levels: { r0?: string; r?: string; label: { formatter: Text } }[]
    [member: string]: unknown
  }[]
}

interface Axis {
  type: string
  min?: number
  max?: number
  scale?: boolean
  axisLabel: { interval: (index: number) => boolean; formatter: (value: unknown) => string; color?: string }
}

const maskFigure = (text: string) => text.replace(/[\d.,]+/, '****')

function build(
  type: string,
  data: ChartViewData,
  options: ChartOptions = {},
  context: Partial<ChartContext> = {},
): Drawn {
  return buildChartOption(type, data, options, {
    colors: getChartTheme('light'),
    currencyPrefix: '',
    maskName: (name) => name,
    maskFormatted: (text) => text,
    hideAssets: false,
    sankeyLabelConfig: {},
    sunburstLabelConfig: {},
    pieLabelConfig: {},
    ringLabelConfig: {},
    ringCenterConfig: {},
    isFullscreen: false,
    size: 200,
    longPress: true,
    interacting: false,
    ...context,
  }) as unknown as Drawn
}

const line = (values: (number | null)[], more: object = {}) => ({
  categories: values.map((_, index) => `2024-01-${String(index + 1).padStart(2, '0')}`),
  series: [{ name: '总资产', data: values, ...more }],
})

describe('lines', () => {
  const goal = (height: number) => ({ markLine: { data: [{ yAxis: height }] } })
  const marker = (height: number) => ({ markPoint: { data: [{ coord: [1, height] }] } })

  test.each<[string, (number | null)[], object, ChartOptions['yAxis'], [number?, number?]]>([
    ['a nearly flat line stands in the middle', [10000, 12000], {}, {}, [8500, 13500]],
    ['small positive values start at 0', [1000, null, 1200], {}, {}, [0, 3600]],
    ['a curve below zero is drawn whole', [-1000, 200], {}, {}, [-2900, 2100]],
    ['a wide line leaves the axis to the library', [0, 800000], {}, {}, [undefined, undefined]],
    ['a goal above the data fits in', [0, 800000], goal(1000000), {}, [undefined, 1150000]],
    ['a goal above a nearly flat line fits in', [10000, 12000], goal(20000), {}, [8500, 23000]],
    ['a loss limit below the data fits in', [0, 800000], goal(-100000), {}, [-115000, undefined]],
    ['a marker below the data fits in', [10000, 12000], marker(5000), {}, [4250, 13500]],
    ['scaling leaves the axis to the library', [10000, 12000], {}, { scale: true }, [undefined, undefined]],
    ['a goal fits into a scaled axis', [10, 20], goal(30), { scale: true }, [undefined, 31]],
    ['bounds of the screen win', [10000, 12000], goal(20000), { min: 1, max: 2 }, [1, 2]],
  ])('%s', (_, values, more, yAxis, bounds) => {
    const drawn = build('line', line(values, more), { yAxis })
    expect([drawn.yAxis.min, drawn.yAxis.max]).toEqual(bounds)
  })

  test.each([
    [10, [0, 9]],
    [19, [0, 18]],
    [25, [0, 12, 24]],
    [26, [0, 13, 25]],
  ])('label %i categories at %j', (count, labelled) => {
    const { interval } = build('line', line(Array(count).fill(1))).xAxis.axisLabel
    expect(Array.from({ length: count }, (_, index) => index).filter((index) => interval(index))).toEqual(
      labelled,
    )
  })

  test.each([
    [72_000, 104_500, [60_000, 75_000, 90_000, 105_000]],
    [2_769_000, 2_845_000, [2_760_000, 2_790_000, 2_820_000, 2_850_000]],
    [-3, 8, [-4, 0, 4, 8]],
    [9, 37, [0, 15, 30, 45]],
    [0.99, 1.16, [0.9, 1, 1.1, 1.2]],
  ])('have at most four round grid lines between %d and %d', (lowest, highest, lines) => {
    const drawn: unknown[] = []
    const formatter = (value: number) => String(drawn.push(value))
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 300, height: 200 })
    const option = build('line', line([lowest, highest]), {
      yAxis: { scale: true, axisLabel: { formatter } },
    })
    chart.setOption({ ...option })
    expect([...new Set(drawn)]).toEqual(lines)
    chart.dispose()
  })

  test('show a single value as a dot without marks for minimum and maximum', () => {
    const markPoint = { data: [{ type: 'max' }, { type: 'min' }, { coord: ['a', 5] }] }
    const drawn = [[5], [null, 5, null], [5, 6]].map((data) => {
      const categories = ['a', 'b', 'c']
      const series = [{ name: '', data, symbol: 'none', markPoint }]
      const [line] = build('line', { categories, series }).series as unknown as {
        symbol: string
        markPoint: typeof markPoint
      }[]
      return [line!.symbol, line!.markPoint.data.length]
    })
    expect(drawn).toEqual([
      ['circle', 1],
      ['circle', 1],
      ['none', 3],
    ])
  })

  test("only use label settings, scaling, bounds and formatter of the page's axes", () => {
    const drawn = build('area', line([1, 2], { lineStyle: { width: 5 } }), {
      series: [],
      grid: { left: 0, containLabel: true },
      xAxis: { type: 'value', data: ['x'], axisLabel: { color: 'red' } },
      yAxis: { type: 'log', scale: true, axisLabel: { color: 'red', formatter: (value) => `${value}%` } },
    })
    expect(drawn.xAxis).toMatchObject({ type: 'category', data: ['2024-01-01', '2024-01-02'] })
    expect(drawn.xAxis.axisLabel.color).toBe('red')
    expect(drawn.yAxis).toMatchObject({ type: 'value', scale: true, axisLabel: { color: '#999999' } })
    expect(drawn.yAxis.axisLabel.formatter(3)).toBe('3%')
    expect(drawn.series).toMatchObject([
      { type: 'line', symbol: 'none', smooth: 0.3, lineStyle: { width: 5 }, areaStyle: { opacity: 0.2 } },
    ])
    expect(drawn.grid).toMatchObject({ left: 0, outerBoundsContain: 'axisLabel' })
  })

  test("mask amounts on the axis, whatever the page's formatter returns", () => {
    const yAxis = { axisLabel: { formatter: () => '5' } }
    expect(build('line', line([1]), { yAxis }, { hideAssets: true }).yAxis.axisLabel.formatter(5)).toBe(
      '****',
    )
  })
})

describe('bars', () => {
  const data = {
    categories: ['股票', '债券'],
    series: [{ name: '收益', data: [5, -3], itemStyles: [{ color: 'red' }] }],
  }

  test('are horizontal unless the page defines a category x axis', () => {
    const flat = build('bar', data)
    expect([flat.xAxis.type, flat.yAxis]).toMatchObject(['value', { type: 'category', inverse: true }])
    const upright = build('bar', data, { xAxis: { type: 'category' } })
    expect([upright.xAxis.type, upright.yAxis.type]).toEqual(['category', 'value'])
    expect(upright.series[0]?.data).toEqual([{ value: 5, itemStyle: { color: 'red' } }, -3])
  })
})

describe('tooltips', () => {
  const entry = (more: object = {}) => ({
    marker: '●',
    name: '2024-03-15',
    seriesName: '<b>',
    value: 1234567.5,
    percent: 12.5,
    ...more,
  })

  test.each<[string, string, unknown, Partial<ChartContext>, string]>([
    ['a single line', 'line', [entry()], {}, '●2024-03-15: 1,234,568'],
    ['a foreign currency', 'line', [entry()], { currencyPrefix: '$' }, '●2024-03-15: $1,234,568'],
    [
      'several lines, names escaped',
      'line',
      [entry(), entry({ seriesName: '负债', value: null })],
      {},
      '2024-03-15<br/>●&lt;b&gt;: 1,234,568<br/>●负债: --',
    ],
    ['a slice', 'ring', entry({ name: 'A&B', value: -2 }), {}, '●A&amp;B: -2  12.5%'],
    ['hidden amounts', 'pie', entry({ name: '股票' }), { hideAssets: true }, '●股票: ****  12.5%'],
    [
      'hidden names, but no hidden dates',
      'line',
      [entry()],
      { maskName: () => '*' },
      '●2024-03-15: 1,234,568',
    ],
    ['hidden categories', 'bar', [entry({ name: '股票' })], { maskName: () => '*' }, '●*: 1,234,568'],
  ])('%s', (_, type, shown, context, text) => {
    expect(build(type, { categories: [], series: [] }, {}, context).tooltip.formatter(shown)).toBe(text)
  })

  test("merge the page's settings, and use its text", () => {
    const formatter = () => '自己的'
    const { tooltip } = build('line', line([1]), { tooltip: { hideDelay: 5, confine: false, formatter } })
    expect(tooltip).toMatchObject({
      hideDelay: 5,
      triggerOn: 'none',
      confine: true,
      trigger: 'axis',
      formatter,
    })
  })

  test('of an item stay open while a long press lasts', () => {
    const rules = (interacting: boolean) => build('ring', { data: [] }, {}, { interacting }).tooltip
    expect(rules(true)).toMatchObject({ alwaysShowContent: true, hideDelay: 2000 })
    expect(rules(false)).toMatchObject({ alwaysShowContent: false, hideDelay: 200 })
    const free = build('ring', { data: [] }, {}, { longPress: false }).tooltip
    expect(free).not.toHaveProperty('triggerOn')
  })
})

describe('pies and rings', () => {
  const slices = { data: [{ name: '沪深300指数增强', value: 123456789 }] }
  const label = (type: string, entry: object, context: Partial<ChartContext>) =>
    build(type, slices, {}, context).series[0]?.label.formatter({
      name: '沪深300指数增强',
      percent: 40,
      ...entry,
    })
  const both = { ringLabelConfig: { showName: true, showAmount: true } }

  test.each<[string, string, object, Partial<ChartContext>, string]>([
    ['small ring slice', 'ring', { value: 5, percent: 4.9 }, both, '4.9%'],
    ['plain ring slice', 'ring', { value: 5 }, {}, '40%'],
    [
      'ring slice with name and amount',
      'ring',
      { value: 123456789 },
      both,
      '{name|沪深30…增强}\n{amount|1.23亿}\n{main|40%}',
    ],
    [
      'ring slice of a user who hides names and amounts',
      'ring',
      { value: 5 },
      { ...both, hideAssets: true, maskName: () => '沪**强' },
      '{name|沪**强}\n{main|40%}',
    ],
    ['pie slice', 'pie', { value: 123456789 }, { currencyPrefix: '$' }, '40%,\n$12345.7万'],
    ['negative pie slice', 'pie', { value: -20000 }, {}, '40%, -20000'],
    ['hidden pie slice', 'pie', { value: 5 }, { hideAssets: true }, '40%, ****'],
    [
      'pie slice in full screen',
      'pie',
      { value: 25000 },
      { isFullscreen: true, pieLabelConfig: { showValue: true } },
      '沪深300指数增强\n40%\n2.5万',
    ],
  ])('%s', (_, type, entry, context, text) => {
    expect(label(type, entry, context)).toBe(text)
  })

  test('draw the labels of narrow slices beside the ring', () => {
    const data = [5.5, 1.3, 0.9, 92.3].map((value) => ({ name: '', value }))
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 360, height: 176 })
    chart.setOption({ ...build('ring', { data }) })
    const labels = chart
      .renderToSVGString()
      .matchAll(/anchor="(\w+)"[^>]*translate\((\S+) (\S+)\)[^>]*>[^<]*%</g)
    const center = { x: 180, y: 88 }
    const radius = 66
    const labelWidth = 30
    const distances = Array.from(labels, ([, anchor, x, y]) => {
      const left = anchor === 'end' ? Number(x) - labelWidth : Number(x)
      const nearest = Math.min(Math.max(center.x, left), left + labelWidth)
      return Math.hypot(nearest - center.x, Number(y) - center.y)
    })
    expect(distances).toHaveLength(4)
    expect(Math.min(...distances)).toBeGreaterThan(radius)
    chart.dispose()
  })

  test.each([[[76.2, 14.5, 7.4, 1.9]], [[48, 20, 12, 8, 6, 4, 2]]])(
    'order the labels on the left of a ring like its slices, without hiding any: %j',
    (values) => {
      const data = values.map((value) => ({ name: '混合类', value }))
      const chart = init(null, null, { renderer: 'svg', ssr: true, width: 340, height: 166 })
      chart.setOption({ ...build('ring', { data }, {}, { ringLabelConfig: { showName: true } }) })
      const labels = chart.renderToSVGString().matchAll(/translate\((\S+) (\S+)\)[^>]*>([\d.]+)%</g)
      const onLeft = Array.from(labels, ([, x, y, percent]) => ({
        x: Number(x),
        y: Number(y),
        percent: Number(percent),
      }))
        .filter(({ x }) => x < 170)
        .toSorted((a, b) => a.y - b.y)
      expect(onLeft.map(({ percent }) => percent)).toEqual(values.slice(1).toReversed())
      chart.dispose()
    },
  )

  test('keep the labels of many slices above the legend of a pie', () => {
    const data = Array.from({ length: 30 }, (_, index) => ({ name: '', value: index ? 60 - index : 500 }))
    const height = 208
    const legendHeight = 24
    const halfLine = 7
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 340, height })
    chart.setOption({ ...build('pie', { data }) })
    const lines = [...chart.renderToSVGString().matchAll(/<text[^>]*translate\(\S+ (\S+)\)/g)]
    expect(lines.length).toBeGreaterThan(10)
    expect(Math.max(...lines.map(([, middle]) => Number(middle)))).toBeLessThan(
      height - legendHeight - halfLine,
    )
    chart.dispose()
  })

  test('show no shares if all values are 0', () => {
    const zeros = ['甲', '乙'].map((name) => ({ name, value: 0 }))
    expect(build('ring', { data: zeros }).series[0]?.data).toEqual([])
  })

  test('show the total in the middle of a ring', () => {
    const middle = (ringCenterConfig: object) => {
      const drawn = build(
        'ring',
        slices,
        {},
        { ringCenterConfig, currencyPrefix: '$', maskFormatted: maskFigure },
      )
      return drawn.graphic?.[0]?.children.map(({ style }) => style.text) ?? drawn.title?.text
    }
    expect(middle({})).toBe('组合构成')
    expect(middle({ showTotal: true, totalPrefix: '¥' })).toEqual(['合计', '¥****亿'])
    expect(middle({ text: '权益', subtext: '12 只' })).toEqual(['权益', '**** 只'])
    expect(middle({ text: ' ' })).toEqual([' ', ''])
  })
})

describe('sunbursts', () => {
  const tree = {
    data: [
      {
        name: '股票',
        value: 60,
        children: [
          { name: 'A股', value: 40 },
          { name: '港股', value: 20 },
        ],
      },
      { name: '债券', value: 140 },
    ],
  }

  test('use one colour family per branch', () => {
    const [stocks, bonds] = build('sunburst', tree).series[0]?.data ?? []
    expect(stocks?.itemStyle.color).toBe(chartColorFamilies[0]?.main)
    expect(stocks?.children?.map(({ itemStyle }) => itemStyle.color)).toEqual([
      chartColorFamilies[0]?.light,
      chartColorFamilies[1]?.light,
    ])
    expect(bonds?.itemStyle.color).toBe(chartColorFamilies[1]?.main)
  })

  test.each([
    ['a flat list', { data: [{ name: 'a', value: 1 }] }, ['15%', '42%']],
    ['two levels', tree, ['15%', '48%', '95%']],
    [
      'four levels',
      {
        style: 'solid' as const,
        data: [
          { name: 'a', children: [{ name: 'b', children: [{ name: 'c', children: [{ name: 'd' }] }] }] },
        ],
      },
      ['0%', '42%', '68%', '81.5%', '95%'],
    ],
  ])('have adjacent rings without overlap for %s', (_, data, edges) => {
    const rings = (build('sunburst', data).series[0]?.levels.slice(1) ?? []).slice(0, edges.length - 1)
    expect([rings[0]?.r0, ...rings.map(({ r }) => r)]).toEqual(edges)
    rings.slice(1).forEach((ring, index) => expect(ring.r0).toBe(rings[index]?.r))
  })

  test('fit labels to their sectors and mask them, and show amount and share in tooltips', () => {
    const sunburstLabelConfig = { showValue: true, showPercent: true }
    const entry = { name: '股票', value: 60000, data: { percentage: '30.0' } }
    const shown = build('sunburst', tree, { tooltip: { show: false } }, { sunburstLabelConfig })
    const label = shown.series[0]?.levels[1]?.label.formatter
    expect(label?.(entry)).toBe('股票\n6.0万\n30.0%')
    expect(label?.({ ...entry, data: { percentage: '7.9' } })).toBe('\u200b')
    expect(shown.tooltip.formatter(entry)).toBe('股票<br/>金额: 6.0万<br/>占比: 30.0%')
    expect(shown.tooltip.show).toBe(false)
    const hidden = build('sunburst', tree, {}, { sunburstLabelConfig, hideAssets: true })
    expect(hidden.series[0]?.levels[1]?.label.formatter(entry)).toBe('股票\n****\n30.0%')
    expect(hidden.tooltip.formatter(entry)).toBe('股票<br/>金额: ****<br/>占比: 30.0%')
  })
})

describe('sankeys', () => {
  const data = {
    nodes: [
      { name: 'a', original_name: '券商<1>' },
      { name: 'b' },
      { name: 'c' },
      { name: 'd' },
      { name: 'e' },
    ],
    links: [
      { source: 'a', target: 'b', value: 30000 },
      { source: 'b', target: 'c', value: 20000 },
      { source: 'd', target: 'c', value: 10000 },
    ],
  }

  test('colour flows like their root, and a node like its first flow', () => {
    const colors = build('sankey', data).series[0]?.data.map(({ itemStyle }) => itemStyle.color)
    const [first, second] = chartColorFamilies
    expect(colors).toEqual([first?.main, first?.light, first?.lighter, second?.main, '#ccc'])
  })

  test('label the last nodes with amount and share of the total', () => {
    const sankeyLabelConfig = { showValue: true, showPercent: true }
    const { tooltip, series } = build('sankey', data, {}, { sankeyLabelConfig })
    const link = { dataType: 'edge', name: 'a > b', data: data.links[0] }
    expect(tooltip.formatter(link)).toBe('券商&lt;1&gt; -&gt; b<br/>金额: 3.0万<br/>占比: 75.0%')
    expect(tooltip.formatter({ dataType: 'node', name: 'c' })).toBe('c<br/>金额: 3.0万<br/>占比: 75.0%')
    expect(series[0]?.label.formatter({ name: 'a' })).toBe('券商<1> 3.0万 75.0%')
    const hidden = build('sankey', data, {}, { sankeyLabelConfig, hideAssets: true })
    expect(hidden.tooltip.formatter(link)).toContain('金额: ****')
    expect(hidden.series[0]?.label.formatter({ name: 'a' })).toBe('券商<1> **** 75.0%')
  })

  test('draw each of many nodes with its own height', () => {
    const ends = Array.from({ length: 120 }, (_, index) => `to ${index}`)
    const links = ends.map((target, index) => ({ source: `from ${index % 7}`, target, value: 9 }))
    const nodes = [...new Set(links.map(({ source }) => source)), ...ends].map((name) => ({ name }))
    const chart = init(null, null, { renderer: 'svg', ssr: true, width: 340, height: 182 })
    chart.setOption({ ...build('sankey', { nodes, links }) })
    const boxes = chart.renderToSVGString().matchAll(/l18 0l0 (\S+)l-18 0Z/g)
    const heights = Array.from(boxes, ([, height]) => Number(height))
    expect(heights).toHaveLength(nodes.length)
    // Without room for the nodes, the library draws them upwards, over others.
    expect(Math.min(...heights)).toBeGreaterThan(0)
    chart.dispose()
  })

  test('show nothing without links', () => {
    expect(build('sankey', { nodes: data.nodes, links: [] })).not.toHaveProperty('series')
  })
})
