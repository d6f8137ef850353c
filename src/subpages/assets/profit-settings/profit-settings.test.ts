import { afterEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, respond, settle } from '../../../../tests/signedInApp'
import ProfitSettings from './profit-settings.vue'

let page: Awaited<ReturnType<typeof openPage>>

/** Opens the settings of a new holding whose figures are all switched on or off. */
async function open(isShown: boolean, fault?: 'refused') {
  await openApp('2026-03-04')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const shown = { enable_cumulative_pnl: isShown, xirr_enabled: isShown }
  const body = { portfolio_id, system_asset_id: 'a-609101', quantity: 100, ...shown }
  const { id } = await call(createAsset, { body: body as never })
  network.fault = (path) => (path.includes('xirr') ? fault : undefined)
  page = await openPage(`subpages/asset/profit-settings/profit-settings?assetId=${id}`, ProfitSettings)
  await settle()
}
afterEach(() => {
  page.unmount()
  closeApp()
})

const control = (name: string) => page.get(`[role=switch][aria-label="${name}"]`)
const isOn = (name: string) => control(name).attributes('aria-checked') === 'true'
async function switchOff(name: string) {
  await control(name).trigger('click')
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle(1000)
}

test.each([
  ["the asset can't be loaded again", undefined],
  ["the annual return's details can't be loaded at all", 'refused'],
] as const)('a figure that was switched off stays off if %s', async (_, fault) => {
  await open(true, fault)
  network.fault = (_, method) => (method === 'GET' ? 'refused' : undefined)
  for (const name of ['显示累计收益', '显示年化收益率']) {
    expect(isOn(name)).toBe(true)
    await switchOff(name)
    expect(isOn(name)).toBe(false)
  }
})

test('a figure that was switched off stays off when an older response arrives', async () => {
  await open(false)
  const name = '显示年化收益率'
  network.fault = (_, method) => (method === 'GET' ? 'held' : undefined)
  await control(name).trigger('click')
  await settle(1000)
  expect(isOn(name)).toBe(true)
  network.fault = () => undefined
  await switchOff(name)
  await deliverResponses()
  expect(isOn(name)).toBe(false)
})

test('shows why figures are missing if the service leaves out fields that are false or 0', async () => {
  await open(false)
  const responses: Record<string, object> = {
    'profit-config': { cum_status: 'no_data', tx_reason: 'empty' },
    'xirr-config': { status: 'no_transaction' },
  }
  setTransport(async (request) => {
    const response = responses[request.url.split('/').at(-1)!]
    return response ? Response.json(response) : respond(request)
  })
  await control('显示年化收益率').trigger('click')
  await settle(1000)
  expect(page.text()).toContain('还没有任何交易记录，无法计算累计收益')
  expect(page.text()).toContain('该资产暂无交易记录，开启后无法计算年化收益率')
  await control('显示累计收益').trigger('click')
  expect(openLayers.dialogs.at(-1)?.title).toBe('暂无法开启累计收益')
})

test('shows recalculated figures that the service has only after its response', async () => {
  await open(true)
  let xirr = 5
  setTransport(async (request) => {
    if (request.url.endsWith('/recalculate-profit')) setTimeout(() => (xirr = 12), 500)
    return request.url.endsWith('/xirr-config') ? Response.json({ xirr }) : respond(request)
  })
  await press('重新计算')
  await settle(1000)
  expect(page.text()).toContain('+12.00%')
})
