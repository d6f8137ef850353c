import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getMe } from '@/api/account'
import { setTransport } from '@/platform/http'
import { writeItem } from '@/platform/storage'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage, press } from '../../../tests/openPage'
import { breakConnectionAfterSave, closeApp, openApp, respond, settle } from '../../../tests/signedInApp'
import EditProfile from './edit-profile.vue'

let page: VueWrapper
const changeElsewhere = (nick_name: string, bio: string) =>
  request({ url: '/auth/me', method: 'PUT', data: { nick_name, bio, avatar_url: '' } })
const profile = async () => {
  const { nick_name, bio } = (await call(getMe))!
  return [nick_name, bio]
}
const type = (label: string, text: string) => page.get(`input[placeholder="${label}"]`).setValue(text)

beforeEach(async () => {
  await openApp('2026-03-04')
  await changeElsewhere('甲', '')
  useUserStore().setUserInfo((await call(getMe))!)
  page = await openPage('subpages/my/edit-profile/edit-profile', EditProfile)
  await settle(1000)
})
afterEach(() => {
  page.unmount()
  closeApp()
})

test("keeps another device's newest change after a conflict", async () => {
  await type('请输入昵称', '乙')
  await changeElsewhere('甲', '早')
  let isElsewhere = false
  setTransport(async (sent) => {
    if (sent.method === 'GET' || isElsewhere) return respond(sent)
    isElsewhere = true
    await changeElsewhere('甲', '晚')
    return respond(sent)
  })
  await press('保存修改')
  await settle(3000)
  expect(await profile()).toEqual(['乙', '晚'])
})

test('saves a name that is changed back after a lost response', async () => {
  await type('请输入昵称', '乙')
  await breakConnectionAfterSave(() => press('保存修改'))
  expect(await profile()).toEqual(['乙', ''])
  await type('请输入昵称', '甲')
  await press('保存修改')
  await settle(3000)
  expect(await profile()).toEqual(['甲', ''])
})

test('notices when it opens that the session has expired', async () => {
  page.unmount()
  writeItem('auth_token', 'expired')
  page = await openPage('subpages/my/edit-profile/edit-profile', EditProfile)
  await settle()
  expect(useUserStore().isLoggedIn).toBe(false)
})
