import { afterEach, beforeEach, expect, test } from 'vitest'
import { createChart, getCharts } from '@/api/charts'
import { openLayers } from '@/platform/dialogs'
import { emitEvent } from '@/platform/events'
import { emptyForm, toDraft } from '@/services/charts/chartForm'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { openPage } from '../../../../tests/openPage'
import {
  breakConnectionAfterSave,
  closeApp,
  deliverResponses,
  network,
  openApp,
  settle,
} from '../../../../tests/signedInApp'
import { useWizard } from '../wizard/useWizard'
import Edit from './edit.vue'
import { useChartEditing } from './useChartEditing'

beforeEach(async () => {
  expectConsole('[Pages]')
  await openApp('2026-12-23', '13800138000')
})
afterEach(closeApp)

test.each(['edit page', 'wizard'])(
  'the %s saves a name that is changed back after a lost response',
  async (place) => {
    const filled = { ...emptyForm, scenario: 'composition', chart_type: 'pie', target_type: 'asset' } as const
    const draft = toDraft({ ...filled, tag_type_id: 'risk_level' }, '风险')!
    const { id } = await call(createChart, { body: draft })
    const { result, leave } = onPage(() => {
      if (place === 'wizard') return useWizard(id)
      return { ...useChartEditing(id), goOn: (): void => void emitEvent('chart-preview:save') }
    })
    await settle(2000)
    if ('step' in result) result.step.value = 3
    await settle(2000)
    const rename = (name: string) => (result.form.value = { ...result.form.value!, name })
    const stored = async () => (await call(getCharts)).find((chart) => chart.id === id)?.name
    rename('我的风险')
    await breakConnectionAfterSave(result.goOn)
    expect(await stored()).toBe('我的风险')
    rename('风险')
    result.goOn()
    await settle(3000)
    expect(await stored()).toBe('风险')
    leave()
  },
)

test('asks to save targets that were set from the preview before others are set', async () => {
  const { id } = (await call(getCharts)).find((chart) => chart.chart_type === 'allocation_tree')!
  const { result, leave } = onPage(() => useChartEditing(id))
  await settle(1000)
  emitEvent('target-setting:save', { 股票类: 60 })
  result.setTargets()
  expect(openLayers.toast?.title).toBe('图表有改动，请先保存再设置目标')
  leave()
})

test('the edit page is locked while the preview saves, as later changes would be lost', async () => {
  const chart = (await call(getCharts)).at(0)!
  const page = await openPage(`subpages/analysis/edit/edit?id=${chart.id}`, Edit)
  await settle(1000)
  network.fault = (_, method) => (method === 'PUT' ? 'held' : undefined)
  emitEvent('chart-preview:save')
  await settle(1000)
  const isLocked = () => page.get('main').attributes('inert') !== undefined
  expect(isLocked()).toBe(true)
  await deliverResponses()
  expect(isLocked()).toBe(false)
  page.unmount()
})

test("explains why an incomplete chart can't be previewed", async () => {
  const { id } = (await call(getCharts)).find(({ chart_type }) => chart_type === 'line')!
  const page = await openPage(`subpages/analysis/edit/edit?id=${id}`, Edit)
  await settle(1000)
  const press = (role: string, name: string) =>
    page
      .findAll(role)
      .findLast((each) => each.text().startsWith(name))!
      .trigger('click')
  await press('[role=radio]', '风险等级')
  await press('button', '预览')
  expect(openLayers.toast?.title).toBe('请完善必填项后再预览')
  page.unmount()
})
