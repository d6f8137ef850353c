import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { SignInResponse, UserProfile, UserStats } from '../../src/api/account'
import type { CashSummary } from '../../src/api/cash'
import type { Notification } from '../../src/api/messages'
import { openStore } from '../storage/store'
import { ask, bindPhone, closeBackend, openBackend, send, sendCode, signIn } from '../testBackend'
import { samplePhone } from './users'

afterEach(closeBackend)

const own = '13900000001'
const code = '123456'
const fetchProfile = () => ask<UserProfile>('GET', '/auth/me')
const total = async () => (await ask<{ totalAssets: number }>('GET', '/assets/home-stats')).totalAssets

test('reveals that a number belongs to another account only after its code, and can then merge both ledgers', async () => {
  // Two debts are due tomorrow.
  openBackend({ sampleAccount: true, today: '2026-12-19' })
  await signIn(samplePhone)
  const notificationTexts = async () => {
    const { data } = await ask<{ data: { list: Notification[] } }>('GET', '/notifications/')
    return data.list.map(({ content }) => content).sort()
  }
  const usageDays = async () => (await ask<UserStats>('GET', '/auth/me/stats')).usageDays
  const theirNews = await notificationTexts()
  const theirDays = await usageDays()
  const theirs = await total()
  const { accounts: theirCash } = await ask<CashSummary>('GET', '/cash/summary')

  await signIn(own)
  await ask('GET', '/cash/accounts?ensure=true')
  await ask('POST', '/cash/entries', { currency: 'CNY', entry_type: 'deposit', amount: 1000 })
  await bindPhone(samplePhone, {}, 400)
  await sendCode(samplePhone)
  await bindPhone(samplePhone, { code: '000000' }, 400)
  await bindPhone(samplePhone, {}, 409)
  expect(await total()).toBe(1000)

  await bindPhone(samplePhone, { merge_strategy: 'merge' })
  expect(await total()).toBeCloseTo(theirs + 1000, 2)
  const { accounts } = await ask<CashSummary>('GET', '/cash/summary')
  expect(accounts.map(({ currency }) => currency).sort()).toEqual(
    theirCash.map(({ currency }) => currency).sort(),
  )
  expect(await notificationTexts()).toEqual(theirNews)
  expect(await usageDays()).toBe(theirDays)
  const { id } = await fetchProfile()

  // The number now belongs to the merged account; the replaced number gets a new account.
  await signIn(samplePhone)
  expect((await fetchProfile()).id).toBe(id)
  await signIn(own)
  expect((await fetchProfile()).id).not.toBe(id)
})

test("the previous owner of a number can't sign in to any ledger with a password, address or provider", async () => {
  openBackend()
  const number = '13900000002'
  const theirEmail = 'ben@example.com'
  const password = 'correct horse'
  const signInBy = async (path: string, body: object) => {
    const { response } = await send('POST', `/auth/login/${path}`, body)
    return (response as Partial<SignInResponse>).user?.id
  }
  await signIn(number)
  await sendCode(theirEmail)
  await ask('POST', '/auth/bind/email', { email: theirEmail, code })
  await ask('POST', '/auth/bind/wechat', { code: 'simulated-wechat-1' })
  await ask('POST', '/auth/bind/apple', { identity_token: 'simulated-apple-1' })
  await sendCode(number)
  await ask('POST', '/auth/password/set', { identity: number, code, password })

  // After somebody else has bound the number, merging moves it to this account.
  await signIn(own)
  await sendCode(number)
  await bindPhone(number, { merge_strategy: 'merge' })
  const { id, ...kept } = await fetchProfile()
  expect(kept).toMatchObject({ phone: number, email: '', open_id: '', apple_id: '', has_password: false })
  expect(await signInBy('password', { identity: number, password })).toBeUndefined()
  expect(await signInBy('password', { identity: theirEmail, password })).toBeUndefined()
  expect(await signInBy('wechat', { code: 'simulated-wechat-1' })).not.toBe(id)
  expect(await signInBy('apple', { identity_token: 'simulated-apple-1' })).not.toBe(id)
  await signIn(theirEmail)
  expect((await fetchProfile()).id).not.toBe(id)
  await signIn(number)
  expect((await fetchProfile()).id).toBe(id)
})

test("binding one's own number is no conflict, and no strategy changes the account", async () => {
  openBackend()
  await signIn(own)
  await ask('POST', '/portfolios/', { name: '养老' })
  for (const merge_strategy of [undefined, 'merge', 'overwrite']) await bindPhone(own, { merge_strategy })
  expect(await ask('GET', '/portfolios/')).toHaveLength(1)
})

test('overwriting an account deletes it and its sessions', async () => {
  openBackend()
  const email = 'ann@example.com'
  await signIn(email)
  await ask('POST', '/portfolios/', { name: '养老' })
  await signIn(own)
  await sendCode(email)
  await ask('POST', '/auth/bind/email', { email, code, merge_strategy: 'overwrite' })
  expect([await fetchProfile(), await ask('GET', '/portfolios/')]).toMatchObject([{ phone: own, email }, []])
})

test('the account determines how its deletion is confirmed, and deletion removes all data', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-gone-'))
  const file = join(folder, 'app.db')
  openBackend({ file })
  const remove = (body: object) => send('POST', '/auth/me/delete', { verification_type: 'none', ...body })

  await signIn('ann@example.com')
  expect((await remove({})).status).toBe(400)
  await sendCode('ann@example.com', 'delete_account')
  expect((await remove({ code })).status).toBe(200)

  await signIn(own)
  await sendCode(own)
  await ask('POST', '/auth/password/set', { identity: own, code, password: 'correct horse' })
  await ask('POST', '/portfolios/', { name: '养老' })
  await sendCode(own, 'delete_account')
  expect((await remove({ code })).status).toBe(400)
  expect(await remove({ password: 'wrong' })).toEqual({ status: 400, response: { detail: '密码错误' } })
  const { id } = await fetchProfile()
  expect((await remove({ password: 'correct horse' })).status).toBe(200)
  expect((await send('GET', '/auth/me')).status).toBe(401)
  for (const each of [file, `${file}-wal`]) expect(readFileSync(each, 'latin1')).not.toContain(own)

  const store = openStore(file)
  expect(store.all(id)).toEqual([])
  expect(store.ownerOf('identities', `phone:${own}`)).toBeUndefined()
  store.close()
  rmSync(folder, { recursive: true })
})
