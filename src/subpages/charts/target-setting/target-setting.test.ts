import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../../tests/signedInApp'
import TargetSetting from './target-setting.vue'

let page: VueWrapper

beforeEach(() => openApp('2026-03-04'))
afterEach(() => {
  page.unmount()
  closeApp()
})

test("says that targets of an unsaved chart weren't saved if its edit page is closed", async () => {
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
