import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { changeHomeSetting, mergeServerSettings, sendHomeSettings } from './homeSettings'

const user = 'ann'
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => setTransport())

test('what the server has not taken yet is neither lost nor overruled', async () => {
  const sent: unknown[] = []
  let status = 500
  setTransport(async (request) => {
    sent.push(((await request.json()) as { settings: unknown }).settings)
    return new Response('{}', { status })
  })
  changeHomeSetting('home_show_net_worth', false, user)
  await sendHomeSettings(user)
  const fromServer = { home_show_net_worth: true, home_asset_card_skin: 'lake' }
  expect(mergeServerSettings(fromServer, user)).toMatchObject({ netWorth: false, assetCardSkin: 'lake' })

  status = 200
  await sendHomeSettings(user)
  await sendHomeSettings(user)
  expect(sent).toEqual([{ home_show_net_worth: false }, { home_show_net_worth: false }])
  expect(mergeServerSettings(fromServer, user)).toMatchObject({ netWorth: true })
})
