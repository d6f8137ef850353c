import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { readCardSettings } from '@/services/home/homeSettings'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../tests/expectConsole'
import { onPage } from '../../../tests/onPage'
import { sendHomeChoices, useHomeChoices } from './useHomeChoices'

/** The settings in the backend, and the changes that it has received. */
let stored: Record<string, unknown>
let sent: unknown[]
let status: number

beforeEach(() => {
  expectConsole('[Home]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  stored = {}
  sent = []
  status = 200
  setTransport(async (request) => {
    if (request.method === 'GET') return Response.json({ settings: stored })
    const { settings } = (await request.json()) as { settings: object }
    sent.push(settings)
    if (status === 200) stored = { ...stored, ...settings }
    return new Response('{}', { status })
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

async function open() {
  const page = onPage(() => useHomeChoices())
  await flushPromises()
  return { ...page, card: () => readCardSettings(page.result.settings.value) }
}

test("settings that couldn't be saved apply, remain and are sent again", async () => {
  stored = { home_show_net_worth: true, home_asset_card_skin: 'lake' }
  const { result, leave } = await open()
  result.choose('home_show_net_worth', false)
  status = 400
  expect(await sendHomeChoices()).toBe(false)
  leave()

  const again = await open()
  expect(again.card()).toMatchObject({ netWorth: false, assetCardSkin: 'lake' })
  status = 200
  expect(await sendHomeChoices()).toBe(true)
  expect(await sendHomeChoices()).toBe(true)
  expect(sent).toEqual([{ home_show_net_worth: false }, { home_show_net_worth: false }])

  // The user has changed the setting on another device.
  stored = { ...stored, home_show_net_worth: true }
  useUserStore().logout()
  useUserStore().setAuth('token', { id: 'ann' })
  await flushPromises()
  expect(again.card().netWorth).toBe(true)
})

test('sends a change during a save afterwards, and shows it on a page that opens meanwhile', async () => {
  const { result } = await open()
  result.choose('home_show_net_worth', false)
  const isSent = sendHomeChoices()
  result.choose('home_asset_card_skin', 'tint')
  expect((await open()).card()).toMatchObject({ netWorth: false, assetCardSkin: 'tint' })
  expect(await isSent).toBe(true)
  expect(sent).toEqual([{ home_show_net_worth: false }, { home_asset_card_skin: 'tint' }])
})

test('upgrades the settings of an older version once, for all devices', async () => {
  stored = {
    home_module_order: ['trend', 'analysis_overview', 'liability'],
    home_analysis_sub_visibility: { profit: true },
  }
  await open()
  await sendHomeChoices()
  const order = stored.home_module_order as string[]
  expect(order[0]).toBe('home_tools')
  expect(order.indexOf('configuration')).toBeLessThan(order.indexOf('liability'))
  expect(stored).toMatchObject({
    home_module_visibility: { profit: true },
    home_module_layout_version: 3,
  })
  await open()
  await sendHomeChoices()
  expect(sent).toHaveLength(1)
})

test("merges the changes of two devices, also if one of them hasn't loaded the settings yet", async () => {
  const pins = (...ids: string[]) => ids.map((chart_id, sort_order) => ({ chart_id, sort_order }))
  stored = { home_pinned_charts: pins('a', 'b'), home_module_visibility: { trend: true, profit: false } }
  const { result } = await open()
  result.choose('home_pinned_charts', pins('b', 'mine'))
  result.choose('home_module_visibility', { trend: false, profit: false })
  // Meanwhile on another device:
  stored = {
    home_pinned_charts: pins('a', 'b', 'theirs'),
    home_module_visibility: { trend: true, profit: true },
  }
  await sendHomeChoices()
  const both = {
    home_pinned_charts: pins('b', 'mine', 'theirs'),
    home_module_visibility: { trend: false, profit: true },
  }
  expect(stored).toEqual(both)
  await flushPromises()
  expect(result.settings.value.pinnedCharts).toEqual(both.home_pinned_charts)

  useUserStore().setAuth('token', { id: 'on a new phone' })
  const fresh = onPage(() => useHomeChoices()).result
  fresh.choose('home_pinned_charts', pins('new'))
  await sendHomeChoices()
  expect(stored.home_pinned_charts).toEqual(pins('new', 'b', 'mine', 'theirs'))
})
