import type { VueWrapper } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { createChart, getCharts } from '@/api/charts'
import { openLayers } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import { everything } from '@/services/charts/scope'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { breakConnectionAfterSave, closeApp, openApp, settle } from '../../../../tests/signedInApp'
import TargetSetting from './target-setting.vue'

let page: VueWrapper

afterEach(() => {
  page.unmount()
  closeApp()
})

test("says that targets of an unsaved chart weren't saved if its edit page is closed", async () => {
  await openApp('2026-03-04')
  const query = new URLSearchParams({
    chartId: 'preview',
    treeData: JSON.stringify([{ name: '股票类', value: 1 }]),
  })
  page = await openPage(`subpages/analysis/target-setting/target-setting?${query}`, TargetSetting)
  await settle()
  await page.get('li input').setValue('60')
  // The full-screen chart shows the targets, but doesn't save them.
  const stop = onEvent('target-setting:save', () => false)
  await press('保存')
  expect(openLayers.dialogs.at(-1)).toMatchObject({ content: expect.stringContaining('目标没有保存') })
  stop()

  const keep = vi.fn()
  const forget = onEvent('target-setting:save', keep)
  await press('保存')
  expect(keep).toHaveBeenCalledExactlyOnceWith({ 股票类: 60 })
  forget()
})

test('saves a target that is changed back after a lost response', async () => {
  await openApp('2026-03-04', '13800138000')
  const advanced_config = {
    hierarchy: [{ tag_type_id: 'risk_level', name: '风险等级' }],
    targets: { 低风险: 10 },
  }
  const chart = {
    name: '风险',
    scope: everything,
    scenario: 'composition',
    chart_type: 'allocation_tree',
    target_type: 'asset',
  }
  const { id } = await call(createChart, { body: { ...chart, advanced_config } as never })
  page = await openPage(`subpages/analysis/target-setting/target-setting?chartId=${id}`, TargetSetting)
  await settle(2000)
  const type = (name: string, target: string) => page.get(`[aria-label="${name}的目标占比"]`).setValue(target)
  const stored = async () => (await call(getCharts)).find((one) => one.id === id)?.advanced_config?.targets
  await type('低风险', '20')
  await type('中高风险', '30')
  await breakConnectionAfterSave(() => press('保存'))
  expect(await stored()).toEqual({ 低风险: 20, 中高风险: 30 })
  await type('低风险', '10')
  await type('中高风险', '')
  await press('保存')
  await settle(3000)
  expect(await stored()).toEqual({ 低风险: 10 })
})
