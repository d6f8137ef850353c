import { afterEach, expect, test } from 'vitest'
import { getAccountPlanRecords } from '@/api/plans'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import RecurringRecords from './recurring-records.vue'

let page: Awaited<ReturnType<typeof openPage>>
afterEach(() => {
  page.unmount()
  closeApp()
})

test("names a plan's asset also if the service only sends its executions", async () => {
  await openApp('2026-12-22', '13800138000')
  const [record] = (await call(getAccountPlanRecords, { limit: 1 })).items
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.includes('/recurring-plans/records')) return response
    return Response.json(((await response.json()) as { items: unknown[] }).items)
  })
  const address = `subpages/transaction/recurring-records?plan_id=${record!.plan_id}`
  page = await openPage(address, RecurringRecords)
  await settle()
  expect(page.get('.head h2').text()).toBe(record!.asset_name)
  await press('交易记录')
  expect(currentLocation().query).toEqual({ assetId: record!.asset_id })
})
