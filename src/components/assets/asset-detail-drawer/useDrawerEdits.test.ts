import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { useDrawerEdits } from './useDrawerEdits'
import { useShownHolding } from './useShownHolding'

const fund = {
  id: 'a',
  portfolio_id: 'p',
  name: '沪深300联接',
  system_asset_id: 's',
  custom_asset_category: '权益类',
  custom_risk_level: '中风险',
  system_asset_category: '股票类',
  dividend_mode: 'cash',
  dividend_auto_record: true,
} as Asset
const deposit = { id: 'd', portfolio_id: 'p', name: '定期', is_custom: true } as Asset

/** The backend's records and the writes that it has received. */
let stored: Record<string, Asset>
let sent: { path: string; body: Partial<Asset> }[]
/** The response to a write, which may be delayed or refused. */
let respond: () => Response | Promise<Response>

beforeEach(() => {
  expectConsole('[Write]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  stored = { a: fund, b: { ...fund, id: 'b' }, d: deposit }
  sent = []
  respond = () => new Response('{}')
  setTransport(async (request) => {
    const path = request.url.replace(/.*(?=\/assets)/, '')
    const id = path.split('/')[2]!
    if (request.method === 'GET') return Response.json(stored[id])
    const body = await request.json()
    sent.push({ path, body })
    const answered = await respond()
    if (answered.ok) stored[id] = { ...stored[id]!, ...body }
    return answered
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

async function open(asset: Asset) {
  const { result } = onPage(() => {
    const holding = useShownHolding()
    return { ...holding, edits: useDrawerEdits(holding) }
  })
  result.opened.value = asset
  await flushPromises()
  return result
}

async function answerDialog(confirm: boolean) {
  await flushPromises()
  openLayers.dialogs[0]?.close({ confirm, content: '' })
  await flushPromises()
}

test('never shows a choice with another holding, and shows it again when its holding is reopened', async () => {
  let finish = () => {}
  respond = () => new Promise((resolve) => (finish = () => resolve(new Response('{}'))))
  const { opened, item, edits } = await open(fund)
  const saved = edits.saveAlias('定投')
  expect(item.value?.alias).toBe('定投')
  opened.value = deposit
  await flushPromises()
  expect(item.value).toEqual(deposit)
  finish()
  await saved
  expect([sent, item.value]).toEqual([[{ path: '/assets/a', body: { alias: '定投' } }], deposit])
  opened.value = fund
  await flushPromises()
  expect(item.value?.alias).toBe('定投')
})

test("doesn't save if another holding was opened before the user confirmed", async () => {
  const { opened, edits } = await open(fund)
  const change = edits.changeAttribute('risk_level', '高风险')
  opened.value = stored.b
  await answerDialog(true)
  await change
  expect(sent).toEqual([])
})

test('stores the last of several choices, and shows the stored value if one is refused', async () => {
  const responses: ((status: number) => void)[] = []
  respond = () =>
    new Promise((resolve) =>
      responses.push((status) => resolve(new Response('{"detail":"暂时不可用"}', { status }))),
    )
  const respondNext = async (status: number) => {
    responses.shift()?.(status)
    await flushPromises()
  }
  const { item, edits } = await open(fund)
  const choices = [
    edits.changeDividendMode('reinvest'),
    edits.changeDividendMode('cash'),
    edits.changeDividendMode('reinvest'),
  ]
  await flushPromises()
  expect(item.value?.dividend_mode).toBe('reinvest')
  await respondNext(200)
  await respondNext(200)
  expect(item.value?.dividend_mode).toBe('reinvest')
  await respondNext(422)
  await Promise.all(choices)
  expect([stored.a?.dividend_mode, item.value?.dividend_mode]).toEqual(['cash', 'cash'])
  expect(openLayers.toast?.title).toBe('暂时不可用')
})

test('a class under its older name is no change, and only sets the risk of custom assets', async () => {
  const listed = await open(fund)
  await listed.edits.changeAttribute('asset_category', '股票类')
  expect(sent).toEqual([])

  const change = listed.edits.changeAttribute('asset_category', '现金类')
  await answerDialog(true)
  await change
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '现金类' })
  expect(listed.item.value).toMatchObject({ custom_asset_category: '现金类', custom_risk_level: '中风险' })

  // "未设置" removes the user's choice, so that the catalogue's class is shown at once.
  let finish = () => {}
  respond = () => new Promise((resolve) => (finish = () => resolve(new Response('{}'))))
  const unset = listed.edits.changeAttribute('asset_category', '')
  await answerDialog(true)
  expect(listed.item.value).toMatchObject({
    custom_asset_category: '股票类',
    asset_category_override: null,
  })
  finish()
  await unset
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '' })
  respond = () => new Response('{}')

  const reset = listed.edits.resetAttribute('asset_category')
  await answerDialog(true)
  await reset
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '' })

  const own = await open(deposit)
  await own.edits.changeAttribute('asset_category', '现金类')
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '现金类', custom_risk_level: '低风险' })
  expect(own.item.value?.custom_risk_level).toBe('低风险')
})

test('automatic recording needs a dividend mode, and is switched off with it', async () => {
  const { item, edits } = await open(fund)
  await edits.changeDividendMode(null)
  expect(sent.pop()?.body).toEqual({ dividend_mode: null, dividend_auto_record: false })
  expect(item.value?.dividend_auto_record).toBe(false)

  const turnOn = edits.setAutoRecord(true)
  await flushPromises()
  expect(openLayers.dialogs[0]?.title).toBe('请先设置分红方式')
  await answerDialog(true)
  await turnOn
  expect(sent).toEqual([])
})
