import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, shallowRef } from 'vue'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import MoneySourceField from './money-source-field.vue'
import { useMoneySource } from './useMoneySource'

const holding = (id: string, amount = 100) => ({ id, name: id, portfolio_id: 'p', is_custom: true, amount })
const fund = { id: 'fund', portfolio_id: 'p', original_currency: 'CNY', linked_asset_id: '活期备用' }
const account = { id: 'purse', currency: 'CNY', enabled: true, balance: 500 }

let isUp = true
let purse = account
/** Delays the responses with the holdings and with a new cash account. */
let gate: Promise<void> | undefined
const trade = shallowRef<Partial<typeof fund>>(fund)
let money: ReturnType<typeof useMoneySource>
const place = defineComponent(() => {
  money = useMoneySource(() => trade.value)
  return () =>
    h(MoneySourceField, {
      modelValue: money.source.value,
      'onUpdate:modelValue': (source) => (money.source.value = source),
      asset: trade.value,
      type: 'buy',
      cashAccount: money.cashAccount.value,
    })
})

beforeEach(() => {
  expectConsole('[pnlColor]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  isUp = true
  purse = account
  gate = undefined
  trade.value = fund
  setTransport(async (request) => {
    if (request.url.includes('ensure=true')) return gate!.then(() => Response.json([account]))
    if (request.url.includes('/cash/accounts')) return Response.json([purse])
    if (request.url.includes('/cash/settings')) return Response.json({ link_mode: 'auto' })
    if (!isUp) return Response.json({}, { status: 400 })
    await gate
    return Response.json([holding('活期备用'), holding('公积金'), holding('透支', -5)])
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

const open = () => openPage('subpages/transaction/record/record?assetId=a', place)
const row = () => document.querySelector('.money-source-field .value')?.textContent?.trim()
const sheet = () => document.querySelector('.picker')?.textContent ?? ''
const buttonOf = (text: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('.picker button')].find((one) =>
    one.textContent?.includes(text),
  )

test('shows the default until the user chooses, even if its name arrives late', async () => {
  let arrive = () => {}
  gate = new Promise((resolve) => (arrive = resolve))
  const app = await open()
  expect([money.source.value, row()]).toEqual([{ kind: 'asset', id: '活期备用' }, '加载中...'])
  await press('清除')
  arrive()
  await flushPromises()
  expect([money.source.value, row()]).toEqual([{ kind: 'none' }, '选择资金账户（可选）'])

  await press('选择资金账户')
  expect([buttonOf('活期备用')?.disabled, buttonOf('透支')?.disabled]).toEqual([false, true])
  await press('公积金')
  expect(row()).toContain('公积金')
  await press('公积金')
  await press('现金账户')
  expect([money.source.value, row()]).toEqual([
    { kind: 'cash', id: 'purse' },
    expect.stringContaining('现金账户'),
  ])

  // The other holding has no default, and no account in its currency is linked.
  trade.value = { ...fund, original_currency: 'USD', linked_asset_id: undefined }
  await flushPromises()
  expect(money.source.value).toEqual({ kind: 'unset' })
  app.unmount()
})

test("keeps the user's later choice if creating the cash account takes long", async () => {
  let arrive = () => {}
  purse = { ...account, id: '' }
  const app = await open()
  await press('活期备用')
  gate = new Promise((resolve) => (arrive = resolve))
  await press('现金账户')
  await press('公积金')
  arrive()
  await flushPromises()
  expect(money.source.value).toEqual({ kind: 'asset', id: '公积金' })
  app.unmount()
})

test("says that the list couldn't be loaded, and keeps one that was", async () => {
  isUp = false
  const app = await open()
  expect(row()).toBe('加载失败')
  await press('加载失败')
  expect(sheet()).toContain('加载失败')
  expect(sheet()).not.toContain('暂无可关联')

  isUp = true
  await press('重新加载')
  expect(sheet()).toContain('活期备用')

  isUp = false
  await press('现金账户')
  await press('现金账户')
  expect(sheet()).toContain('活期备用')
  useUserStore().logout()
  await flushPromises()
  expect(document.body.textContent).not.toContain('活期备用')
  app.unmount()
})

test('a tap on the arrow or the label opens the list, too', async () => {
  const app = await open()
  const tap = async (part: string) => {
    document
      .querySelector(`.money-source-field ${part}`)!
      .dispatchEvent(new Event('click', { bubbles: true }))
    await flushPromises()
  }
  await press('清除')
  expect(sheet()).toBe('')
  await tap('.chevron')
  await press('公积金')
  expect(sheet()).toBe('')
  await tap('.label span')
  expect(sheet()).toContain('公积金')
  app.unmount()
})
