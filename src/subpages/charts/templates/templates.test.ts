import { expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import Templates from './templates.vue'

test("says why a template can't be used if the service omits that it failed", async () => {
  await openApp('2026-03-04')
  setTransport(async (request) => {
    if (request.url.endsWith('/chart-templates/'))
      return Response.json({ templates: [{ id: 'a', name: '大类' }] })
    return request.url.endsWith('/apply') ? Response.json({ message: '模板已下线' }) : respond(request)
  })
  const page = await openPage('subpages/analysis/templates/templates', Templates)
  await settle()
  await press('使用')
  await settle()
  expect(openLayers.toast?.title).toBe('模板已下线')
  expect(page.text()).not.toContain('创建成功')
  page.unmount()
  closeApp()
})
