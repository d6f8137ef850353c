import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { createAsset, getAsset, type Asset } from '@/api/assets'
import { getFeedbackList } from '@/api/feedback'
import { createPortfolio } from '@/api/portfolios'
import { httpRequest } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import { useAssetDetailDrawer } from '../useAssetDetailDrawer'
import AssetDetailDrawer from './asset-detail-drawer.vue'

let backend: LocalBackend
let page: VueWrapper
let openAssetDetail: ReturnType<typeof useAssetDetailDrawer>['openAssetDetail']
let deposit: Asset
let car: Asset

const host = defineComponent({
  setup() {
    const { assetDetailDrawer, ...drawer } = useAssetDetailDrawer()
    openAssetDetail = drawer.openAssetDetail
    return () => h(AssetDetailDrawer, { ref: assetDetailDrawer })
  },
})
const settle = async () => {
  for (let round = 0; round < 20; round++) await flushPromises()
}
const drawer = () => document.querySelector('.asset-detail-drawer')?.textContent ?? ''
const simulateFaults = (rules: string) =>
  httpRequest({ url: 'http://127.0.0.1:8000/api/v1/local/bad-days', method: 'POST', data: { rules } })

beforeEach(async () => {
  setActivePinia(createPinia())
  backend = startLocalBackend({ today: '2026-03-02' })
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  const { id } = await call(createPortfolio, { body: { name: '家底' } })
  const add = (name: string, more = {}) =>
    call(createAsset, {
      body: { name, portfolio_id: id, is_custom: true, original_amount: 36_500, amount: 36_500, ...more },
    })
  const interest = { interest_enabled: true, annual_rate: 0.02, interest_days_basis: 365 }
  deposit = await add('三年存款', { ...interest, custom_start_date: '2026-02-20' })
  car = await add('旧车')
  page = await openPage('subpages/portfolio/detail/detail?id=p', host)
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  backend.end()
})

test("after quick taps shows the last holding, opened by id or with the page's record", async () => {
  openAssetDetail(deposit.id)
  openAssetDetail(car)
  await flushPromises()
  expect(drawer()).toContain('旧车')
  openAssetDetail(deposit.id)
  await settle()
  expect(drawer()).toMatch(/三年存款.*累计利息.*本金变动/)
  expect(drawer()).not.toContain('旧车')
})

test('shows no section while loading that the loaded holding lacks', async () => {
  openAssetDetail({ ...car, ratioStr: '12.5%' })
  await nextTick()
  const rows = () => [...document.querySelectorAll('.asset-detail-drawer .drawer-row')].length
  const first = rows()
  expect(drawer()).toContain('旧车')
  await settle()
  expect(rows()).toBe(first)
})

test("offers a retry for data that couldn't be loaded, instead of showing it as empty", async () => {
  await simulateFaults('fail 500 /assets/*')
  openAssetDetail(deposit.id)
  await settle()
  expect(drawer()).toMatch(/加载失败.*重新加载/)
  await simulateFaults('fail 500 /assets/*/principal-changes, fail 500 /assets/*/interest-detail')
  await press('重新加载')
  await settle()
  expect(drawer()).toMatch(/三年存款.*本金变动未能读取/)

  await press('查看利息明细')
  await settle()
  expect(document.body.textContent).not.toContain('起息日至今日累计')
  await simulateFaults('')
  // Retrying one query also retries the other.
  await press('本金变动未能读取')
  await settle()
  expect(document.body.textContent).toMatch(/起息日至今日累计 \+22\.00/)
  expect(drawer()).toMatch(/当前本金\s*36,500\.00/)
})

test('shows changes that were saved in the drawer', async () => {
  openAssetDetail(deposit)
  await settle()
  await press('未设置')
  await press('高风险')
  await settle()
  expect(drawer()).toMatch(/风险等级\s*高风险/)
  expect(await call(getAsset, { id: deposit.id })).toMatchObject({ custom_risk_level: '高风险' })
})

test('reports a wrong price in the currency in which the drawer shows it', async () => {
  const { id } = await call(createAsset, {
    body: { portfolio_id: car.portfolio_id, system_asset_id: 'us-lksp', quantity: 2 } as never,
  })
  openAssetDetail(id)
  await settle()
  const [shown, price] = /最新价格\s*(\$([\d.]+))/.exec(drawer())!.slice(1)
  await press('最新价格说明')
  await settle()
  expect(document.body.textContent).toContain(`当前价格信息云雀机器人LKSP${shown}`)
  await press('请选择问题类型')
  await press('净值不准确')
  await press('提交反馈')
  await settle()
  const [report] = await call(getFeedbackList, {})
  expect(report?.content).toContain(`当前显示净值：${Number(price)}\n币种：USD\n`)
})
