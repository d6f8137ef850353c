import { expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../tests/signedInApp'
import AssetPicker from './asset-picker.vue'

test.each([[null], [{ code: 0 }]])('says that nothing was found if the response is %j', async (response) => {
  await openApp('2026-03-04')
  setTransport((request) =>
    request.url.includes('/assets/system/list') ? Response.json(response) : respond(request),
  )
  const page = await openPage('subpages/my/data-import/asset-picker?keyword=600000', AssetPicker)
  await settle()
  expect(page.text()).toContain('没搜到「600000」')
  page.unmount()
  closeApp()
})
