import { expect, test } from 'vitest'
import type { ChartNode } from '@/api/charts'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp } from '../../../../tests/signedInApp'
import ChartFullscreen from './chart-fullscreen.vue'

test('keeps the open rows of a table when the chart is turned', async () => {
  await openApp('2026-03-04')
  window.innerHeight = window.innerWidth + 1
  window.dispatchEvent(new Event('resize'))
  const branch = ([name = '', ...below]: string[]): ChartNode => ({
    name,
    value: 1,
    ratio: 100,
    children: below.length ? [branch(below)] : [],
  })
  const chartData = JSON.stringify({ tree: [branch(['股票', 'A股', '沪深300', 'ETF'])] })
  const query = new URLSearchParams({ chartType: 'allocation_tree', chartData })
  const page = await openPage(`subpages/analysis/chart-fullscreen/chart-fullscreen?${query}`, ChartFullscreen)
  const names = () => page.findAll('.body .text').map((name) => name.text())
  expect(names()).toEqual(['股票', 'A股', '沪深300'])
  await press('沪深300')
  await press('横屏')
  expect(names()).toEqual(['股票', 'A股', '沪深300', 'ETF'])
  page.unmount()
  closeApp()
})
