import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '../../src/api/assets'
import type {
  DividendAnalysis,
  DividendBrief,
  DividendForecast,
  DividendRecord,
} from '../../src/api/dividends'
import { ask, cents } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page

beforeEach(async () => {
  journey = await startJourney({ today: '2026-12-22' })
  page = journey.page
  await journey.signIn()
})
afterEach(() => journey.end())

const get = <T>(path: string) => ask<T>(page, path)
const place = () => page.locator('.page:not([aria-hidden])')
const dialog = () => page.getByRole('dialog').last()
const field = (name: string) => dialog().getByRole('group', { name, exact: true })
const balance = async () => {
  const { accounts } = await get<{ accounts: { currency: string; balance: number }[] }>('/cash/summary')
  return cents(accounts.find(({ currency }) => currency === 'CNY')?.balance ?? 0)
}

test('records one missed dividend as cash and another as units, and updates all pages', async () => {
  await journey.open('pages/analysis/index')
  await place().getByRole('tab', { name: '分红' }).click()
  const { unrecorded } = await get<DividendBrief>('/analysis/dividends/brief')
  const [inCash, inUnits] = unrecorded as [DividendBrief['unrecorded'][0], DividendBrief['unrecorded'][0]]
  const holding = async ({ asset_id }: typeof inCash) => get<Asset>(`/assets/${asset_id}`)
  const before = { cash: await balance(), units: (await holding(inUnits)).quantity! }
  const forecast = () => get<DividendForecast>('/analysis/dividends/forecast')
  const expected = (await forecast()).total_forecast

  const submit = async () => {
    await page.getByRole('button', { name: '预览' }).last().click()
    await dialog()
      .getByRole('button', { name: /^(确认)?提交$/ })
      .click()
    await page.getByText(/^(提交|记录)成功$/).waitFor()
    await place().getByText('待记录分红交易').or(place().getByText('分红月历')).first().waitFor()
  }
  await place().getByRole('button', { name: '记账' }).first().click()
  await page
    .getByRole('button', { name: /^选择(资金账户|关联资产)/ })
    .last()
    .click()
  await dialog().getByText('现金账户').click()
  await submit()
  expect(await balance()).toBe(before.cash + cents(inCash.amount))

  await place().getByRole('button', { name: '记账' }).click()
  await place().getByRole('radio', { name: '红利再投' }).click()
  await submit()
  expect((await holding(inUnits)).quantity).toBeGreaterThan(before.units)
  expect((await forecast()).total_forecast).toBeGreaterThan(expected)
  await expect.poll(() => place().getByText('待记录分红交易').count()).toBe(0)
})

test('adds, corrects and deletes a past dividend', async () => {
  await journey.open('subpages/analysis/dividend-record/record')
  await place().getByRole('button', { name: '衡芜食品' }).click()
  const [asset] = (await get<Asset[]>('/assets/')).filter(({ name }) => name === '衡芜食品')
  const newest = async () =>
    (await get<DividendRecord[]>(`/analysis/dividends/records/${asset!.id}/list`))[0]!
  const total = async () => cents((await get<DividendAnalysis>('/analysis/dividends/')).total_earned)
  const before = await total()

  await place().getByRole('button', { name: '录入' }).first().click()
  await field('份额').getByRole('textbox').fill('800')
  await field('红利税').getByRole('textbox').fill('20')
  await dialog().getByRole('switch', { name: '同步生成交易' }).click()
  await dialog().getByRole('button', { name: '确认' }).click()
  await page.getByText('补录并生成交易成功').waitFor()
  const entered = await newest()
  const due = cents(entered.cash_div_tax * 800)
  expect(entered).toMatchObject({ status: 'manual', has_transaction: true })
  expect(cents(entered.actual_amount!)).toBe(due - 2000)
  expect(await total()).toBe(before + due)

  await place().getByRole('button', { name: '编辑' }).first().click()
  await field('实际到账').getByRole('textbox').fill('')
  await field('份额').getByRole('textbox').fill('400')
  await dialog().getByRole('button', { name: '确认' }).click()
  await page.getByText('更新成功').waitFor()
  expect(await newest()).toMatchObject({ quantity: 400, actual_amount: null })

  await place().getByRole('button', { name: '删除' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await page.getByText('删除成功').waitFor()
  expect([(await newest()).status, await total()]).toEqual(['pending', before])
})
