import { afterEach, beforeEach, expect, test } from 'vitest'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../../tests/signedInApp'
import BatchTag from './batch-tag.vue'

beforeEach(() => openApp('2026-03-10', '13800138000'))
afterEach(closeApp)

test('keeps the tag sheet open when the tags arrive', async () => {
  network.fault = (path) => (path === '/tags/types' ? 'held' : undefined)
  const page = await openPage('subpages/portfolio/batch-tag/batch-tag', BatchTag)
  await settle(1000)
  await press('全选')
  await press('下一步')
  await deliverResponses()
  expect(document.querySelector('[role="dialog"]')?.textContent).toContain('核心')
  page.unmount()
})
