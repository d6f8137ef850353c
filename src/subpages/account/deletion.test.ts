import { afterEach, beforeEach, expect, test } from 'vitest'
import { sendOtp } from '@/api/account'
import { openLayers } from '@/platform/dialogs'
import { storageKeys, writeItem } from '@/platform/storage'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { expectConsole } from '../../../tests/expectConsole'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import { closeApp, network, openApp, settle } from '../../../tests/signedInApp'
import DeleteAccount from './delete-account.vue'

beforeEach(async () => {
  expectConsole('[storage]')
  await openApp('2026-12-22')
})
afterEach(closeApp)

test("treats a deletion whose response was lost as successful, and removes the user's data", async () => {
  const { id, phone = '' } = useUserStore().userInfo!
  writeItem(`home_tools_config::${id}`, {})
  writeItem('home_tools_config::another', {})
  await call(sendOtp, { body: { receiver: phone, purpose: 'delete_account' } })
  const page = await openPage('subpages/my/delete-account/delete-account', DeleteAccount)
  await settle()
  await page.get('[name="code"]').setValue('123456')
  await press('我已知晓注销后果')

  network.fault = (path) => (path === '/auth/me/delete' ? 'lost' : undefined)
  await page.get('form').trigger('submit')
  openLayers.dialogs[0]!.close({ confirm: true, content: '' })
  await settle(1000)
  expect(openLayers.toast?.title).toBe('账户已注销')
  await settle(2000)
  expect(currentLocation().path).toBe('pages/login/login')
  expect(storageKeys().filter((key) => key.includes('::'))).toEqual(['home_tools_config::another'])
  page.unmount()
})
