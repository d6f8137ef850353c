import { expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { openPage } from '../../../../tests/openPage'
import { closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import ProfitSettings from './profit-settings.vue'

test.each([
  ["the asset can't be loaded again", undefined],
  ["the annual return's details can't be loaded at all", 'refused'],
] as const)('a figure that was switched off stays off if %s', async (_, fault) => {
  await openApp('2026-03-04')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const shown = { enable_cumulative_pnl: true, xirr_enabled: true }
  const body = { portfolio_id, system_asset_id: 'a-609101', quantity: 100, ...shown }
  const { id } = await call(createAsset, { body: body as never })
  network.fault = (path) => (path.includes('xirr') ? fault : undefined)
  const address = `subpages/asset/profit-settings/profit-settings?assetId=${id}`
  const page = await openPage(address, ProfitSettings)
  await settle()
  network.fault = (_, method) => (method === 'GET' ? 'refused' : undefined)
  for (const name of ['显示累计收益', '显示年化收益率']) {
    const isOn = () => page.get(`[role=switch][aria-label="${name}"]`).attributes('aria-checked')
    expect(isOn()).toBe('true')
    await page.get(`[role=switch][aria-label="${name}"]`).trigger('click')
    openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
    await settle(1000)
    expect(isOn()).toBe('false')
  }
  page.unmount()
  closeApp()
})
