import { expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../tests/signedInApp'
import ImportHistory from './import-history.vue'

test('shows 0 for the counts of an import that was not completed', async () => {
  await openApp('2026-03-04')
  const counts = { total_count: null, imported_count: null, skipped_count: null, failed_count: null }
  const record = {
    id: 'r',
    source: 'e_account',
    status: 'parsing',
    create_time: '2026-03-04T10:00:00',
    ...counts,
  }
  setTransport((request) =>
    request.url.endsWith('/imports/records') ? Response.json([record]) : respond(request),
  )
  const page = await openPage('subpages/my/data-import/import-history', ImportHistory)
  await settle()
  expect(page.text()).toContain('0总数0成功0跳过0失败')
  page.unmount()
  closeApp()
})
