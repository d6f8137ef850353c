import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { openPage } from '../../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import MoveAsset from './move-asset.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

test('lists unavailable portfolios last', async () => {
  // The service may leave out that a portfolio isn't enabled.
  const targets = [
    { id: 'a', name: '养老', reason: '资产已在该组合中' },
    { id: 'b', name: '教育', enabled: true },
  ]
  setTransport((request) =>
    request.url.endsWith('/move-targets') ? Response.json(targets) : respond(request),
  )
  const page = await openPage('subpages/portfolio/move-asset/move-asset?assetId=fund', MoveAsset)
  await settle()
  expect(page.text()).toMatch(/教育.*养老/)
})
