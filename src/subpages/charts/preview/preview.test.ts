import { expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { emitEvent } from '@/platform/events'
import { emptyForm, toDraft } from '@/services/charts/chartForm'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import Preview from './preview.vue'

test("explains why a chart can't be saved before its preview has loaded", async () => {
  await openApp('2026-12-23')
  const page = await openPage('subpages/analysis/preview/preview', Preview)
  network.fault = () => 'held'
  const filled = { ...emptyForm, scenario: 'composition', chart_type: 'pie', target_type: 'asset' } as const
  emitEvent('chart-preview:config', toDraft(filled, '风险')!)
  await settle()
  await press('保存')
  expect(openLayers.toast?.title).toBe('请等待预览生成')
  page.unmount()
  closeApp()
})
