import { afterEach, beforeEach, expect, test } from 'vitest'
import { getCharts } from '@/api/charts'
import { getTagTypes } from '@/api/tags'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import {
  closeApp,
  loseResponse,
  network,
  openApp,
  replaceLostEntry,
  settle,
} from '../../../../tests/signedInApp'
import { useWizard } from './useWizard'
import Wizard from './wizard.vue'

beforeEach(async () => {
  expectConsole('[Pages]')
  await openApp('2026-12-23', '13800138000')
})
afterEach(closeApp)

test('replaces a chart whose response was lost with the one that is then saved', async () => {
  const [type] = await call(getTagTypes)
  const { result: wizard, leave } = onPage(() => useWizard(undefined))
  wizard.form.value = {
    ...wizard.form.value,
    name: '按标签',
    scenario: 'composition',
    chart_type: 'pie',
    target_type: 'asset',
    tag_type_id: type!.id,
  }
  for (let step = 1; step < 4; step++) {
    wizard.goOn()
    await settle(2000)
  }
  await loseResponse('/charts', wizard.goOn)
  wizard.form.value = { ...wizard.form.value, name: '我的标签' }
  wizard.goOn()
  await replaceLostEntry()
  const names = (await call(getCharts)).map(({ name }) => name)
  expect(names.filter((name) => name.endsWith('标签'))).toEqual(['我的标签'])
  leave()
})

test("doesn't say that there are no tags while they can't be loaded", async () => {
  network.fault = (path) => (path === '/tags/types' ? 'refused' : undefined)
  const page = await openPage('subpages/analysis/wizard/wizard', Wizard)
  await settle()
  await press('按组合标签')
  expect(page.text()).not.toContain('暂无适用于组合的标签类型')
  network.fault = () => undefined
  await press('重新加载')
  await settle()
  expect(page.text()).toContain('用途')
  page.unmount()
})

test('explains that a level needs another tag type, and leads to where it can be created', async () => {
  const page = await openPage('subpages/analysis/wizard/wizard', Wizard)
  // Chooses the only type for level 2, so none is left for level 1.
  for (const button of ['下一步', '旭日图', '下一步', '看组合分布', '请选择', '用途']) {
    await press(button)
    await settle(1000)
  }
  expect(page.text()).toContain('层级 1没有其他可用的标签类型')
  await press('去创建')
  await settle()
  expect(currentLocation().path).toBe('subpages/portfolio/tag-manager/tag-manager')
  page.unmount()
})
