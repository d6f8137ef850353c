import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import type { ChartNode } from '@/api/charts'
import { useUserStore } from '@/stores/user'
import AllocationTree from './allocation-tree.vue'

const leaf = (name: string, more: Partial<ChartNode> = {}): ChartNode => ({
  name,
  value: 0,
  ratio: 0,
  ...more,
})

function show(treeData: ChartNode[], props: object = {}) {
  const tree = mount(AllocationTree, {
    props: { treeData, totalValue: 100_000, ...props },
    global: { plugins: [createPinia()] },
  })
  const rows = () => tree.findAll('.body .row')
  const names = () => rows().map((row) => row.find('.text').text())
  const cells = (index = 0) =>
    rows()
      [index]?.findAll(':scope > span')
      .slice(1)
      .map((cell) => [cell.text(), cell.classes().at(-1)])
  return { tree, rows, names, cells }
}

const layered = [
  leaf('股票', { children: [leaf('A股', { children: [leaf('沪深300.ETF')] })] }),
  leaf('债券', { children: [leaf('国债')] }),
]

test('expands one level initially, two in full screen, and collapses a branch with all below it', async () => {
  expect(show(layered, { isFullscreen: true }).names()).toContain('沪深300.ETF')
  const { rows, names, tree } = show(layered)
  expect(names()).toEqual(['股票', 'A股', '债券', '国债'])
  await rows()[1]?.trigger('click')
  await rows()[0]?.trigger('click')
  expect(names()).toEqual(['股票', '债券', '国债'])
  await rows()[0]?.trigger('click')
  expect(names()).toEqual(['股票', 'A股', '沪深300.ETF', '债券', '国债'])
  expect(tree.emitted('leafClick')).toBeUndefined()

  await rows()[2]?.trigger('click')
  expect(tree.emitted('leafClick')).toEqual([
    [{ name: '沪深300.ETF', path: '股票.A股.沪深300.ETF', names: ['股票', 'A股', '沪深300.ETF'], level: 2 }],
  ])
  expect(tree.emitted('nodeClick')).toHaveLength(4)
})

test('formats the figures of a row', () => {
  const withTarget = (target_ratio: number) => leaf('a', { value: 25_000, ratio: 32.46, target_ratio })
  const { cells } = show([
    withTarget(30),
    withTarget(31),
    withTarget(20),
    leaf('b', { value: -25_000, position_pnl: -25_000, cumulative_pnl: 800.4 }),
  ])
  expect(cells(0)).toEqual([
    ['2.5万', 'figure'],
    ['32.5%', 'share'],
    ['30%', 'figure'],
    ['+2.5%', 'off'],
    ['+2460', 'off'],
    ['-', 'muted'],
    ['-', 'muted'],
  ])
  expect(cells(1)?.[3]).toEqual(['+1.5%', 'near'])
  expect(cells(2)?.[3]).toEqual(['+12.5%', 'far'])
  expect(cells(3)?.map(([text]) => text)).toEqual(['-2.5万', '0.0%', '-', '-', '-', '-2.5万', '+800'])
  expect(
    cells(3)
      ?.slice(5)
      .map(([, look]) => look),
  ).toEqual(['down', 'up'])
})

test('formats a foreign currency, a missing total and a masked amount', async () => {
  const rich = [leaf('a', { value: 123_456_789, ratio: 100, target_ratio: 90, position_pnl: 20_000 })]
  const { cells, names, tree } = show(rich, { displayCurrency: 'USD', totalValue: 0 })
  expect(cells()?.map(([text]) => text)).toEqual(['$1.2亿', '100.0%', '90%', '+10.0%', '-', '+$2.0万', '-'])
  useUserStore().userHideAssets = true
  await tree.vm.$nextTick()
  const hidden = ['$****', '100.0%', '90%', '+10.0%', '****', '+$****', '****']
  expect(cells()?.map(([text]) => text)).toEqual(hidden)
  useUserStore().userHideName = true
  await tree.setProps({ sample: true })
  expect([names(), cells()?.[0]?.[0]]).toEqual([['a'], '$1.2亿'])
})
