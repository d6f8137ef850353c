import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { press } from '../../../tests/openPage'
import RecurringGenerate from './recurring-generate.vue'

let backend: LocalBackend
beforeEach(() => {
  setActivePinia(createPinia())
  backend = startLocalBackend({ today: '2026-12-22' })
})
afterEach(() => backend.end())

test('a sheet that was closed and opened again ignores the request of before', async () => {
  let respond = (_: Response) => {}
  setTransport(() => new Promise((resolve) => (respond = resolve)))
  useUserStore().setAuth('token', { id: 'me' })
  const sheet = mount(RecurringGenerate, { props: { assetId: 'a', feeRate: null } })
  sheet.vm.open()
  await flushPromises()
  const amount = document.querySelector<HTMLInputElement>('[aria-label="每期金额"] input')!
  amount.value = '800'
  amount.dispatchEvent(new Event('input'))
  await press('生成并填入')
  sheet.vm.close()
  sheet.vm.open()
  await flushPromises()
  respond(Response.json({ items: [{ tx_date: '2026-12-21' }], summary: { total: 1, skipped_count: 0 } }))
  await flushPromises()
  expect(sheet.emitted('generated')).toBeUndefined()
  expect(document.body.textContent).toContain('生成并填入')
  sheet.unmount()
})

test('restores the last rule for its user only', async () => {
  const user = useUserStore()
  const signIn = async (phone: string) => {
    const { access_token, user: profile } = await backend.signIn(phone)
    user.setAuth(access_token, profile)
  }
  await signIn('13900000001')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const fund = {
    portfolio_id,
    system_asset_id: 'a-980101-otc',
    name: '',
    code: '',
    type: 'fund',
    is_custom: false,
  } as const
  const { id: assetId } = await call(createAsset, { body: fund })
  const sheet = mount(RecurringGenerate, { props: { assetId, feeRate: null } })
  const amount = () => document.querySelector<HTMLInputElement>('[aria-label="每期金额"] input')!
  const reopenedAmount = async () => {
    sheet.vm.open()
    await flushPromises()
    return amount().value
  }

  expect(await reopenedAmount()).toBe('')
  amount().value = '800'
  amount().dispatchEvent(new Event('input'))
  await press('生成并填入')
  await vi.waitFor(() => expect(sheet.emitted('generated')).toHaveLength(1))
  await signIn('13900000002')
  expect(await reopenedAmount()).toBe('')
  await signIn('13900000001')
  expect(await reopenedAmount()).toBe('800')
  sheet.unmount()
})
