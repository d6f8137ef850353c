import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { useDrawerEdits } from './useDrawerEdits'
import { useShownHolding } from './useShownHolding'

let sent: { path: string; body: unknown }[]
let answer: () => Response | Promise<Response>
beforeEach(() => {
  setActivePinia(createPinia())
  sent = []
  answer = () => new Response('{}')
  setTransport(async (request) => {
    sent.push({ path: request.url.replace(/.*(?=\/assets)/, ''), body: await request.json() })
    return answer()
  })
})
afterEach(() => setTransport())

const fund = {
  id: 'a',
  system_asset_id: 's',
  custom_asset_category: '权益类',
  custom_risk_level: '中风险',
  system_asset_category: '股票类',
  dividend_mode: 'cash',
  dividend_auto_record: true,
  priceAnchors: [],
} as unknown as AssetDrawerItem
const deposit = { id: 'd', is_custom: true, priceAnchors: [] } as unknown as AssetDrawerItem

function open(item: AssetDrawerItem) {
  const onChange = vi.fn()
  const holding = useShownHolding(onChange)
  holding.item.value = item
  return { ...holding, edits: useDrawerEdits(holding), onChange }
}

async function answerDialog(confirm: boolean) {
  await flushPromises()
  openLayers.dialogs[0]?.close({ confirm, content: '' })
}

test('an answer that comes after another holding was opened changes neither the other nor its list', async () => {
  let finish = () => {}
  answer = () => new Promise((resolve) => (finish = () => resolve(new Response('{}'))))
  const { item, isSaving, edits, onChange } = open(fund)
  const saved = edits.saveAlias('定投')
  await flushPromises()
  expect(isSaving.value).toBe(true)
  item.value = deposit
  expect(isSaving.value).toBe(false)
  finish()
  await saved
  expect(sent).toEqual([{ path: '/assets/a', body: { alias: '定投' } }])
  expect(item.value).toEqual(deposit)
  expect(onChange).not.toHaveBeenCalled()
})

test('a question answered after another holding was opened writes nothing', async () => {
  const { item, edits } = open(fund)
  const change = edits.changeAttribute('risk_level', '高风险')
  item.value = { ...fund, id: 'b' }
  await answerDialog(true)
  await change
  expect(sent).toEqual([])
})

test('a refused edit leaves the record, and tells the reason', async () => {
  answer = () => new Response('{"detail":"别名太长"}', { status: 422 })
  const { item, isSaving, edits } = open(fund)
  expect(await edits.saveAlias('定投')).toBe(false)
  expect([item.value, isSaving.value, openLayers.toast?.title]).toEqual([fund, false, '别名太长'])
})

test('attributes: an older name is no change, a class brings its risk only to a custom holding', async () => {
  const listed = open(fund)
  await listed.edits.changeAttribute('asset_category', '股票类')
  expect(sent).toEqual([])

  const change = listed.edits.changeAttribute('asset_category', '现金类')
  await answerDialog(true)
  await change
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '现金类' })
  expect(listed.item.value).toMatchObject({ asset_category_override: '现金类', custom_risk_level: '中风险' })

  const reset = listed.edits.resetAttribute('asset_category')
  await answerDialog(true)
  await reset
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '' })
  expect(listed.item.value).toMatchObject({ custom_asset_category: '股票类', asset_category_override: null })

  const own = open(deposit)
  await own.edits.changeAttribute('asset_category', '现金类')
  expect(sent.pop()?.body).toEqual({ custom_asset_category: '现金类', custom_risk_level: '低风险' })
  expect(own.item.value?.custom_risk_level).toBe('低风险')
})

test('automatic booking needs a dividend mode, and ends with it', async () => {
  const { item, edits } = open(fund)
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
