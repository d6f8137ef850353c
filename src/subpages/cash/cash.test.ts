import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import {
  createCashEntry,
  getCashAccounts,
  getCashSettings,
  updateCashInterest,
  updateCashSettings,
} from '@/api/cash'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import {
  breakConnectionAfterSave,
  closeApp,
  network,
  openApp,
  respond,
  settle,
} from '../../../tests/signedInApp'
import Account from './account/account.vue'
import Settings from './settings/settings.vue'

let page: VueWrapper

beforeEach(async () => {
  await openApp('2026-03-04')
  await call(getCashAccounts, { ensure: true })
})
afterEach(() => {
  page.unmount()
  closeApp()
})

const deposit = (amount: number) =>
  call(createCashEntry, { body: { currency: 'CNY', entry_type: 'deposit', amount, remark: '' } })
async function open() {
  page = await openPage('subpages/cash/account', Account)
  await settle(5000)
}
const balance = () => page.get('.hero-figure').text()

test('shows all entries of a month with more than two hundred, with a retry', async () => {
  await Promise.all(Array.from({ length: 201 }, () => deposit(1)))
  network.fault = (path) => (path.endsWith('/entries') ? 'lost' : undefined)
  await open()
  expect(page.text()).toContain('这个月的流水没有读到')
  network.fault = () => undefined
  await press('这个月的流水没有读到')
  await settle()
  expect([page.findAll('.entry-row').length, balance()]).toEqual([201, '201.00'])
}, 30_000)

test("doesn't show entries that couldn't be loaded as empty", async () => {
  network.fault = (path) => (path.endsWith('/months') ? 'lost' : undefined)
  await open()
  expect(page.text()).toContain('加载失败')
  expect(page.text()).not.toContain('还没有流水')
})

test('saves a deposit whose response was lost once, and a second equal one as another', async () => {
  await open()
  for (const total of ['100.00', '200.00']) {
    await page.get('.actions button').trigger('click')
    await settle()
    document.querySelector<HTMLInputElement>('[role=dialog] input')!.value = '100'
    document.querySelector('[role=dialog] input')!.dispatchEvent(new Event('input'))
    let losses = 4
    network.fault = (path, method) =>
      path === '/cash/entries' && method === 'POST' && losses-- > 0 ? 'lost' : undefined
    await press('确认存入')
    await settle(30_000)
    expect(openLayers.dialogs.at(-1)?.title).toBe('还没有等到结果')
    openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
    await settle(5000)
    expect(balance()).toBe(total)
  }
})

test('says whether a corrected balance changed, also if another device changed it meanwhile', async () => {
  await deposit(100)
  await open()
  const correctTo = async (amount: string) => {
    await press('调整余额')
    await settle()
    const field = document.querySelector<HTMLInputElement>('[role=dialog] input')!
    field.value = amount
    field.dispatchEvent(new Event('input'))
    // Another device changes the balance.
    await deposit(50)
    await press('确认调整余额')
    await settle(1000)
    return [openLayers.toast?.title, balance()]
  }
  expect(await correctTo('100')).toEqual(['已记录', '100.00'])
  expect(await correctTo('150')).toEqual(['余额没有变化', '150.00'])
})

test('says what a deletion leaves in an account whose balance of 0 the service omits', async () => {
  await deposit(100)
  await call(createCashEntry, { body: { currency: 'CNY', entry_type: 'withdraw', amount: 100, remark: '' } })
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.includes('/cash/accounts?')) return response
    return Response.json(JSON.parse((await response.text()).replace('"balance":0,', '')))
  })
  await open()
  page.findAll<HTMLElement>('.entry-row .cover').at(-1)!.element.click()
  await settle()
  openLayers.actionSheet!.close(0)
  await settle()
  expect(openLayers.dialogs.at(-1)?.content).toMatch(/这笔存入 ¥100.00.*变为 ¥-100.00/s)
})

test("settings can't be changed before they are loaded", async () => {
  await call(updateCashSettings, { body: { link_mode: 'auto', excluded_asset_ids: ['a'] } })
  network.fault = (path) => (path === '/cash/settings' ? 'lost' : undefined)
  page = await openPage('subpages/cash/settings', Settings)
  await settle(5000)
  expect([page.text().includes('加载失败'), page.findAll('[role=switch], [role=radio]').length]).toEqual([
    true,
    0,
  ])
  network.fault = () => undefined
  await press('重新加载')
  await settle()
  expect(page.text()).toContain('1 个')
  await press('例外资产')
  await settle()
  await press('保存')
  await settle()
  // A search that hides the holding doesn't deselect it.
  expect(await call(getCashSettings, {})).toMatchObject({ excluded_asset_ids: ['a'] })
})

test("after a lost response, saves an exception that is removed again, and keeps another device's", async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '家' } })
  const add = async (name: string) => {
    const body = { portfolio_id, is_custom: true, name, original_amount: 1000 }
    return (await call(createAsset, { body: body as never })).id
  }
  const id = await add('存折')
  const other = await add('金条')
  await call(updateCashSettings, { body: { link_mode: 'auto', excluded_asset_ids: [] } })
  const stored = async () => (await call(getCashSettings, {})).excluded_asset_ids
  page = await openPage('subpages/cash/settings', Settings)
  await settle()
  await press('例外资产')
  await settle()
  await press('存折')
  await breakConnectionAfterSave(() => press('保存'))
  expect(await stored()).toEqual([id])
  // Another device adds an exception.
  await call(updateCashSettings, { body: { excluded_asset_ids: [id, other] } })
  await press('存折')
  await press('保存')
  await settle()
  expect(await stored()).toEqual([other])
})

test('keeps the interest basis that another device sets while the rate is changed', async () => {
  const setInterest = (interest_days_basis: number) => {
    const body = { interest_enabled: true, annual_rate: 0.01, interest_days_basis }
    return call(updateCashInterest, { currency: 'CNY', body })
  }
  await setInterest(360)
  page = await openPage('subpages/cash/settings', Settings)
  await settle()
  await press('360天')
  await settle()
  const rate = document.querySelector<HTMLInputElement>('[role=dialog] input')!
  rate.value = '2'
  rate.dispatchEvent(new Event('input'))
  await setInterest(365)
  await press('保存')
  await settle(1000)
  const [account] = await call(getCashAccounts, {})
  expect(account).toMatchObject({ annual_rate: 0.02, interest_days_basis: 365 })
})
