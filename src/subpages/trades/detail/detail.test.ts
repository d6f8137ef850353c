import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset, getAsset, updateAsset, type Asset } from '@/api/assets'
import { searchInstruments } from '@/api/catalogue'
import { getDividendAnalysis } from '@/api/dividends'
import { getPriceOn } from '@/api/market'
import { createPortfolio } from '@/api/portfolios'
import { createTransaction, getTransaction, getTransactions, updateTransaction } from '@/api/trades'
import DatePicker from '@/components/controls/date-picker/date-picker.vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { buildTransactionPayload } from '@/services/trades/transactionPayload'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { formatAmount } from '@/utils/format'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import Detail from './detail.vue'

let backend: LocalBackend
let page: VueWrapper | undefined

beforeEach(async () => {
  setActivePinia(createPinia())
  backend = startLocalBackend({ today: '2026-03-04' })
  const { access_token, user } = await backend.signIn()
  useUserStore().setAuth(access_token, user)
})
afterEach(() => {
  page?.unmount()
  useUserStore().logout()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  backend.end()
})

/** Creates a holding of 100 units with one purchase. */
async function createHolding(code: string, change: object = {}): Promise<Asset> {
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  const [instrument] = await call(searchInstruments, { keyword: code })
  const { name, type } = instrument!
  const first = { add_mode: 'transaction', first_tx_date: '2026-02-02', first_tx_fee: 0 }
  const body = {
    portfolio_id: id,
    system_asset_id: instrument!.id,
    name,
    code,
    type,
    is_custom: false,
    ...first,
    first_tx_price: 6,
    first_tx_quantity: 100,
    ...change,
  }
  return call(createAsset, { body: body as never })
}

const settle = async () => {
  for (let round = 0; round < 30; round++) {
    await new Promise((resolve) => setTimeout(resolve, 5))
    await flushPromises()
  }
}
async function edit(id: string) {
  page = await openPage(`subpages/transaction/detail/detail?id=${id}`, Detail)
  await settle()
  await press('编辑')
  await settle()
}
const input = (name: string) => page!.get<HTMLInputElement>(`[role=group][aria-label="${name}"] input`)
const valueOf = (name: string) => input(name).element.value

test('corrects a Hong Kong Connect purchase in CNY, and includes the fee in its cost', async () => {
  const asset = await createHolding('09826', { is_hk_connect: true, first_tx_amount: 480 })
  const note = { hkConnect: true, hkTradeAmount: 480, hkFee: 12, price: 6, quantity: 100 }
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({ asset, type: 'buy', date: '2026-03-02', ...note }),
  })
  const before = (await call(getAsset, { id: asset.id })).position_cost!
  await edit(id)
  expect(['成交金额', '费用', '实际支出'].map(valueOf)).toEqual(['480.00', '12.00', '492.00'])

  await input('费用').setValue('20')
  await press('保存')
  await settle()
  expect(await call(getTransaction, { id })).toMatchObject({ amount: 500, fee: 20, quantity: 100 })
  expect((await call(getAsset, { id: asset.id })).position_cost! - before).toBeCloseTo(8, 1)
})

test('saves the typed amounts in CNY although another device has changed the exchange rate meanwhile', async () => {
  const asset = await createHolding('09826', { is_hk_connect: true, first_tx_amount: 480 })
  const note = { hkConnect: true, hkTradeAmount: 480, hkFee: 12, price: 6, quantity: 10 }
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({ asset, type: 'buy', date: '2026-03-02', ...note }),
  })
  await edit(id)
  await call(updateTransaction, { id, body: { quantity: 100, settlement_currency: 'CNY' } })
  await input('费用').setValue('20')
  await press('保存')
  await settle()
  expect(await call(getTransaction, { id })).toMatchObject({ amount: 500, fee: 20 })
})

test.each([
  ['a purchase', { type: 'buy', fee: 1, originalAmount: 151 }, {}],
  [
    'a reinvested dividend whose price has to be looked up',
    { type: 'dividend', dividendType: 'reinvest', originalAmount: 150 },
    { price: null, original_price: null },
  ],
] as const)(
  'a new remark for %s keeps the figures and the date that another device has corrected meanwhile',
  async (_, trade, omitted) => {
    const asset = await createHolding('980101')
    const { id } = await call(createTransaction, {
      body: buildTransactionPayload({ asset, date: '2026-03-02', price: 1.5, quantity: 100, ...trade }),
    })
    setTransport(async (request) => {
      const response = await backend.respond(request)
      if (!request.url.endsWith('/detail')) return response
      return Response.json({ ...((await response.json()) as object), ...omitted }, response)
    })
    await edit(id)
    const corrected = { quantity: 200, original_amount: 302, original_fee: 2 }
    await call(updateTransaction, { id, body: { ...corrected, date: '2026-03-03T00:00:00' } })
    await page!.get('input[placeholder="添加备注..."]').setValue('加仓')
    await press('保存')
    await settle()
    setTransport(backend.respond)
    const stored = { ...corrected, original_price: 1.5, date: '2026-03-03T00:00:00', remark: '加仓' }
    expect(await call(getTransaction, { id })).toMatchObject(stored)
  },
)

test.each<[string, boolean, string[]]>([
  ['on', true, ['90.00', '¥90.00', '¥81.00']],
  ['off', false, ['111.11', '¥100.00', '¥90.00']],
])('a taxed dividend stays what it was when Hong Kong Connect is switched %s', async (_, on, shown) => {
  const asset = await createHolding('09826', { is_hk_connect: !on, first_tx_amount: 480 })
  const paid = { date: '2026-03-02', dividendType: 'cash', exchangeRate: 0.9, hkConnect: !on } as const
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({
      asset: { ...asset, exchange_rate: 0.9 },
      type: 'dividend',
      ...paid,
      originalAmount: 100,
      dividendActualAmount: 90,
    }),
  })
  const before = [await call(getTransaction, { id }), await call(getDividendAnalysis)] as const
  await call(updateAsset, { id: asset.id, body: { is_hk_connect: on } })
  await edit(id)
  expect(valueOf('分红总额（应得）')).toBe(shown[0])
  await press('保存')
  await settle()
  const { gross_amount, original_amount, amount, settlement_currency } = before[0]
  expect(await call(getTransaction, { id })).toMatchObject({
    gross_amount,
    original_amount,
    amount,
    settlement_currency,
  })
  expect((await call(getDividendAnalysis)).total_earned).toBe(before[1].total_earned)
  for (const text of shown.slice(1)) expect(page!.text()).toContain(text)
})

test('a dividend stays what it was if the service marks only its holding as Hong Kong Connect', async () => {
  const asset = await createHolding('09826', { is_hk_connect: true, first_tx_amount: 480 })
  const paid = { date: '2026-03-02', dividendType: 'cash', exchangeRate: 0.9, hkConnect: true } as const
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({
      asset: { ...asset, exchange_rate: 0.9 },
      type: 'dividend',
      ...paid,
      originalAmount: 100,
      dividendActualAmount: 90,
    }),
  })
  const { gross_amount, amount } = await call(getTransaction, { id })
  setTransport(async (request) => {
    const response = await backend.respond(request)
    if (!request.url.endsWith('/detail')) return response
    return Response.json({ ...((await response.json()) as object), is_hk_connect: undefined })
  })
  await edit(id)
  await page!.get('input[placeholder="添加备注..."]').setValue('年报')
  await press('保存')
  await settle()
  expect(await call(getTransaction, { id })).toMatchObject({ gross_amount, amount, remark: '年报' })
})

test('warns about a corrected sale only if it exceeds the quantity without it', async () => {
  const asset = await createHolding('980101')
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({
      asset,
      type: 'sell',
      date: '2026-03-02',
      price: 6,
      quantity: 50,
      originalAmount: 300,
    }),
  })
  await edit(id)
  await input('卖出份额').setValue('60')
  await press('保存')
  await settle()
  expect(openLayers.dialogs).toEqual([])
  expect((await call(getAsset, { id: asset.id })).quantity).toBe(40)

  await press('编辑')
  await input('卖出份额').setValue('150')
  await press('保存')
  await settle()
  expect(openLayers.dialogs.at(-1)?.content).toMatch(/当前持有 100\.00 份，本次卖出 150 份，超出 50\.00 份/)
  openLayers.dialogs.at(-1)!.close({ confirm: false, content: '' })
  await settle()
  expect([valueOf('卖出份额'), (await call(getAsset, { id: asset.id })).quantity]).toEqual(['150', 40])
  expect(await call(getTransactions, { asset_id: asset.id })).toHaveLength(2)
})

test('changes a dividend to a reinvestment with the price of its date, and units that match its total', async () => {
  const asset = await createHolding('980201')
  const paid = { date: '2026-03-02', dividendType: 'cash', originalAmount: 20 } as const
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({ asset, type: 'dividend', ...paid }),
  })
  await edit(id)
  await input('分红总额（应得）').setValue('30')
  await page!.get('[role=radio]:last-child').trigger('click')
  await settle()
  const price = Number(valueOf('净值'))
  expect(price).toBeGreaterThan(0)
  expect(Number(valueOf('再投份额'))).toBeCloseTo(30 / price, 3)
  await press('保存')
  await settle()
  expect(await call(getTransaction, { id })).toMatchObject({ sub_type: 'reinvest', original_price: price })
  expect((await call(getDividendAnalysis)).total_earned).toBe(30)
  await press('编辑')
  expect(valueOf('分红总额')).toBe('30.00')

  // Changed to cash and to another date, it has no price, which the next change would use.
  await page!.get('[role=radio]:first-child').trigger('click')
  page!.findComponent(DatePicker).vm.$emit('update:modelValue', '2026-02-12')
  await press('保存')
  await settle()
  await press('编辑')
  await page!.get('[role=radio]:last-child').trigger('click')
  await settle()
  const { original_price } = await call(getPriceOn, { id: asset.id, date: '2026-02-12' })
  expect(Number(valueOf('净值'))).toBe(original_price)
})

test('shows the exchange rate of the new date if a transaction is moved', async () => {
  const asset = await createHolding('LKSP', { first_tx_price: 200 })
  const [{ id } = { id: '' }] = await call(getTransactions, { asset_id: asset.id })
  await edit(id)
  const before = page!.get('.exchange').text()
  page!.findComponent(DatePicker).vm.$emit('update:modelValue', '2026-02-12')
  await settle()
  const said = page!.get('.exchange').text()
  expect(said).not.toBe(before)
  await press('保存')
  await settle()
  const { amount, exchange_rate } = await call(getTransaction, { id })
  expect(said).toBe(`≈ ¥${formatAmount(amount)} · 汇率 ${exchange_rate!.toFixed(4)}`)
})

test('converts the received amount of a dividend, not its total before tax', async () => {
  const asset = await createHolding('LKSP', { first_tx_price: 200 })
  const paid = {
    date: '2026-03-02',
    dividendType: 'cash',
    originalAmount: 100,
    dividendActualAmount: 90,
  } as const
  const { id } = await call(createTransaction, {
    body: buildTransactionPayload({ asset, type: 'dividend', exchangeRate: 7, ...paid }),
  })
  const { amount } = await call(getTransaction, { id })
  await edit(id)
  expect([valueOf('分红总额（应得）'), valueOf('实际到账')]).toEqual(['100.00', '90.00'])
  expect(page!.get('.exchange').text()).toContain(`≈ ¥${formatAmount(amount)} `)
})
