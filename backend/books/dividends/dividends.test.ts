import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '../../../src/api/assets'
import type { CashAccount } from '../../../src/api/cash'
import { shiftDays } from '../../../src/api/days'
import type {
  DividendAnalysis,
  DividendBrief,
  DividendCalendar,
  DividendForecast,
  DividendHistory,
  DividendRecord,
  DividendTimelinePage,
} from '../../../src/api/dividends'
import { round, sum } from '../../../src/api/numbers'
import type { Transaction } from '../../../src/api/trades'
import { openStore } from '../../storage/store'
import { ask, closeBackend, openBackend, send, setDay, signIn } from '../../testBackend'
import { yearOfPayments } from './forecast'

const get = <Data>(path: string) => ask<Data>('GET', path)
const dividends = '/analysis/dividends'
const records = (id: string) => get<DividendRecord[]>(`${dividends}/records/${id}/list`)
const ledger = async () =>
  (await get<{ items: Transaction[] }>('/transactions/account-records?type=dividend&limit=2000')).items

afterEach(closeBackend)

test('totals, calendar, timeline, ranking, history and transactions show the same dividends for a year', async () => {
  setDay('2026-12-22')
  openBackend({ sampleAccount: true })
  await signIn('13800138000')
  const analysis = await get<DividendAnalysis>(`${dividends}/`)
  const { this_year_earned: year, total_earned: all } = analysis
  expect(year).toBeGreaterThan(1000)

  const months = await get<DividendCalendar>(`${dividends}/calendar?view_type=month&year=2026`)
  const quarters = await get<DividendCalendar>(`${dividends}/calendar?view_type=quarter&year=2026`)
  const years = await get<DividendCalendar>(
    `${dividends}/calendar?view_type=year&start_year=2020&end_year=2026`,
  )
  const totals = (cells?: { total: number }[]) => sum(cells!.map(({ total }) => total))
  expect([months.year_total, totals(months.months), totals(quarters.quarters)]).toEqual([year, year, year])
  expect([years.total, totals(years.years), years.years!.at(-1)!.total]).toEqual([all, all, year])

  const timeline = await get<DividendTimelinePage>(`${dividends}/timeline?page=1&page_size=200&year=2026`)
  expect([sum(timeline.items.map(({ amount }) => amount)), timeline.total]).toEqual([
    year,
    analysis.this_year_count,
  ])
  const { total, announced } = await get<DividendTimelinePage>(`${dividends}/timeline`)
  expect([announced, total - announced]).toEqual([2, years.total_event_count])
  const ranked = analysis.asset_ranking
  expect(sum(ranked.map(({ this_year_earned }) => this_year_earned!))).toBe(year)
  // The shares aren't rounded, as the app shows one decimal: 5.146 would become 5.15, and then 5.2.
  expect(ranked[0]!.ratio).toBeCloseTo((ranked[0]!.total_earned / all) * 100, 9)
  const histories = await Promise.all(
    ranked.map(({ system_asset_id: id }) => get<DividendHistory>(`${dividends}/asset-history/${id}`)),
  )
  expect(sum(histories.map(({ summary }) => summary.total_earned))).toBe(all)

  // Two dividends aren't recorded yet.
  const { unrecorded, unrecorded_count } = await get<DividendBrief>(`${dividends}/brief`)
  expect([unrecorded_count, unrecorded.map(({ asset_name }) => asset_name).sort()]).toEqual([
    2,
    ['澜石纯债债券A', '青砚红利低波动ETF'],
  ])
  const entries = (await ledger()).filter(({ date }) => date.startsWith('2026'))
  const recorded = timeline.items.flatMap(({ sub_holdings }) =>
    sub_holdings.filter((part) => part.has_recorded),
  )
  expect(sum(entries.map(({ amount }) => amount!))).toBe(sum(recorded.map(({ earned }) => earned)))
  expect(recorded.length).toBeGreaterThan(timeline.total - 8)
})

test("another day's exchange rate doesn't change earlier dividends in the display currency", async () => {
  setDay('2026-12-22')
  openBackend({ sampleAccount: true })
  await signIn('13800138000')
  await ask('POST', '/settings/', { key: 'display_main_currency', value: 'USD' })
  const earned = async () => {
    const { items } = await get<DividendTimelinePage>(`${dividends}/timeline?page_size=200&year=2025`)
    const { asset_ranking: ranked } = await get<DividendAnalysis>(`${dividends}/`)
    const totals = ranked.map((row) => [row.asset_name, row.display_total_earned] as const).sort()
    return { days: items.map(({ ex_date, display_amount }) => [ex_date, display_amount]), totals }
  }
  const before = await earned()
  expect(before.days.length).toBeGreaterThan(3)
  setDay('2026-12-23')
  expect(await earned()).toEqual(before)
})

/** Opens a ledger with 1000 units of a bank that pays each June, and US stocks that pay each quarter. */
async function open(day: string, file = ':memory:') {
  setDay(day)
  openBackend({ file })
  await signIn()
  const [portfolio] = await get<{ id: string }[]>('/portfolios/')
  const portfolio_id = portfolio?.id ?? (await ask<{ id: string }>('POST', '/portfolios/', { name: '家' })).id
  const buy = (system_asset_id: string, quantity: number) =>
    ask<Asset>('POST', '/assets/', {
      portfolio_id,
      system_asset_id,
      add_mode: 'transaction',
      first_tx_date: '2025-01-06',
      first_tx_price: 10,
      first_tx_quantity: quantity,
      first_tx_fee: 0,
    })
  const add = (system_asset_id: string, quantity: number) =>
    ask<Asset>('POST', '/assets/', { portfolio_id, system_asset_id, quantity })
  return { buy, add }
}

const trade = (asset: Asset, body: object) =>
  ask<{ id: string }>('POST', '/transactions/', {
    asset_id: asset.id,
    portfolio_id: asset.portfolio_id,
    original_price: 10,
    ...body,
  })

test('the holder on the record date gets the dividend', async () => {
  const { buy } = await open('2026-07-20')
  const bank = await buy('a-609101', 1000)
  const [newest] = await records(bank.id)
  const exDay = newest!.ex_date
  const dayBefore = '2026-06-01'
  await trade(bank, { type: 'sell', date: exDay, quantity: 400, original_amount: 4000 })
  await trade(bank, { type: 'buy', date: dayBefore, quantity: 200, original_amount: 2000 })
  const [record] = await records(bank.id)
  expect(record).toMatchObject({ quantity: 1200, status: 'system', has_transaction: false })
  expect(record!.amount).toBe(sum([record!.cash_div_tax * 1200]))
})

test('combines the dividends of several holdings of one asset, and counts all of them', async () => {
  const { buy } = await open('2026-07-20')
  const held = [await buy('a-609101', 1000), await buy('a-609101', 300), await buy('a-609101', 50)]
  const { timeline, total_earned, asset_ranking } = await get<DividendAnalysis>(`${dividends}/`)
  expect(timeline.map(({ quantity, sub_holdings }) => [quantity, sub_holdings.length])).toEqual([
    [1350, 3],
    [1350, 3],
  ])
  const all = (await Promise.all(held.map(({ id }) => records(id)))).flat()
  const due = sum(all.map(({ amount }) => amount!))
  expect([total_earned, asset_ranking[0]!.total_earned]).toEqual([due, due])
})

test('records dividends that are paid after this was switched on automatically, once, in cash or in units', async () => {
  const { buy } = await open('2026-05-04')
  const bank = await buy('a-609101', 1000)
  const fund = await buy('a-980301-otc', 5000)
  const purse = await get<CashAccount[]>('/cash/accounts?ensure=true&currency=CNY')
  await ask('PUT', '/cash/settings', { link_mode: 'auto' })
  const setDividendMode = (asset: Asset, dividend_mode: string) =>
    ask('PUT', `/assets/${asset.id}/dividend-preference`, { dividend_mode, dividend_auto_record: true })
  await setDividendMode(bank, 'cash')
  await setDividendMode(fund, 'reinvest')
  expect(await ledger()).toEqual([])

  setDay('2026-08-03')
  const booked = await ledger()
  expect(booked.map(({ asset_id, sub_type }) => [asset_id, sub_type]).sort()).toEqual(
    [
      [bank.id, 'cash'],
      [fund.id, 'reinvest'],
    ].sort(),
  )
  const [ofBank, ofFund] = [bank, fund].map(({ id }) => booked.find(({ asset_id }) => asset_id === id)!)
  const [due] = await records(bank.id)
  expect([ofBank!.amount, ofBank!.date.slice(0, 10)]).toEqual([due!.amount, due!.ex_date])
  const [cash] = await get<CashAccount[]>('/cash/accounts?currency=CNY')
  expect([purse[0]!.balance, cash!.balance]).toEqual([0, due!.amount])
  expect((await get<Asset>(`/assets/${fund.id}`)).quantity).toBeCloseTo(5000 + ofFund!.quantity!, 4)
  const unread = await get<{ data: { total_unread: number } }>('/notifications/unread-count')
  expect(unread.data.total_unread).toBe(3)

  // A dividend that the user has deleted isn't recorded again.
  await ask('DELETE', `/transactions/${ofBank!.id}`)
  setDay('2026-08-04')
  expect(await ledger()).toHaveLength(1)
})

test.each([
  { day: '2026-06-14', when: 'before', received: true },
  { day: '2026-06-17', when: 'after', received: false },
])('a money-market fund corrected $when the payment keeps the dividend', async ({ day, received }) => {
  const { buy, add } = await open('2026-06-01')
  const bank = await buy('a-609101', 1000)
  const money = await add('a-980501-otc', 5000)
  await ask('PUT', `/assets/${bank.id}/dividend-preference`, {
    dividend_mode: 'cash',
    dividend_auto_record: true,
    linked_asset_id: money.id,
  })
  setDay(day)
  await ask('POST', `/assets/${money.id}/align`, { quantity: 8000 })
  setDay('2026-06-18')
  const [dividend] = await ledger()
  const added = async () => (await get<Asset>(`/assets/${money.id}`)).quantity! - 8000
  expect(await added()).toBeCloseTo(received ? dividend!.amount! : 0, -1)
  // It stays when the user corrects the dividend.
  const { id, date } = dividend!
  const changes = [
    { sub_type: 'reinvest', quantity: 9 },
    { sub_type: 'cash' },
    { date: '2026-06-17' },
    { date },
  ]
  for (const change of changes) await ask('PUT', `/transactions/${id}`, change)
  expect(await added()).toBeCloseTo(received ? dividend!.amount! : 0, -1)
  const [record] = await records(bank.id)
  const { record_id, ...figures } = record!
  const more = { asset_id: bank.id, actual_amount: 500, sync_transaction: true, dividend_type: 'cash' }
  await ask('PUT', `${dividends}/records/${record_id}`, { ...figures, ...more })
  expect(await added()).toBeCloseTo(received ? 500 : 0, -1)
})

test('an automatically recorded dividend follows corrections of earlier trades, until the user corrects it', async () => {
  const { buy } = await open('2026-05-04')
  await get('/cash/accounts?ensure=true&currency=CNY')
  await ask('PUT', '/cash/settings', { link_mode: 'auto' })
  const bank = await buy('a-609101', 1000)
  const preference = { dividend_mode: 'cash', dividend_auto_record: true }
  await ask('PUT', `/assets/${bank.id}/dividend-preference`, preference)
  setDay('2026-08-03')
  const [{ id, amount }] = (await ledger()) as [Transaction]
  const paid = async () => {
    const [cash] = await get<CashAccount[]>('/cash/accounts?currency=CNY')
    const { this_year_earned: due } = await get<DividendAnalysis>(`${dividends}/`)
    return { due, cash: cash!.balance, entries: (await ledger()).map((entry) => [entry.id, entry.amount]) }
  }
  await ask('PUT', `/transactions/${id}`, { original_amount: amount, gross_amount: amount, remark: '已到账' })
  // Until the user remembers the sale, a correction makes up for it.
  await ask('POST', `/assets/${bank.id}/align`, { quantity: 600 })
  const sell = { type: 'sell', date: '2026-05-05', quantity: 400, original_amount: 4000 }
  const forgotten = await trade(bank, sell)
  const less = round(amount! * 0.6, 2)
  expect(await paid()).toEqual({ due: less, cash: less, entries: [[id, less]] })

  await ask('PUT', `/transactions/${id}`, { original_amount: 500, gross_amount: 500 })
  await ask('DELETE', `/transactions/${forgotten.id}`)
  expect(await paid()).toEqual({ due: 500, cash: 500, entries: [[id, 500]] })
})

test('recognises an automatic dividend in an imported list, even if the trades before it are missing', async () => {
  const { add } = await open('2026-05-04')
  const { id: asset_id } = await add('a-609101', 100)
  const preference = { dividend_mode: 'cash', dividend_auto_record: true }
  await ask('PUT', `/assets/${asset_id}/dividend-preference`, preference)
  setDay('2026-08-03')
  const paid = { direction: 'dividend', sub_type: 'cash', tx_date: '2026-06-12', amount: 956.8 }
  const check = { asset_id, items: [paid] }
  const { items } = await ask<{ items: object[] }>('POST', '/simple-transactions/check-duplicates', check)
  expect(items).toMatchObject([{ index: 0, existing_amount: 95.68 }])
})

test('deletes an automatic dividend if no units were held after all, and restores it if they were', async () => {
  const { buy } = await open('2026-05-04')
  const cash = async () => (await get<CashAccount[]>('/cash/accounts?ensure=true&currency=CNY'))[0]!.balance
  expect(await cash()).toBe(0)
  await ask('PUT', '/cash/settings', { link_mode: 'auto' })
  const bank = await buy('a-609101', 1000)
  const prefer = (dividend_mode: string, dividend_auto_record: boolean) =>
    ask('PUT', `/assets/${bank.id}/dividend-preference`, { dividend_mode, dividend_auto_record })
  await prefer('cash', true)
  setDay('2026-08-03')
  const recorded = await ledger()
  expect(recorded).toHaveLength(1)
  const received = await cash()
  // A closed account keeps its payments.
  await ask('POST', '/cash/accounts/CNY/toggle', { enabled: false })
  const [purchase] = await get<Transaction[]>(`/transactions/?asset_id=${bank.id}&type=buy`)
  await ask('PUT', `/transactions/${purchase!.id}`, { date: '2026-07-01' })
  expect(await ledger()).toEqual([])
  // The date was a mistake. Another preference only applies to later dividends.
  await prefer('reinvest', false)
  await ask('PUT', `/transactions/${purchase!.id}`, { date: '2026-05-04' })
  expect([await ledger(), await cash()]).toEqual([recorded, received])
  await ask('DELETE', `/transactions/${recorded[0]!.id}`)
  expect([await ledger(), await cash()]).toEqual([[], 0])
})

test('restores a dividend to the asset that received it, also after Hong Kong Connect was switched on', async () => {
  const { buy } = await open('2026-05-04')
  const shares = await buy('hk-09812', 1000)
  const { portfolio_id } = shares
  const wallet = { is_custom: true, name: '港币', original_amount: 100, original_currency: 'HKD' }
  const { id } = await ask<Asset>('POST', '/assets/', { portfolio_id, ...wallet })
  const preference = { dividend_mode: 'cash', dividend_auto_record: true, linked_asset_id: id }
  await ask('PUT', `/assets/${shares.id}/dividend-preference`, preference)
  setDay('2026-08-03')
  const balance = async () => (await get<Asset>(`/assets/${id}`)).original_amount
  const received = await balance()
  await ask('PUT', `/assets/${shares.id}`, { is_hk_connect: true })
  const sale = { type: 'sell', date: '2026-05-05', quantity: 1000, original_amount: 100, amount: 90 }
  const mistake = await trade(shares, sale)
  expect(await balance()).toBe(100)
  await ask('DELETE', `/transactions/${mistake.id}`)
  expect([(await ledger()).length, await balance()]).toEqual([1, received])
  // Without that asset, the dividend is restored, too.
  const other = await trade(shares, sale)
  await ask('DELETE', `/assets/${id}`)
  await ask('DELETE', `/transactions/${other.id}`)
  expect(await ledger()).toHaveLength(1)
})

test('keeps automatically recorded dividends if the units held then are no longer known', async () => {
  const { add, buy } = await open('2026-05-04')
  const preference = { dividend_mode: 'cash', dividend_auto_record: true }
  const held = [await add('a-609101', 1000), await buy('a-609101', 1000), await buy('a-609101', 1000)]
  for (const { id } of held) await ask('PUT', `/assets/${id}/dividend-preference`, preference)
  setDay('2026-08-03')
  const booked = async () => ({
    entries: await ledger(),
    due: (await get<DividendAnalysis>(`${dividends}/`)).this_year_earned,
  })
  const before = await booked()
  expect(before.entries).toHaveLength(3)
  async function deleteOpening({ id }: Asset) {
    const opening = (await get<Transaction[]>(`/transactions/?asset_id=${id}`)).at(-1)!
    await ask('DELETE', `/transactions/${opening.id}`)
    expect(await booked()).toEqual(before)
  }
  const corrected = held.pop()!
  await ask('POST', `/assets/${corrected.id}/align`, { quantity: 900 })
  await deleteOpening(corrected)
  for (const asset of held) {
    await deleteOpening(asset)
    await ask('POST', `/assets/${asset.id}/align`, { quantity: 1000 })
    await trade(asset, { type: 'buy', date: '2026-05-05', quantity: 1, original_amount: 10 })
    expect(await booked()).toEqual(before)
  }
})

test("doesn't record a dividend again if it was recorded before its payment and then deleted", async () => {
  const { buy } = await open('2026-05-04')
  const { id: asset_id } = await buy('a-609101', 1000)
  await ask('PUT', `/assets/${asset_id}/dividend-preference`, {
    dividend_mode: 'cash',
    dividend_auto_record: true,
  })
  const [{ record_id, ...due }] = (await records(asset_id)) as [DividendRecord]
  setDay(due.ex_date)
  const change = (sync_transaction: boolean) =>
    ask('PUT', `${dividends}/records/${record_id}`, { ...due, sync_transaction, dividend_type: 'cash' })
  await change(true)
  setDay('2026-08-03')
  expect(await ledger()).toHaveLength(1)
  await change(false)
  expect(await ledger()).toEqual([])
})

test('starts to record dividends if this was switched on in an earlier version', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-dividends-'))
  const file = join(folder, 'app.db')
  const { buy } = await open('2026-05-04', file)
  const { id } = await buy('a-609101', 1000)
  await ask('PUT', `/assets/${id}/dividend-preference`, { dividend_mode: 'cash' })
  closeBackend()
  const store = openStore(file)
  const owner = store.ownerOf('assets', id)!
  store.put('assets', owner, id, { ...store.get<object>('assets', owner, id), dividend_auto_record: true })
  store.close()

  setDay('2026-05-05')
  openBackend({ file })
  await signIn()
  expect(await ledger()).toEqual([])
  setDay('2026-08-03')
  expect(await ledger()).toMatchObject([{ asset_id: id, sub_type: 'cash' }])
  closeBackend()
  rmSync(folder, { recursive: true })
})

test('rounds automatically reinvested units to four decimals, and pays cash for a closed position', async () => {
  const { buy } = await open('2026-05-28')
  const bank = await buy('a-609101', 1000)
  const fund = await buy('a-980301-otc', 5000)
  const shares = await buy('us-mrdn', 2)
  await ask('PUT', `/assets/${bank.id}/dividend-preference`, { dividend_mode: 'cash' })
  // An existing choice of how dividends are paid is kept, and dividends are recorded automatically from now on.
  await ask('POST', '/assets/dividend-preference/batch', {
    scope: 'account',
    dividend_mode: 'reinvest',
    mode: 'only_unset',
    dividend_auto_record: true,
  })
  const [ofFund] = await records(fund.id)
  setDay(ofFund!.ex_date)
  await trade(fund, { type: 'sell', date: ofFund!.ex_date, quantity: 5000, original_amount: 5500 })
  setDay('2026-07-01')
  const booked = new Map((await ledger()).map((entry) => [entry.asset_id, entry]))
  expect([booked.size, booked.get(bank.id)!.sub_type]).toEqual([3, 'cash'])
  expect(booked.get(fund.id)).toMatchObject({ sub_type: 'cash', original_amount: ofFund!.amount })
  expect((await get<Asset>(`/assets/${fund.id}`)).quantity).toBe(0)
  const { original_amount, original_price, quantity } = booked.get(shares.id)!
  expect(quantity).toBeGreaterThan(0)
  expect(quantity).toBeCloseTo(original_amount! / original_price!, 4)
})

test('assigns old transactions without a dividend id to one dividend each', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-dividends-'))
  const file = join(folder, 'app.db')
  const { buy } = await open('2026-07-20', file)
  const bank = await buy('a-609101', 1000)
  const share = await buy('a-609133', 1000)
  const [ofBank] = await records(bank.id)
  const [ofShare] = await records(share.id)
  const pay = (asset: Asset, day: string, original_amount: number) =>
    trade(asset, { type: 'dividend', sub_type: 'cash', date: day, original_amount })
  await pay(bank, ofBank!.ex_date, ofBank!.amount!)
  await pay(bank, shiftDays(ofBank!.ex_date, 3), 200)
  // The user had recorded a part of an old dividend.
  await pay(share, shiftDays(ofShare!.ex_date, 5), 20)
  const entries = await ledger()
  closeBackend()
  const store = openStore(file)
  const owner = store.ownerOf('assets', bank.id)!
  for (const { id } of entries) {
    const { dividend_id: _, ...old } = store.get<{ dividend_id: string }>('transactions', owner, id)!
    store.put('transactions', owner, id, old)
  }
  store.close()

  setDay('2026-07-20')
  openBackend({ file })
  await signIn()
  expect((await get<DividendAnalysis>(`${dividends}/`)).this_year_earned).toBe(
    sum([ofBank!.amount!, 200, ofShare!.amount!]),
  )
  expect((await get<DividendBrief>(`${dividends}/brief`)).unrecorded_count).toBe(0)
  closeBackend()
  rmSync(folder, { recursive: true })
})

test('a correction only changes the edited fields, and the dividend stays linked to its transaction', async () => {
  const { buy } = await open('2026-07-20')
  const bank = await buy('a-609101', 1000)
  const year = async () => (await get<DividendAnalysis>(`${dividends}/`)).this_year_earned
  const [row] = await records(bank.id)
  const paidOn = shiftDays(row!.ex_date, 5)
  await trade(bank, { type: 'dividend', sub_type: 'cash', date: paidOn, original_amount: row!.amount })
  const [entry] = await ledger()

  // Nine times as many were bought after the dividend: tax only applies to those held at that time.
  await trade(bank, { type: 'buy', date: '2026-01-05', quantity: 9000, original_amount: 90_000 })
  expect(await year()).toBe(sum([row!.cash_div_tax * 10_000]))
  const [later] = await records(bank.id)
  expect(later).toMatchObject({ quantity: 10_000, actual_amount: null, has_transaction: true })
  const change = (more: object) =>
    ask('PUT', `${dividends}/records/${later!.record_id}`, {
      ...later,
      sync_transaction: true,
      dividend_type: 'cash',
      ...more,
    })
  await change({ note: '年报' })
  expect(await ledger()).toEqual([entry])
  await change({ quantity: 1000, actual_amount: 900 })
  const { id, date, create_time } = entry!
  expect(await ledger()).toMatchObject([{ id, date, create_time, amount: 900, gross_amount: await year() }])

  // With another year's date, the transaction belongs to another dividend.
  await ask('PUT', `/transactions/${id}`, { date: shiftDays(paidOn, -365) })
  expect((await records(bank.id)).map(({ has_transaction }) => has_transaction)).toEqual([false, true])
})

test('records a missed dividend as cash or units, corrects it and deletes it', async () => {
  const { add } = await open('2026-07-20')
  const bank = await add('a-609101', 1000)
  const [pending] = await records(bank.id)
  expect(pending).toMatchObject({ status: 'pending', has_transaction: false })
  expect((await get<DividendAnalysis>(`${dividends}/`)).total_earned).toBe(0)

  const body = {
    asset_id: bank.id,
    ex_date: pending!.ex_date,
    cash_div_tax: 0.5,
    quantity: 800,
    currency: 'CNY',
    note: '年报',
    sync_transaction: true,
    dividend_type: 'cash',
  }
  const create = (more: object = {}, status = 200) =>
    ask<{ sync_transaction_status: string }>('POST', `${dividends}/records`, { ...body, ...more }, status)
  expect((await create()).sync_transaction_status).toBe('created')
  await create({}, 409)
  const near = { ex_date: pending!.ex_date.replace(/..$/, '01') }
  expect(await create(near)).toMatchObject({
    sync_transaction_status: 'duplicate_suspected',
    duplicate_detail: { existing_date: pending!.ex_date, existing_cash_div_tax: 0.5 },
  })
  expect((await records(bank.id)).filter(({ status }) => status === 'manual')).toHaveLength(1)
  expect((await get<DividendAnalysis>(`${dividends}/`)).this_year_earned).toBe(400)

  const [{ record_id: id, amount, actual_amount }] = (await records(bank.id)) as [DividendRecord]
  expect([amount, actual_amount]).toEqual([400, null])
  const change = (more: object) => ask('PUT', `${dividends}/records/${id}`, { ...body, ...more })
  await change({ quantity: 1000, actual_amount: 450 })
  expect(await ledger()).toMatchObject([{ amount: 450, gross_amount: 500, sub_type: 'cash', remark: '年报' }])
  expect((await records(bank.id))[0]).toMatchObject({ amount: 500, actual_amount: 450 })

  await change({ quantity: 1000, actual_amount: 450, note: '半年报' })
  expect(await ledger()).toMatchObject([{ amount: 450, remark: '半年报' }])

  await change({ dividend_type: 'reinvest', nav_price: 10, reinvest_shares: 40, note: '' })
  expect(await ledger()).toMatchObject([{ quantity: 40, sub_type: 'reinvest', remark: '' }])
  expect((await records(bank.id))[0]).toMatchObject({
    sub_type: 'reinvest',
    nav_price: 10,
    reinvest_shares: 40,
  })

  expect(await ask('DELETE', `${dividends}/records/${id}`)).toEqual({ deleted_tx_count: 1 })
  expect([await ledger(), (await records(bank.id))[0]!.status]).toEqual([[], 'pending'])
})

test('a corrected dividend keeps no former exchange rate, note or amount', async () => {
  const { add } = await open('2026-07-20')
  const bank = await add('a-609101', 1000)
  const body = { asset_id: bank.id, ex_date: '2026-03-02', cash_div_tax: 0.5, quantity: 800, note: '年报' }
  await ask('POST', `${dividends}/records`, { ...body, currency: 'USD', exchange_rate: 7 })
  const earned = async () => (await get<DividendAnalysis>(`${dividends}/`)).total_earned
  expect(await earned()).toBe(2800)
  const { record_id } = (await records(bank.id)).find(({ status }) => status === 'manual')!
  const change = (more: object) =>
    ask('PUT', `${dividends}/records/${record_id}`, { ...body, currency: 'CNY', ...more })
  await change({})
  expect(await earned()).toBe(400)

  await change({ note: '半年报', sync_transaction: true, dividend_type: 'cash' })
  const [entry] = await ledger()
  expect(entry).toMatchObject({ amount: 400, remark: '半年报' })

  // A correction of the transaction also corrects the dividend, as often as the user makes one.
  for (const total of [333.33, 33_333, 480]) {
    await ask('PUT', `/transactions/${entry!.id}`, { original_amount: total * 0.9, gross_amount: total })
    expect(await earned()).toBe(total)
  }
  const corrected = { cash_div_tax: 0.6, quantity: 800, amount: 480, actual_amount: 432 }
  expect((await records(bank.id)).find((record) => record.record_id === record_id)).toMatchObject(corrected)
})

test('a corrected total changes the quantity if the amount per unit is published, otherwise that amount', async () => {
  const { buy, add } = await open('2026-07-20')
  const published = await buy('a-609101', 1000)
  const unpublished = await add('a-609133', 1000)
  await trade(unpublished, { type: 'dividend', sub_type: 'cash', date: '2026-03-02', original_amount: 400 })
  const correct = async ({ id: asset_id }: Asset, figures: object, total: number) => {
    const dividend = async () => (await records(asset_id)).find(({ status }) => status !== 'pending')!
    const { record_id, cash_div_tax } = await dividend()
    const body = { asset_id, currency: 'CNY', cash_div_tax, ...figures }
    const paid = { sync_transaction: true, dividend_type: 'cash' }
    await ask('PUT', `${dividends}/records/${record_id}`, { ...body, ...paid })
    const entry = (await ledger()).find((one) => one.asset_id === asset_id)!
    await ask('PUT', `/transactions/${entry.id}`, { original_amount: total - 50, gross_amount: total })
    return { entry, dividend }
  }
  const other = await correct(unpublished, { cash_div_tax: 0.5, quantity: 800 }, 480)
  expect(await other.dividend()).toMatchObject({ cash_div_tax: 0.6, quantity: 800, actual_amount: 430 })

  const { entry, dividend } = await correct(published, { quantity: 900, actual_amount: 800 }, 669.76)
  const corrected = { cash_div_tax: 0.9568, quantity: 700, actual_amount: 619.76 }
  expect(await dividend()).toMatchObject(corrected)
  await ask('DELETE', `/transactions/${entry.id}`)
  expect(await dividend()).toMatchObject(corrected)
})

test.each([0, -1])(
  'a dividend recorded as units has the value of its transactions, whichever comes first: %s',
  async (index) => {
    const { buy } = await open('2026-12-28')
    const fund = await buy('a-980301-otc', 20_000)
    const fetchUnrecorded = async () => (await get<DividendBrief>(`${dividends}/brief`)).unrecorded
    for (let next = (await fetchUnrecorded()).at(index); next; next = (await fetchUnrecorded()).at(index)) {
      const { ex_date: date, amount, sub_holdings } = next
      const units = { original_amount: amount, original_price: 1.2, quantity: round(amount / 1.2, 4) }
      const { dividend_id } = sub_holdings[0]!
      await trade(fund, { type: 'dividend', sub_type: 'reinvest', date, ...units, dividend_id })
    }
    const recorded = (await ledger()).map(({ amount }) => amount!)
    expect(recorded).toHaveLength(4)
    expect((await get<DividendAnalysis>(`${dividends}/`)).this_year_earned).toBe(sum(recorded))
    // The form shows the same amounts.
    const rows = (await records(fund.id)).filter(({ has_transaction }) => has_transaction)
    expect(sum(rows.map(({ cash_div_tax, quantity }) => cash_div_tax * quantity!))).toBe(sum(recorded))
  },
)

test('a recorded dividend only counts whole shares, also after an earlier purchase was added', async () => {
  const { buy } = await open('2026-07-20')
  const bank = await buy('a-609101', 333)
  const [due] = await records(bank.id)
  const { ex_date: date, amount: gross_amount } = due!
  await trade(bank, { type: 'dividend', sub_type: 'cash', date, original_amount: 300, gross_amount })
  await trade(bank, { type: 'buy', date: '2025-03-03', quantity: 100, original_amount: 1000 })
  expect((await records(bank.id))[0]).toMatchObject({ quantity: 333, amount: gross_amount })
})

test.each(['cash', 'reinvest'])(
  "recording a dividend from before the holding was added as %s doesn't affect the other missed ones",
  async (dividend_type) => {
    const { add } = await open('2026-07-20')
    const { id: asset_id } = await add('a-609101', 1000)
    const [newest, missed, ...older] = await records(asset_id)
    await ask('POST', `${dividends}/records`, {
      asset_id,
      ex_date: missed!.ex_date,
      cash_div_tax: 0.5,
      quantity: 800,
      currency: 'CNY',
      sync_transaction: true,
      dividend_type,
      nav_price: 10,
      reinvest_shares: 40,
    })
    expect(await records(asset_id)).toMatchObject([newest, { status: 'manual', quantity: 800 }, ...older])
    expect((await get<DividendAnalysis>(`${dividends}/`)).total_earned).toBe(400)
  },
)

test.each(['its units', 'an earlier buy'])(
  'assigns the existing transaction to a dividend that becomes due through %s',
  async (options) => {
    const { add } = await open('2026-07-20')
    const bank = await add('a-609101', 1000)
    const [{ ex_date, cash_div_tax }] = (await records(bank.id)) as [DividendRecord]
    const due = sum([cash_div_tax * 1000])
    const paid = { type: 'dividend', sub_type: 'cash', date: shiftDays(ex_date, 5), original_amount: due }
    await trade(bank, paid)
    const entries = await ledger()
    const year = async () => (await get<DividendAnalysis>(`${dividends}/`)).this_year_earned
    expect(await year()).toBe(due)
    if (options === 'an earlier buy') {
      await trade(bank, { type: 'buy', date: '2026-01-05', quantity: 1000, original_amount: 10_000 })
    } else {
      const said = { asset_id: bank.id, ex_date, cash_div_tax, quantity: 1000, currency: 'CNY' }
      await ask('POST', `${dividends}/records`, { ...said, sync_transaction: true, dividend_type: 'cash' })
    }
    expect([await year(), await ledger()]).toEqual([due, entries])
    expect((await records(bank.id))[0]).toMatchObject({ ex_date, has_transaction: true })
  },
)

test('counts the full amount of a dividend whose received amount alone is known, also after it was edited', async () => {
  const { buy } = await open('2026-07-20')
  const bank = await buy('a-609101', 1000)
  const due = async () => (await get<DividendAnalysis>(`${dividends}/`)).total_earned
  const before = await due()
  const [{ ex_date, amount }] = (await records(bank.id)) as [DividendRecord]
  const received = round(amount! * 0.9, 2)
  const paid = { direction: 'dividend', sub_type: 'cash', tx_date: ex_date, amount: received }
  await ask('POST', '/simple-transactions/batch', { asset_id: bank.id, mode: 'auto', items: [paid] })
  const [{ id }] = (await ledger()) as [Transaction]
  const save = (original_amount: number, gross_amount: number) =>
    ask('PUT', `/transactions/${id}`, { sub_type: 'cash', quantity: 0, original_amount, gross_amount })
  await save(received, received)
  expect(await due()).toBe(before)
  await save(received - 10, received)
  expect(await due()).toBe(round(before - amount! + received, 2))
})

test.each([
  ['cash', 'transaction'],
  ['asset', 'transaction'],
  ['asset', 'record'],
])(
  'a dividend that is changed to units and back uses its %s again, also if its %s was changed',
  async (way, changed) => {
    const { buy } = await open('2026-07-20')
    const bank = await buy('a-609101', 1000)
    const [cash] = await get<CashAccount[]>('/cash/accounts?ensure=true&currency=CNY')
    const saved = { portfolio_id: bank.portfolio_id, is_custom: true, name: '活期', original_amount: 100 }
    const deposit = await ask<Asset>('POST', '/assets/', saved)
    const money = { sub_type: 'cash', original_amount: 50, gross_amount: 50, quantity: 0 }
    const source = way === 'cash' ? { cash_account_id: cash!.id } : { linked_asset_id: deposit.id }
    await trade(bank, { type: 'dividend', date: '2026-03-02', ...money, ...source })
    const held = async () => [
      (await get<CashAccount[]>('/cash/accounts'))[0]!.balance,
      (await get<Asset>(`/assets/${deposit.id}`)).amount,
    ]
    const before = await held()
    const [{ id }] = (await ledger()) as [Transaction]
    const units = { sub_type: 'reinvest', original_amount: 50, quantity: 5, original_price: 10 }
    if (changed === 'transaction') await ask('PUT', `/transactions/${id}`, units)
    else {
      const record = (await records(bank.id)).find(({ has_transaction }) => has_transaction)!
      const bought = { dividend_type: 'reinvest', nav_price: 10, reinvest_shares: 5 }
      await ask('PUT', `${dividends}/records/${record.record_id}`, {
        ...record,
        sync_transaction: true,
        ...bought,
      })
    }
    expect(await held()).toEqual([0, 100])
    await ask('POST', '/cash/accounts/CNY/toggle', { enabled: false })
    await ask('PUT', `/transactions/${id}`, { ...units, remark: '再投' })
    const record = (await records(bank.id)).find(({ has_transaction }) => has_transaction)!
    const more = { sync_transaction: true, dividend_type: 'reinvest', nav_price: 10, reinvest_shares: 6 }
    await ask('PUT', `${dividends}/records/${record.record_id}`, { ...record, ...more })
    await ask('PUT', `/transactions/${id}`, money)
    expect(await held()).toEqual(before)
  },
)

test('a changed dividend keeps its payment account, also after a switch to Hong Kong Connect', async () => {
  const { add } = await open('2026-07-20')
  const shares = await add('hk-09801', 1000)
  const { portfolio_id } = shares
  const saved = {
    portfolio_id,
    is_custom: true,
    name: '港元',
    original_currency: 'HKD',
    original_amount: 100,
  }
  const { id: linked_asset_id } = await ask<Asset>('POST', '/assets/', saved)
  const money = { sub_type: 'cash', original_amount: 50, gross_amount: 50, quantity: 0 }
  await trade(shares, { type: 'dividend', date: '2026-07-20', ...money, linked_asset_id })
  const held = async () => (await get<Asset>(`/assets/${linked_asset_id}`)).original_amount
  const [{ id, exchange_rate }] = (await ledger()) as [Transaction]
  const change = (body: object) => ask('PUT', `/transactions/${id}`, body)
  await change({ sub_type: 'reinvest', original_amount: 50, quantity: 5, original_price: 10 })
  expect(await held()).toBe(100)
  await ask('PUT', `/assets/${shares.id}`, { is_hk_connect: true })
  // The form shows amounts in CNY meanwhile.
  const inYuan = round(50 * exchange_rate!, 2)
  const shown = { original_amount: inYuan / exchange_rate!, gross_amount: inYuan, settlement_currency: 'CNY' }
  await change({ ...money, ...shown })
  expect(await held()).toBe(150)
  expect(await ledger()).toMatchObject([{ linked_asset_id, linked_role: 'main' }])
})

test('counts a dividend once if the purchases of its units are recorded later, one by one', async () => {
  const { add } = await open('2026-07-20')
  const bank = await add('a-609101', 1000)
  const paid = 956.8
  await trade(bank, { type: 'dividend', sub_type: 'cash', date: '2026-06-12', original_amount: paid })
  for (const quantity of [100, 900]) {
    await trade(bank, { type: 'buy', date: '2026-03-02', quantity, original_amount: 10 * quantity })
    const { timeline, total_earned } = await get<DividendAnalysis>(`${dividends}/`)
    expect([total_earned, timeline.map(({ is_manual, status }) => [is_manual, status])]).toEqual([
      paid,
      [[false, 'recent']],
    ])
  }
  expect((await records(bank.id)).map(({ quantity, amount }) => [quantity, amount])).toEqual([[1000, paid]])
})

test('counts a dividend once if a later list contains the purchase of most of its units', async () => {
  const { add } = await open('2026-05-04')
  const bank = await add('a-609101', 100)
  setDay('2026-07-20')
  const paid = 956.8
  await trade(bank, { type: 'dividend', sub_type: 'cash', date: '2026-06-12', original_amount: paid })
  await trade(bank, { type: 'buy', date: '2026-05-20', quantity: 900, original_amount: 9000 })
  const { total_earned, timeline } = await get<DividendAnalysis>(`${dividends}/`)
  expect([total_earned, timeline.length]).toEqual([paid, 1])
})

test('asks to record an earlier dividend once all purchases of its units are recorded', async () => {
  const { add } = await open('2026-07-20')
  const bank = await add('a-609101', 1000)
  const shown = async () => {
    const [newest] = await records(bank.id)
    const { unrecorded } = await get<DividendBrief>(`${dividends}/brief`)
    return [newest!.ex_date, newest!.status, newest!.amount, unrecorded.map(({ amount }) => amount)]
  }
  const buy = (quantity: number) =>
    trade(bank, { type: 'buy', date: '2026-03-02', quantity, original_amount: 10 * quantity })
  await buy(100)
  expect(await shown()).toEqual(['2026-06-12', 'pending', undefined, []])
  await buy(900)
  expect(await shown()).toEqual(['2026-06-12', 'system', 956.8, [956.8]])
})

test("counts a dividend that isn't in the market data as it was recorded", async () => {
  const { buy } = await open('2026-07-20')
  const shares = await buy('us-qntl', 100)
  await trade(shares, {
    type: 'dividend',
    sub_type: 'cash',
    date: '2026-03-02',
    original_amount: 27,
    gross_amount: 30,
    exchange_rate: 7,
  })
  const [record] = await records(shares.id)
  expect(record).toMatchObject({
    status: 'manual',
    currency: 'USD',
    amount: 30,
    actual_amount: 27,
    cash_div_tax: 0.3,
  })
  expect((await get<DividendAnalysis>(`${dividends}/`)).total_earned).toBe(210)
  expect((await get<DividendForecast>(`${dividends}/forecast`)).items[0]).toMatchObject({
    annual_frequency: 1,
  })
  const refused = await send('POST', `${dividends}/records`, { asset_id: shares.id, ex_date: '2026-04-01' })
  expect(refused.status).toBe(422)

  // Choosing a cash account for the dividend doesn't change the received amount.
  const [dollars] = await get<CashAccount[]>('/cash/accounts?ensure=true&currency=USD')
  const chosen = { sync_transaction: true, dividend_type: 'cash', cash_account_id: dollars!.id }
  await ask('PUT', `${dividends}/records/${record!.record_id}`, { ...record, ...chosen })
  expect(await get('/cash/accounts?currency=USD')).toMatchObject([{ balance: 27 }])

  // A correction of the dividend changes its transaction, and deleting the transaction deletes the dividend.
  const shown = async () => (await records(shares.id)).map(({ ex_date, amount }) => [ex_date, amount])
  await ask('PUT', `${dividends}/records/${record!.record_id}`, {
    ...record,
    quantity: 80,
    actual_amount: 20,
    sync_transaction: true,
    dividend_type: 'cash',
  })
  const [entry] = await ledger()
  expect([entry!.gross_amount, await shown()]).toEqual([24, [['2026-03-02', 24]]])
  const change = { date: '2026-03-09', original_amount: 50, gross_amount: 50 }
  await ask('PUT', `/transactions/${entry!.id}`, change)
  expect(await shown()).toEqual([['2026-03-09', 50]])
  await ask('DELETE', `/transactions/${entry!.id}`)
  expect(await shown()).toEqual([])
})

test('forecasts the dividends of the last year again, also those from before the purchase', async () => {
  const { add } = await open('2026-05-04')
  const bank = await add('a-609101', 1000)
  const [, last] = await records(bank.id)
  expect(last!.ex_date.slice(0, 4)).toBe('2025')
  expect(await get(`${dividends}/forecast`)).toMatchObject({
    total_forecast: round(last!.cash_div_tax * 1000, 2),
  })
})

test('counts an annual dividend once per year, even if its date changes', () => {
  const count = (...dates: string[]) =>
    yearOfPayments(
      dates.map((date) => ({ date, perUnit: 1 })),
      '2026-07-01',
    ).map(({ date }) => date)
  expect(count('2025-07-10', '2026-06-22')).toEqual(['2026-06-22'])
  expect(count('2025-06-12')).toEqual(['2025-06-12'])
  expect(count('2025-05-02')).toEqual([])
  const quarters = ['2025-09-15', '2025-12-15', '2026-03-16', '2026-06-15']
  expect(count('2025-06-16', ...quarters)).toEqual(quarters)
  const months = Array.from({ length: 14 }, (_, month) =>
    new Date(Date.UTC(2025, 4 + month, 28)).toISOString().slice(0, 10),
  )
  expect(count(...months)).toHaveLength(12)
})

beforeEach(() => setDay('2026-07-20'))
