import { afterEach, beforeEach, expect, test } from 'vitest'
import { getCharts } from '@/api/charts'
import { getTagTypes } from '@/api/tags'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { closeApp, loseResponse, openApp, replaceLostEntry, settle } from '../../../../tests/signedInApp'
import { useWizard } from './useWizard'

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
