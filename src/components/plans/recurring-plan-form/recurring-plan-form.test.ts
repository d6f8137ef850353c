import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, shallowRef, useTemplateRef } from 'vue'
import { createAsset, getAsset, setDividendPreference } from '@/api/assets'
import { searchInstruments } from '@/api/catalogue'
import { createPlan, getPlans, updatePlan, type RecurringPlanPayload } from '@/api/plans'
import { createPortfolio } from '@/api/portfolios'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { request } from '@/utils/request'
import { openPage } from '../../../../tests/openPage'
import { closeApp, openApp, respond, settle } from '../../../../tests/signedInApp'
import RecurringPlanForm from './recurring-plan-form.vue'

beforeEach(() => openApp('2026-03-04'))
afterEach(closeApp)

/** Opens a page with the form. `getProps` runs again when reactive data that it uses has changed. */
async function openForm(getProps: () => InstanceType<typeof RecurringPlanForm>['$props']) {
  let save = async () => {}
  const host = defineComponent(() => {
    const form = useTemplateRef<InstanceType<typeof RecurringPlanForm>>('form')
    save = async () => form.value?.save()
    return () => h(RecurringPlanForm, { ref: 'form', ...getProps() })
  })
  const page = await openPage('pages/home/home', host)
  await settle()
  return { page, save }
}

test('keeps the amount that another device sets while this one saves a remark', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const [instrument] = await call(searchInstruments, { keyword: '980101' })
  const { id: system_asset_id, name } = instrument!
  const holding = { portfolio_id, system_asset_id, name, code: '980101', type: 'fund', is_custom: false }
  const asset = await call(createAsset, { body: holding as never })
  const payload: RecurringPlanPayload = {
    type: 'buy',
    invest_mode: 'fixed_amount',
    amount: 500,
    quantity: null,
    frequency: 'monthly',
    day_of_month: 10,
    portfolio_id,
    start_date: '2026-03-05',
  }
  await call(createPlan, { asset_id: asset.id, body: payload })
  const stored = async () => (await call(getPlans, { asset_id: asset.id }))[0]!
  const editingPlan = await stored()
  const { page, save } = await openForm(() => ({ asset, editingPlan }))
  await page.get('[role=group][aria-label="备注"] input').setValue('奖金')
  let isChanged = false
  setTransport(async (sent) => {
    if (sent.method === 'PUT' && !isChanged) {
      isChanged = true
      const data = { ...payload, amount: 800 }
      await request({ url: `/recurring-plans/${editingPlan.id}`, method: 'PUT', data })
    }
    return respond(sent)
  })
  void save()
  await settle(3000)
  expect(await stored()).toMatchObject({ amount: 800, remark: '奖金' })
  page.unmount()
})

test('keeps the amount of a Hong Kong Connect plan if the exchange rate changes while it is edited', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '港股通' } })
  const [instrument] = await call(searchInstruments, { keyword: '09801' })
  const { id: system_asset_id, name, type } = instrument!
  const holding = { portfolio_id, system_asset_id, name, code: '09801', type, is_custom: false }
  const asset = await call(createAsset, { body: { ...holding, is_hk_connect: true } as never })
  const payload: RecurringPlanPayload = {
    type: 'buy',
    invest_mode: 'fixed_amount',
    amount: 1000,
    fee_value: 5,
    quantity: null,
    frequency: 'monthly',
    day_of_month: 10,
    portfolio_id,
    start_date: '2026-03-05',
  }
  await call(createPlan, { asset_id: asset.id, body: payload })
  const stored = async () => (await call(getPlans, { asset_id: asset.id }))[0]!
  const editingPlan = await stored()
  const shown = shallowRef(asset)
  const { page, save } = await openForm(() => ({ asset: shown.value, editingPlan }))
  const exchange_rate = asset.exchange_rate! * 1.01
  shown.value = { ...asset, exchange_rate }
  await settle()
  const amount = page.get<HTMLInputElement>('[role=group][aria-label="金额"] input')
  expect(amount.element.value).toBe((1000 * exchange_rate).toFixed(2))
  await page.get('[role=group][aria-label="备注"] input').setValue('奖金')
  void save()
  await settle(3000)
  expect(await stored()).toMatchObject({ amount: 1000, fee_value: 5, remark: '奖金' })
  page.unmount()
})

test("shows a fund's fee rate although amounts are hidden", async () => {
  useUserStore().setHideAssets(true)
  const asset = { type: 'fund', system_asset_id: 's', subscription_fee_rate: 0.15 }
  const { page } = await openForm(() => ({ asset }))
  expect(page.get<HTMLInputElement>('[role=group][aria-label="手续费"] input').element.value).toBe('0.15')
  page.unmount()
})

test('a cleared payment account stays cleared when the plan is edited', async () => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const add = (name: string) =>
    call(createAsset, { body: { portfolio_id, name, is_custom: true, original_amount: 5000, amount: 5000 } })
  const { id: linked_asset_id } = await add('存款')
  const { id } = await add('房贷')
  await call(setDividendPreference, { id, body: { linked_asset_id } })
  const asset = await call(getAsset, { id })
  const plans = () => call(getPlans, { asset_id: id })
  for (const step of ['add', 'edit', 'clear again']) {
    const [editingPlan] = await plans()
    if (step === 'clear again') {
      // Here the plan has an account, and the response about the asset contains none.
      editingPlan!.linked_asset_id = linked_asset_id
      delete asset.linked_asset_id
      await call(updatePlan, { id: editingPlan!.id, body: editingPlan as RecurringPlanPayload })
    }
    const { page, save } = await openForm(() => ({ type: 'deposit', asset, editingPlan }))
    await page.get('[role=group][aria-label="金额"] input').setValue('100')
    if (step !== 'edit') await page.get('[aria-label="清除"]').trigger('click')
    void save()
    await settle(3000)
    expect(await plans()).toMatchObject([{ amount: 100, linked_asset_id: '' }])
    page.unmount()
  }
})

test.each([
  ['sets', undefined],
  ['changes', '活期'],
])("an edited plan still uses the asset's payment account if another device %s that", async (_, before) => {
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const add = (name: string) =>
    call(createAsset, { body: { portfolio_id, name, is_custom: true, original_amount: 5000, amount: 5000 } })
  const { id } = await add('房贷')
  const choosePayer = async (name: string) =>
    call(setDividendPreference, { id, body: { linked_asset_id: (await add(name)).id } })
  const body: RecurringPlanPayload = {
    type: 'deposit',
    invest_mode: 'fixed_amount',
    amount: 100,
    quantity: null,
    frequency: 'daily',
    portfolio_id,
    start_date: '2026-03-05',
  }
  await call(createPlan, { asset_id: id, body })
  if (before) await choosePayer(before)
  const asset = await call(getAsset, { id })
  const plans = () => call(getPlans, { asset_id: id })
  const [editingPlan] = await plans()
  const { page, save } = await openForm(() => ({ type: 'deposit', asset, editingPlan }))
  await choosePayer('存款')
  await page.get('[role=group][aria-label="备注"] input').setValue('奖金')
  void save()
  await settle(3000)
  expect(await plans()).toMatchObject([{ remark: '奖金', linked_asset_id: null }])
  page.unmount()
})
