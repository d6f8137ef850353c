import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../../tests/openPage'
import { closeApp, openApp } from '../../../../tests/signedInApp'
import BalanceSheet from './index.vue'

beforeEach(() => openApp('2026-12-23'))
afterEach(closeApp)

test('shows the net worth of a user without assets also if the service omits their total of 0', async () => {
  setTransport(async () => Response.json({ total_liability: 500, net_worth: -500 }))
  const page = await openPage('pages/analysis/liability/index', BalanceSheet)
  await flushPromises()
  expect(page.text()).toContain('总资产¥0.00总负债¥500.00净资产-¥500.00资产负债率--')
  page.unmount()
})
