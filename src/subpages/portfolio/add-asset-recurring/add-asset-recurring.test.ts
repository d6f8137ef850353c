import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { getAssets } from '@/records/assets'
import { getPlans } from '@/records/plans'
import { createPortfolio } from '@/records/portfolios'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import AddAssetRecurring from './add-asset-recurring.vue'

let backend: LocalBackend
let page: VueWrapper
/** Plans don't reach the service. */
let isCutOff: boolean

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date('2026-03-04T12:00:00+08:00') })
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  setActivePinia(createPinia())
  backend = startLocalBackend({ today: '2026-03-04' })
  isCutOff = false
  setTransport(async (request) => {
    if (isCutOff && request.method === 'POST' && request.url.includes('/recurring-plans/'))
      return Response.json({ detail: '计划服务维护中' }, { status: 503 })
    return backend.answer(request)
  })
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
})
afterEach(() => {
  page.unmount()
  useUserStore().logout()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  hideToast()
  backend.end()
  vi.useRealTimers()
})

const settle = async (ms = 0) => {
  for (let turn = 0; turn < 10; turn++) await vi.advanceTimersByTimeAsync(ms / 10)
  await flushPromises()
}
async function open() {
  const query = 'systemAssetId=a-980101-otc&name=指数联接&code=980101&type=fund'
  page = await openPage(
    `subpages/portfolio/add-asset-recurring/add-asset-recurring?${query}`,
    AddAssetRecurring,
  )
  await settle()
  await page.get('[role=group][aria-label="金额"] input').setValue('500')
}

test('without a portfolio nothing is added', async () => {
  await open()
  await press('保存')
  await settle()
  expect(openLayers.toast?.title).toBe('请先选择或创建所属组合')
  expect(await call(getAssets)).toEqual([])
})

test('an asset whose plan could not be saved is added once, and the next try is for that one', async () => {
  await call(createPortfolio, { body: { name: '养老' } })
  await open()
  isCutOff = true
  await press('保存')
  await settle(5000)
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  expect(await call(getAssets)).toHaveLength(1)
  expect(await call(getPlans, {})).toEqual([])
  expect(page.get('.portfolio').attributes('disabled')).toBeDefined()

  isCutOff = false
  await press('保存')
  await settle(200)
  const [asset, ...others] = await call(getAssets)
  expect(others).toEqual([])
  expect(await call(getPlans, {})).toMatchObject([{ asset_id: asset!.id, amount: 500, type: 'buy' }])
})
