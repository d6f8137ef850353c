import { afterEach, beforeEach, expect, test } from 'vitest'
import { getSettings, saveSetting } from '@/api/account'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { storage } from '@/utils/storage'
import { openPage } from '../../../../tests/openPage'
import { closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import Settings from './analysis-settings.vue'

beforeEach(() => openApp('2026-12-23'))
afterEach(closeApp)

test('without a change by the user keeps the order of another device, with all views', async () => {
  storage.keep('analysis_tab_order', ['custom', 'profit', 'industry', 'dividend'])
  await call(saveSetting, { body: { key: 'analysis_tab_order', value: ['dividend'] } })
  const app = await openPage('subpages/analysis/analysis-settings/analysis-settings', Settings)
  await settle(1000)
  app.unmount()
  await settle(1000)
  const { settings } = await call(getSettings)
  expect(settings.analysis_tab_order).toEqual(['dividend', 'profit', 'industry', 'custom'])
})

test("doesn't interrupt a user who only looked at the order if it can't be saved", async () => {
  const app = await openPage('subpages/analysis/analysis-settings/analysis-settings', Settings)
  await settle(1000)
  network.fault = (_, method) => (method === 'POST' ? 'lost' : undefined)
  app.unmount()
  await settle(60_000)
  expect(openLayers.dialogs).toEqual([])
})
