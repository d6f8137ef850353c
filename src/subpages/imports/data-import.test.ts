import { expect, test } from 'vitest'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, network, openApp, settle } from '../../../tests/signedInApp'
import DataImport from './data-import.vue'

test('lets the user retry if the import from screenshots is missing because of an error', async () => {
  await openApp('2026-03-04')
  network.fault = (path) => (path.startsWith('/config') ? 'refused' : undefined)
  const page = await openPage('subpages/my/data-import/data-import?portfolio_id=p', DataImport)
  await settle()
  expect(page.text()).not.toContain('持仓截图')
  network.fault = () => undefined
  await press('重试')
  await settle()
  expect(page.text()).toContain('持仓截图')
  page.unmount()
  closeApp()
})
