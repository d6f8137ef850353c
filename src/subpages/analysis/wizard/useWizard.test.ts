import { afterEach, beforeEach, expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { getCharts } from '@/records/charts'
import { getTagTypes } from '@/records/tags'
import { call } from '@/utils/call'
import { onPage } from '../../../../tests/onPage'
import { closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import { useWizard } from './useWizard'

beforeEach(() => openApp('2026-12-23', '13800138000'))
afterEach(closeApp)

test('a chart whose answer was lost gives way to the one that is saved instead', async () => {
  const [type] = await call(getTagTypes)
  const { result: wizard, leave } = onPage(() => useWizard(undefined))
  wizard.form.value = {
    ...wizard.form.value,
    ...{ name: '按标签', scenario: 'composition', chart_type: 'pie', target_type: 'asset' },
    tag_type_id: type!.id,
  }
  const press = async () => {
    wizard.goOn()
    await settle(30_000)
  }
  for (let step = 1; step < 4; step++) await press()
  network.trouble = (path, method) => (path.endsWith('/charts') && method === 'POST' ? 'lost' : undefined)
  await press()
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  network.trouble = () => undefined
  wizard.form.value = { ...wizard.form.value, name: '我的标签' }
  await press()
  openLayers.actionSheet!.close(0)
  await settle(2000)
  const names = (await call(getCharts)).map(({ name }) => name)
  expect(names.filter((name) => name.endsWith('标签'))).toEqual(['我的标签'])
  leave()
})
