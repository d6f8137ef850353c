import { afterEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import History from './history.vue'

afterEach(closeApp)

test('counts 0 holdings on a day without any, also if the service omits the 0', async () => {
  await openApp('2026-12-22')
  setTransport((request) =>
    request.url.endsWith('/history') ? Response.json([{ date: '2026-12-21' }]) : respond(request),
  )
  const page = await openPage('subpages/portfolio/history/history?portfolioId=a', History)
  await settle()
  expect(page.text()).toMatch(/12-21 周一资产项 0 个¥0\.00/)
  page.unmount()
})
