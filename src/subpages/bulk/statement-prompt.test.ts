import { expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../tests/signedInApp'
import StatementPrompt from './statement-prompt.vue'

test("shows the service's prompt, not the app's own", async () => {
  await openApp('2026-12-22')
  setTransport((request) =>
    request.url.endsWith('/statement/prompt')
      ? Response.json({ prompt: '请整理这些基金' })
      : respond(request),
  )
  const page = await openPage(
    'subpages/asset/simple-transactions/statement-prompt?assetIds=a',
    StatementPrompt,
  )
  await settle()
  expect(page.get('pre').text()).toBe('请整理这些基金')
  page.unmount()
  closeApp()
})
