import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ChartNode } from '@/api/charts'
import { emitEvent } from '@/platform/events'
import { setTransport } from '@/platform/http'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../../tests/signedInApp'
import ChartFullscreen from './chart-fullscreen.vue'

let page: VueWrapper

async function openTable(tree?: ChartNode[]) {
  const chartData = JSON.stringify(tree ? { tree } : {})
  const query = new URLSearchParams({ chartId: 'a', chartType: 'allocation_tree', chartData })
  page = await openPage(`subpages/analysis/chart-fullscreen/chart-fullscreen?${query}`, ChartFullscreen)
}

beforeEach(() => openApp('2026-03-04'))
afterEach(() => {
  page.unmount()
  closeApp()
})

test('keeps the open rows of a table when the chart is turned', async () => {
  window.innerHeight = window.innerWidth + 1
  window.dispatchEvent(new Event('resize'))
  const branch = ([name = '', ...below]: string[]): ChartNode => ({
    name,
    value: 1,
    ratio: 100,
    children: below.length ? [branch(below)] : [],
  })
  await openTable([branch(['股票', 'A股', '沪深300', 'ETF'])])
  const names = () => page.findAll('.body .text').map((name) => name.text())
  expect(names()).toEqual(['股票', 'A股', '沪深300'])
  await press('沪深300')
  await press('横屏')
  expect(names()).toEqual(['股票', 'A股', '沪深300', 'ETF'])
})

const stocks = { name: '股票', value: 1, ratio: 100 }
test.each([
  { name: "keeps a table if the service can't calculate it with new targets", shown: [stocks], loaded: null },
  { name: 'shows a table that is first loaded after its targets were set', loaded: [stocks] },
])('$name', async ({ shown, loaded }) => {
  expectConsole('刷新图表数据失败')
  await openTable(shown)
  setTransport(async () => Response.json({ success: loaded !== null, data: { tree: loaded } }))
  emitEvent('target-setting:save', { 股票: 90 })
  await settle()
  expect(page.get('.body').text()).toContain('股票')
})
