import { afterEach, beforeEach, expect, test } from 'vitest'
import { getCharts } from '@/api/charts'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import { useChartPins } from './useChartPins'

beforeEach(() => openApp('2026-03-04', '13800138000'))
afterEach(closeApp)

test('keeps no chart on home if two are added at the same time and neither can be saved', async () => {
  expectConsole('[Home]')
  const charts = (await call(getCharts)).slice(0, 2)
  const { result: pins, leave } = onPage(useChartPins)
  await settle()
  network.fault = (path, method) =>
    path.startsWith('/settings') && method === 'POST' ? 'refused' : undefined
  await Promise.all([...charts.map(pins.pin), settle(1000)])
  expect(charts.map(({ id }) => pins.isPinned(id))).toEqual([false, false])
  leave()
})
