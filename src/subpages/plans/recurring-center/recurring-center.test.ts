import { afterEach, expect, test } from 'vitest'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, settle } from '../../../../tests/signedInApp'
import RecurringCenter from './recurring-center.vue'

let page: Awaited<ReturnType<typeof openPage>>
afterEach(() => {
  page.unmount()
  closeApp()
})

test('a collapsed portfolio stays collapsed while the other tab is shown', async () => {
  await openApp('2026-12-22', '13800138000')
  page = await openPage('subpages/transaction/recurring-center/recurring-center', RecurringCenter)
  await settle()
  const isExpanded = () => page.get('.account-plans .group-head').attributes('aria-expanded')
  expect(isExpanded()).toBe('true')
  await page.get('.account-plans .group-head').trigger('click')
  await press('定投记录')
  await press('定投计划')
  expect(isExpanded()).toBe('false')
})
