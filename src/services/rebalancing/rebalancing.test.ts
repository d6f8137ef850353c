import { describe, expect, test } from 'vitest'
import type { PlanNode, RebalancePlan } from '@/api/rebalancing'
import type { TagType } from '@/api/tags'
import {
  hierarchySignature,
  optionOf,
  portfolioTagTypes,
  templateShares,
  uniquePlanName,
  userDimensions,
} from './creation'
import {
  colorIndexes,
  deviationText,
  differenceText,
  gapBand,
  gapDirection,
  getRebalanceNodeColor,
  isVisible,
  largestDeviation,
  moneyOf,
  sortPlan,
  targetAmount,
} from './deviation'
import {
  fitBreadcrumb,
  formatPercent1,
  getAllocationLabelText,
  overviewLevel,
  pickAllocationLabelTier,
} from './overviewBar'
import {
  cleanTarget,
  fillWithShares,
  isInUse,
  takesTarget,
  targetOf,
  targetProblem,
  targetsToSave,
  targetTree,
  textsOf,
  totalTarget,
} from './targets'

const node = (name: string, more: Partial<PlanNode> = {}): PlanNode => ({
  name,
  path: name,
  value: 100,
  ratio: 10,
  ...more,
})

describe('deviations', () => {
  const money = { currency: 'CNY', total: 1000, isConverted: false }

  test('show a gap with its size and direction', () => {
    expect([2.9, -2.9, 3, 8, 8.1, -8.1, 0, null].map(gapBand)).toEqual([
      ...['in-band', 'in-band', 'over', 'over', 'severe', 'severe', 'in-band', undefined],
    ])
    expect([5.2, -9, 0, null, 0.004, -0.004].map(gapDirection)).toEqual(['超配', '欠配', '', '', '', ''])
  })

  test.each([
    [334, 33.35, '0'],
    [100, 0, '+100'],
    [0.6, 0, '0'],
    [0, 50, '-500'],
    // The service may omit the value of a category without assets.
    [undefined, 50, '-500'],
  ])('%s with a target of %d %% deviates by %s', (value, target_ratio, text) => {
    expect(differenceText(node('股票', { value, target_ratio }), money)).toBe(text)
  })

  test('show whole target amounts, and large differences with 万', () => {
    expect(targetAmount(node('股票', { target_ratio: 33.35 }), money)).toBe(334)
    expect(differenceText(node('股票', { value: 0, target_ratio: 100 }), { ...money, total: 15_000 })).toBe(
      '-1.5万',
    )
  })

  test("show the whole plan in CNY if one amount isn't converted", () => {
    const plan = (display_value: number | null) =>
      ({
        total_value: 700,
        display_total_value: 100,
        display_currency: 'USD',
        tree: [
          node('股票', { display_value: 50, children: [node('A股', { display_value })] }),
          node('债券', { value: 0 }),
        ],
      }) as unknown as RebalancePlan
    expect(moneyOf(plan(50))).toEqual({ currency: 'USD', total: 100, isConverted: true })
    expect(moneyOf(plan(null))).toEqual({ currency: 'CNY', total: 700, isConverted: false })
  })

  test('name the largest deviation with its parent categories', () => {
    const stocks = node('大盘', { gap: 6.5 })
    const tree = [
      node('债券', { gap: -6 }),
      node('权益', { gap: 3, children: [node('A股', { gap: 4, children: [stocks] })] }),
    ]
    expect(largestDeviation(tree)).toBe('A股 › 大盘 超配 6.5pp')
    expect(largestDeviation([tree[0]!])).toBe('债券 欠配 6pp')
  })

  test.each([
    { level: 'unset', total_value: 100, gap: null, text: '设置目标后可查看偏离' },
    { level: 'ok', total_value: 0, gap: null, text: '有了资产后可查看偏离' },
    { level: 'ok', total_value: 100, gap: 2, text: '最大偏离：债券 超配 2pp' },
    // The service may omit a deviation of 0.
    { level: 'ok', total_value: 100, gap: undefined, text: '' },
  ] as const)('with %o are summed up as "$text"', ({ level, total_value, gap, text }) => {
    const health = { level, label: '', max_deviation: null }
    expect(deviationText({ health, total_value, tree: [node('债券', { gap })] })).toBe(text)
  })

  test('list unclassified assets last in every order, and in grey', () => {
    const tree = [
      node('未分类', { value: 900, gap: null, sort_order: 0 }),
      node('A', { value: 10, gap: -9, sort_order: 2 }),
      node('B', { value: 50, gap: null, sort_order: 1 }),
      node('C', { value: 50, gap: 2 }),
    ]
    const names = (order: 'order' | 'amount' | 'gap') =>
      sortPlan(tree, order)
        .map(({ name }) => name)
        .join(' ')
    expect([names('order'), names('amount'), names('gap')]).toEqual([
      ...['B A C 未分类', 'B C A 未分类', 'A C B 未分类'],
    ])
    expect(colorIndexes(tree)).toEqual([-1, 0, 1, 2])
    expect(getRebalanceNodeColor(8, 'light')).toBe(getRebalanceNodeColor(0, 'light'))
    expect([getRebalanceNodeColor(-1, 'light'), getRebalanceNodeColor(-1)]).toEqual(['#6B7280', '#6E7278'])
    expect(
      [{ value: 0 }, { value: 0, target_ratio: 0 }, { value: 0, target_ratio: 5 }].map((more) =>
        isVisible(node('A', more)),
      ),
    ).toEqual([false, false, true])
  })
})

describe('the overview bar', () => {
  test.each([
    ['股票', 60, 'full', '股票'],
    ['海外股票', 15, 'full-sm', '海外股票'],
    ['股票', 5, 'name-wrapped', '股票'],
    ['沪深300指数增强', 6, 'pct-only', ''],
    ['沪深300指数增强', 10, 'name-wrapped', '沪深300指…'],
    ['沪深300指数增强', 60, 'full', '沪深30…'],
    ['债券', 3, 'none', ''],
    ['现金', 4, 'none', ''],
  ])('%s at %d %% fits as "%s"', (name, share, expected, text) => {
    const tier = pickAllocationLabelTier(share, name, `${share}%`)
    expect([tier.tier, getAllocationLabelText(tier, name)]).toEqual([expected, text])
  })

  test('uses the same scale for both bars, with a gap only for categories without a target', () => {
    const widths = (nodes: PlanNode[]) => {
      const { targets, actual, untargeted } = overviewLevel(nodes)
      return [targets.map(({ width }) => width), actual.map(({ width }) => width), untargeted?.percent]
    }
    const stocks = node('股票', { ratio: 30, target_ratio: 40 })
    expect(widths([stocks, node('债券', { ratio: 10, target_ratio: 40 })])).toEqual([
      [50, 50],
      [37.5, 12.5],
      undefined,
    ])
    expect(widths([stocks, node('债券', { ratio: 50 })])).toEqual([[50], [37.5, 62.5], '40%'])
    // A small rest from rounded shares isn't shown as a block.
    expect(
      widths([node('股票', { ratio: 50.05, target_ratio: 50 }), node('债券', { ratio: 0, value: 1 })])[2],
    ).toBeUndefined()
    expect(widths([node('股票', { ratio: 0 })])).toEqual([[], [], undefined])
  })

  test('shortens a long path to its beginning and end', () => {
    const long = '一二三四五六七八'
    expect(fitBreadcrumb(['股票', 'A股'])).toBe('股票 › A股')
    expect(fitBreadcrumb([long, long, long])).toBe(`${long} › … › ${long}`)
    expect(fitBreadcrumb(['很长'.repeat(12), long])).toBe(`… › ${long}`)
    expect(fitBreadcrumb([])).toBe('')
    expect([12.5, 12, NaN].map(formatPercent1)).toEqual(['12.5', '12', '0'])
  })
})

describe('targets', () => {
  const plan = [
    node('股票', {
      children: [
        node('A股', { path: '股票.A股', ratio: 59.96, target_ratio: 0 }),
        node('港股', { path: '股票.港股', value: 0, ratio: 0 }),
        node('未分类', { path: '股票.未分类', value: 0 }),
      ],
    }),
    node('债券', { ratio: 40.08 }),
    node('未分类'),
  ]
  const tree = targetTree(plan)
  const texts = textsOf(plan)

  test('distinguish 0 from no target, and sum up subcategories', () => {
    expect(targetsToSave(tree, texts)).toEqual({ 股票: 0, '股票.A股': 0 })
    const typed = { ...texts, '股票.A股': '12.3', '股票.港股': '7.7', 债券: '' }
    expect(targetsToSave(tree, typed)).toEqual({ 股票: 20, '股票.A股': 12.3, '股票.港股': 7.7 })
    expect(targetOf(tree[1]!, typed)).toBeUndefined()
  })

  test('belong to a category until one of its subcategories has one', () => {
    const cash = node('现金', {
      ratio: 30,
      target_ratio: 20,
      children: [
        node('A股', { path: '现金.A股', ratio: 10 }),
        node('未分类', { path: '现金.未分类', ratio: 20 }),
      ],
    })
    const [whole] = targetTree([cash])
    const known = textsOf([cash])
    expect(known).toMatchObject({ 现金: '20', '现金.A股': '' })
    expect([takesTarget(whole!, known), totalTarget([whole!], known)]).toEqual([true, 20])
    const typed = { ...known, '现金.A股': '5' }
    expect([takesTarget(whole!, typed), totalTarget([whole!], typed)]).toEqual([false, 5])
    expect(targetsToSave([whole!], typed)).toEqual({ 现金: 5, '现金.A股': 5 })
    expect(textsOf([{ ...cash, target_ratio: 5, children: [node('A股', { target_ratio: 5 })] }])).toEqual({
      现金: '',
      A股: '5',
    })
    // The subcategories' sum would omit the assets that are in none of them.
    expect(fillWithShares([whole!], typed)).toMatchObject({ 现金: '30', '现金.A股': '' })
  })

  test('add up to at most 100 %, as they are shown', () => {
    const typed = (shares: string, bonds: string) => targetProblem(tree, { '股票.A股': shares, 债券: bonds })
    expect(typed('60', '40.1')).toBe('所有目标之和 100.1%，不能超过 100%')
    expect(typed('101', '')).toBe('「A股」目标不能超过 100%')
    const filled = fillWithShares(tree, texts)
    expect(targetProblem(tree, filled)).toBe('')
    expect(targetsToSave(tree, filled)).toMatchObject({ '股票.A股': 59.96, 债券: 40.08 })
    // A target of 0 would mean that the user wants none of it.
    expect(fillWithShares(targetTree([node('现金', { ratio: 0.003 })]), {})).toEqual({ 现金: '' })
  })

  test('are rounded to one decimal', () => {
    expect(['12.345', '1.2.3', '5万', '.5', '8.', '2,5'].map(cleanTarget)).toEqual([
      '12.3',
      '1.2',
      '5',
      '.5',
      '8.',
      '2.5',
    ])
    const [, hongKong] = tree[0]!.children
    expect([isInUse(hongKong!, {}), isInUse(hongKong!, { '股票.港股': '5' })]).toEqual([false, true])
  })
})

describe('a new plan', () => {
  test('gets a unique name', () => {
    const names = ['我的方案', '我的方案 2']
    expect([uniquePlanName(' ', names), uniquePlanName('四等分', names)]).toEqual(['我的方案 3', '四等分'])
  })

  test('groups by attributes of assets, and selects portfolios by theirs', () => {
    const type = (id: string, more: Partial<TagType>): TagType => ({ id, name: id, values: [], ...more })
    const types = [
      type('both', {
        scope: '["asset","portfolio"]',
        values: [
          { id: '1', value: '核心' },
          { id: '2', value: '卫星' },
        ],
      }),
      type('everywhere', { scope: null }),
      type('plain', { scope: 'portfolio' }),
      type('off', { scope: ['asset', 'portfolio'], is_enabled: false }),
      type('other', { scope: [], usage: 'chart' }),
      type('资产大类', { is_system: true }),
    ]
    expect(userDimensions(types).map(({ key, preview }) => [key, preview])).toEqual([
      ['user:both', '核心 · 卫星'],
      ['user:everywhere', ''],
    ])
    expect(portfolioTagTypes(types).map(({ id }) => id)).toEqual(['both', 'plain'])
    const gone = { source: 'user', field: null, tag_type_id: 'gone', name: '' } as const
    expect(optionOf(gone)).toMatchObject({ key: 'user:gone', name: '标签' })
    const named = { ...gone, name: '用途' }
    expect(hierarchySignature([gone])).not.toBe(hierarchySignature([named]))
    expect(hierarchySignature([optionOf(named)])).toBe(hierarchySignature([named]))
  })

  test("lists a template's categories by share, and equal ones by Chinese name", () => {
    const targets = { 现金: 0, 债券: 20, 黄金: 20, 股票: 60 }
    expect(templateShares({ targets } as never)).toEqual([
      { name: '股票', value: 60 },
      { name: '黄金', value: 20 },
      { name: '债券', value: 20 },
    ])
  })
})
