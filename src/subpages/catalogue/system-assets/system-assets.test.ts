import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAsset } from '@/api/assets'
import { searchInstruments } from '@/api/catalogue'
import { createPortfolio } from '@/api/portfolios'
import { hideToast, openLayers } from '@/platform/dialogs'
import { httpRequest } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import SystemAssets from './system-assets.vue'

let backend: LocalBackend
let page: VueWrapper
const track = vi.spyOn(analytics, 'track')

beforeEach(async () => {
  setActivePinia(createPinia())
  expectConsole('[Write]', '[toast:error]')
  track.mockClear()
  backend = startLocalBackend()
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  hideToast()
  backend.end()
  vi.useRealTimers()
})

const simulateFaults = (rules: string) =>
  httpRequest({ url: 'http://127.0.0.1:8000/api/v1/local/bad-days', method: 'POST', data: { rules } })
const settle = async () => {
  for (let round = 0; round < 10; round++) await flushPromises()
}

async function addGold(portfolio_id: string) {
  const [gold] = await call(searchInstruments, { keyword: 'AU9999' })
  const { id: system_asset_id, name, code, type } = gold!
  const body = { portfolio_id, system_asset_id, name, code, type, is_custom: false as const, quantity: 1 }
  return call(createAsset, { body })
}

async function open(query: string) {
  page = await openPage(`subpages/portfolio/system-assets/system-assets?${query}`, SystemAssets)
  await settle()
}

async function search(keyword: string) {
  const field = page.get('input[type=search]')
  await field.setValue(keyword)
  await field.trigger('keydown', { key: 'Enter' })
  await settle()
}

test('shows how often an asset is held, also if it was added meanwhile', async () => {
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  const other = await call(createPortfolio, { body: { name: '教育' } })
  await addGold(id)
  await addGold(other.id)
  await open(`portfolioId=${id}`)
  await search('AU9999')
  expect(page.text()).toContain('已添加1 次')
  await addGold(id)
  await settle()
  expect(page.text()).toContain('已添加2 次')
  page.unmount()

  await open('from=recurring')
  await search('AU9999')
  expect(page.text()).toContain('已添加3 次')
  await press('再次添加')
  await vi.waitFor(() => expect(openLayers.dialogs[0]?.content).toContain('（「养老」×2、「教育」×1）'))
  await press('去已有资产')
  await settle()
  expect(currentLocation().query).toMatchObject({ mode: 'existing', searchCode: 'AU9999' })
})

test("asks before a plan adds a held asset again, also if the user's holdings load slowly", async () => {
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  await addGold(id)
  await simulateFaults('slow 300 /assets/$')
  await open('from=recurring')
  await search('AU9999')
  await press('添加')
  expect(openLayers.loading).toBeDefined()
  await vi.waitFor(() => expect(openLayers.dialogs[0]?.title).toContain('已有 1 条'))
  await press('去已有资产')
})

test('masks the portfolios that hold an asset if names are masked', async () => {
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  await addGold(id)
  Object.assign(useUserStore(), { userHideAssets: true, userHideName: true })
  await open('from=recurring')
  await search('AU9999')
  await press('再次添加')
  await vi.waitFor(() => expect(openLayers.dialogs[0]?.content).toContain('（「养*」×1）'))
  await press('去已有资产')
})

test("doesn't show a failed search as an empty catalogue", async () => {
  await open('')
  await simulateFaults('fail 400 /assets/system/list')
  await search('AU9999')
  expect(page.text()).toContain('加载失败，请检查网络后重试')
  expect(page.text()).not.toContain('未找到')
  await simulateFaults('')
  await press('重新加载')
  await settle()
  expect(page.text()).toContain('黄金')
})

test('sends a request for a missing asset once, and then only closes its own form', async () => {
  await open('')
  await search('没有这只')
  vi.useFakeTimers()
  const form = () => document.querySelector('[role=dialog]')?.textContent
  const countSubmissions = () => track.mock.calls.filter(([event]) => event === 'feedback_submit').length
  async function fill() {
    for (const name of ['请选择市场', '港股', '请选择资产类型', '基金']) await press(name)
  }
  async function send(taps = 1) {
    const button = [...document.querySelectorAll('button')].find((one) => one.textContent === '提交反馈')
    for (let tap = 0; tap < taps; tap++) button?.click()
    await settle()
    return [countSubmissions(), openLayers.toast?.title]
  }

  await press('反馈收录')
  expect(await send()).toEqual([0, '请选择市场'])
  await fill()
  await simulateFaults('fail 422 /feedback/')
  expect(await send()).toEqual([0, '服务暂时不可用，请稍后重试'])
  await simulateFaults('')
  expect(await send(5)).toEqual([1, '反馈已提交'])

  await vi.advanceTimersByTimeAsync(5000)
  expect(form()).toBeUndefined()

  await press('反馈收录')
  expect(form()).toContain('请选择市场')
  await fill()
  expect(await send()).toEqual([2, '反馈已提交'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(form()).toBeUndefined()
})
