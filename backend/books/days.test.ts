import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Asset, InterestDetail, PrincipalChanges } from '../../src/api/assets'
import type { CashAccount } from '../../src/api/cash'
import { dayInChina, shiftDays } from '../../src/api/days'
import type { HomeStats } from '../../src/api/home'
import type { RecurringRecordPage } from '../../src/api/plans'
import type { Portfolio } from '../../src/api/portfolios'
import type { ProfitOverview } from '../../src/api/profit'
import type { Transaction } from '../../src/api/trades'
import { ask, closeBackend, openBackend, setDay, signIn } from '../testBackend'

/** The ledger's figures on consecutive days. */
let portfolio_id: string

beforeEach(async () => {
  setDay('2026-03-02')
  openBackend()
  await signIn()
  portfolio_id = (await ask<Portfolio>('POST', '/portfolios/', { name: '测试' })).id
})
afterEach(closeBackend)

const addCustom = (more: object) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, is_custom: true, name: '活期', ...more })
const addFund = (quantity: number) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, system_asset_id: 'a-980101-otc', quantity })
const record = (asset: Asset, more: object, expected?: number) =>
  ask('POST', '/transactions/', { asset_id: asset.id, type: 'buy', date: '2026-03-02', ...more }, expected)
const priceOn = async ({ id }: Asset, date: string) =>
  (await ask<{ original_price: number }>('GET', `/assets/${id}/snapshot-price?date=${date}`)).original_price
const valueOf = async (asset: Asset) => (await ask<Asset>('GET', `/assets/${asset.id}`)).original_amount

test("completes a Saturday's order with Monday's price and date, whichever request comes first", async () => {
  const deposit = await addCustom({ original_amount: 5000 })
  const fund = await addFund(1000)
  setDay('2026-03-07')
  await ask('POST', '/pending-transactions/', {
    asset_id: fund.id,
    direction: 'buy',
    nav_date: '2026-03-07',
    amount: 1001,
    fee: 1,
    linked_asset_id: deposit.id,
  })
  await ask('POST', '/pending-transactions/', {
    asset_id: fund.id,
    direction: 'buy',
    nav_date: '2026-03-07',
    amount: 5,
  })
  setDay('2026-03-09')
  expect(await valueOf(deposit)).toBe(5000)

  setDay('2026-03-10')
  // Orders are also completed if the app only requests the total.
  const home = await ask<{ totalAssets: number }>('GET', '/assets/home-stats')
  const price = await priceOn(fund, '2026-03-09')
  const bought = Math.round((1000 / price) * 100) / 100
  const worth = Math.round((1000 + bought) * price * 100) / 100
  expect(home.totalAssets).toBeCloseTo(3999 + worth, 2)
  const [order] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${fund.id}&type=buy`)
  expect(order).toMatchObject({ date: '2026-03-09T00:00:00', quantity: bought, original_amount: 1001 })
  const [paid] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${deposit.id}&type=sell`)
  expect(paid).toMatchObject({ date: '2026-03-09T00:00:00', original_amount: 1001 })
  // The other order still lacks its fee.
  expect(await ask('GET', '/pending-transactions/')).toMatchObject([{ nav_date: '2026-03-09' }])
  const completed = await ask('GET', '/pending-transactions/records')
  expect(completed).toMatchObject({ items: [{ nav_date: '2026-03-09', final_price: price }] })

  // A purchase at Monday's price only costs its fee on Monday.
  const friday = await priceOn(fund, '2026-03-06')
  const { holding_pnl } = await ask<Asset>('GET', `/assets/${fund.id}`)
  expect(holding_pnl).toBeCloseTo(1000 * (price - friday) - 1, 1)
})

test('an order that exceeds the balance waits until the balance suffices', async () => {
  const deposit = await addCustom({ original_amount: 500 })
  const fund = await addFund(1000)
  const order = { asset_id: fund.id, direction: 'buy', nav_date: '2026-03-02', amount: 800, fee: 0 }
  await ask('POST', '/pending-transactions/', { ...order, linked_asset_id: deposit.id })
  setDay('2026-03-03')
  expect(await ask('GET', '/pending-transactions/')).toHaveLength(1)
  expect(await valueOf(deposit)).toBe(500)
  await record(deposit, { original_amount: 400 })
  expect(await valueOf(deposit)).toBe(100)
  expect(await ask('GET', '/pending-transactions/')).toEqual([])
})

test("a purchase is paid with the proceeds of the same day's sale, even if it was ordered first", async () => {
  const deposit = await addCustom({ original_amount: 500 })
  const fund = await addFund(1000)
  const order = { asset_id: fund.id, nav_date: '2026-03-02', fee: 0, linked_asset_id: deposit.id }
  await ask('POST', '/pending-transactions/', { ...order, direction: 'buy', amount: 800 })
  await ask('POST', '/pending-transactions/', { ...order, direction: 'sell', quantity: 900 })
  setDay('2026-03-03')
  expect(await ask('GET', '/pending-transactions/')).toEqual([])
})

/** Accounts that pay for orders. `correct` enters the balance that the bank or platform shows. */
const payers = {
  async card(balance: number) {
    const card = await addCustom({ original_amount: balance })
    return {
      source: { linked_asset_id: card.id },
      balance: () => valueOf(card),
      async correct(shown: number) {
        const change = shown - (await valueOf(card))!
        await record(card, { type: 'adjustment', date: dayInChina(new Date()), original_amount: change })
      },
    }
  },
  async 'money-market fund'(quantity: number) {
    const fund = await ask<Asset>('POST', '/assets/', {
      portfolio_id,
      system_asset_id: 'a-980501-otc',
      quantity,
    })
    return {
      source: { linked_asset_id: fund.id },
      balance: () => valueOf(fund),
      correct: (shown: number) => ask('POST', `/assets/${fund.id}/align`, { quantity: shown }),
    }
  },
  async 'cash account'(amount: number) {
    const [cash] = await ask<CashAccount[]>('GET', '/cash/accounts?ensure=true&currency=CNY')
    const entry = (body: object) => ask('POST', '/cash/entries', { currency: 'CNY', ...body })
    await entry({ entry_type: 'deposit', amount })
    return {
      source: { cash_account_id: cash!.id },
      balance: async () => (await ask<CashAccount[]>('GET', '/cash/accounts'))[0]!.balance,
      correct: (shown: number) => entry({ entry_type: 'adjust', target_balance: shown }),
    }
  },
}

test.each(
  Object.entries(payers).flatMap(([name, open]) => [
    { name, open, when: 'before the order', had: 5000, shown: 2000, left: 1000 },
    { name, open, when: 'after it was charged', had: 5000, shown: 3900, left: 3900 },
    { name, open, when: 'after it was charged and more money arrived', had: 5000, shown: 9000, left: 9000 },
    { name, open, when: 'after it was charged with everything', had: 1000, shown: 0, left: 0 },
    { name, open, when: 'before it was charged', had: 5000, shown: 5000, left: 4000 },
  ]),
)('a waiting order is paid once if the user corrects the $name $when', async ({ open, when, ...amounts }) => {
  const payer = await open(amounts.had)
  const fund = await addFund(1000)
  const order = { asset_id: fund.id, direction: 'buy', amount: 1000, fee: 0, ...payer.source }
  const place = () => ask('POST', '/pending-transactions/', { ...order, nav_date: '2026-03-07' })
  // A Saturday's order gets Monday's price.
  setDay('2026-03-07')
  if (when !== 'before the order') await place()
  vi.setSystemTime('2026-03-07T20:00:00+08:00')
  await payer.correct(amounts.shown)
  vi.setSystemTime('2026-03-07T21:00:00+08:00')
  if (when === 'before the order') await place()
  setDay('2026-03-10')
  expect(await payer.balance()).toBeCloseTo(amounts.left, -1)
  expect(await ask('GET', '/pending-transactions/')).toEqual([])
})

test.each(
  Object.entries(payers).flatMap(([name, open]) => [
    { name, open, when: 'after each one', corrected: { '2026-03-07': 4000, '2026-03-08': 3000 } },
    { name, open, when: 'once their price is known', corrected: { '2026-03-10': 3000 } },
    { name, open, when: 'then, also because of other income', corrected: { '2026-03-10': 5500 } },
  ]),
)('two orders that the user completes are paid once if the $name is corrected $when', async (given) => {
  const payer = await given.open(5000)
  const fund = await addFund(1000)
  const orders: { id: string }[] = []
  for (const day of ['2026-03-07', '2026-03-08', '2026-03-10'] as const) {
    setDay(day)
    const order = { asset_id: fund.id, direction: 'buy', amount: 1000, nav_date: day, ...payer.source }
    if (day !== '2026-03-10') orders.push(await ask('POST', '/pending-transactions/', order))
    vi.setSystemTime(`${day}T20:00:00+08:00`)
    const shown = (given.corrected as Partial<Record<string, number>>)[day]
    if (shown) await payer.correct(shown)
  }
  const stated = await payer.balance()
  for (const { id } of orders) await ask('PUT', `/pending-transactions/${id}`, { fee: 0 })
  expect(await payer.balance()).toBeCloseTo(stated!, -1)
})

test.each(Object.entries(payers))(
  "a plan's purchase is paid once if it is deleted and restored after the %s was corrected",
  async (_, open) => {
    const payer = await open(5000)
    const fund = await addFund(1000)
    await ask('PUT', '/cash/settings', { link_mode: 'auto' })
    const plan = { type: 'buy', amount: 300, frequency: 'monthly', day_of_month: 3, start_date: '2026-03-03' }
    await ask('POST', `/recurring-plans/?asset_id=${fund.id}`, { ...plan, ...payer.source })
    setDay('2026-03-03')
    await ask('GET', '/assets/')
    await payer.correct(2000)
    setDay('2026-03-05')
    const { items } = await ask<RecurringRecordPage>('GET', '/recurring-plans/account-records')
    await ask('DELETE', `/transactions/${items[0]!.transaction_id}`)
    await ask('POST', `/recurring-plans/records/${items[0]!.id}/unrevoke`)
    expect(await payer.balance()).toBeCloseTo(2000, -1)
  },
)

test('a purchase is paid once if it is moved to the day on which its payer was corrected', async () => {
  const payer = await payers['money-market fund'](5000)
  const fund = await addFund(1000)
  setDay('2026-03-03')
  await payer.correct(4000)
  setDay('2026-03-04')
  const bought = { date: '2026-03-04', quantity: 800, original_amount: 1000, ...payer.source }
  const { id } = (await record(fund, bought)) as { id: string }
  for (const [date, left] of [
    ['2026-03-03', 4000],
    ['2026-03-04', 3000],
  ] as const) {
    await ask('PUT', `/transactions/${id}`, { date })
    expect(await payer.balance()).toBeCloseTo(left, -1)
  }
})

test.each([
  { when: 'was added', stated: undefined, left: 4000 },
  { when: 'received a salary', stated: 9000, left: 8000 },
  { when: 'was corrected to include it', stated: 4000, left: 4000 },
  { when: 'was corrected to less than its price', stated: 500, left: 500 },
])('a purchase is paid once if it is recorded the day after its payer $when', async ({ stated, left }) => {
  const payer = await payers['money-market fund'](5000)
  const fund = await addFund(1000)
  const date = dayInChina(new Date())
  if (stated) await payer.correct(stated)
  setDay(shiftDays(date, 1))
  const bought = { date, quantity: 800, original_amount: 1000, ...payer.source }
  await ask('POST', '/transactions/preview', { asset_id: fund.id, type: 'buy', ...bought })
  await record(fund, bought)
  expect(await payer.balance()).toBeCloseTo(left, -1)
})

test("calculates small deposits' interest to the cent, and keeps past interest after a correction", async () => {
  setDay('2025-03-03')
  const terms = { interest_enabled: true, annual_rate: 0.015, interest_days_basis: 365 }
  const deposit = await addCustom({ original_amount: 100, custom_start_date: '2025-03-03', ...terms })
  const earned = async () => {
    const asset = await ask<Asset>('GET', `/assets/${deposit.id}`)
    const { total, months } = await ask<InterestDetail>('GET', `/assets/${deposit.id}/interest-detail`)
    const latest = months[0]?.items[0]?.interest
    expect([total, latest]).toEqual([asset.cumulative_interest_original, asset.today_interest])
    return [total, asset.price_date]
  }
  // On two days the interest is below half a cent.
  setDay('2025-03-04')
  expect(await earned()).toEqual([0.01, '2025-03-04'])
  // 365 days of 100 × 1.5 % ÷ 365.
  setDay('2026-03-02')
  expect(await earned()).toEqual([1.5, '2026-03-02'])
  await record(deposit, { type: 'adjustment', original_amount: 36_400 })
  // The day of the correction already counts with the new value: 364 days of 100 and one of 36,500.
  expect(await earned()).toEqual([3, '2026-03-02'])
  const total = async () => (await ask<HomeStats>('GET', '/assets/home-stats')).depositInterest
  expect(await total()).toBe(1.5)
  await record(deposit, { type: 'sell', original_amount: 36_500 })
  expect(await total()).toBe(null)
})

test('a deposit that is renewed at another rate keeps the interest of its former term', async () => {
  const dates = { custom_start_date: '2026-03-02', custom_maturity_date: '2026-03-12' }
  const terms = { ...dates, interest_enabled: true, annual_rate: 0.0365, interest_days_basis: 365 }
  const deposit = await addCustom({ original_amount: 10_000, ...terms })
  const change = (more: object) => ask('PUT', `/assets/${deposit.id}`, Object.assign(terms, more))
  const earned = async () => (await ask<InterestDetail>('GET', `/assets/${deposit.id}/interest-detail`)).total
  setDay('2026-03-14')
  // A corrected rate applies to the whole term.
  await change({ annual_rate: 0.073 })
  expect(await earned()).toBe(20)
  await change({ custom_maturity_date: '2027-03-12' })
  await change({ annual_rate: 0.0365 })
  expect(await earned()).toBe(23)
  setDay('2026-03-15')
  expect(await earned()).toBe(24)
  // The renewal was a mistake, and so was the rate.
  await change({ custom_maturity_date: '2026-03-12' })
  await change({ annual_rate: 0.073 })
  expect(await earned()).toBe(20)
})

test.each([
  { story: 'a renewal in the week before', until: '2026-03-12', day: '2026-03-06', total: 18 },
  { story: 'a renewal afterwards', until: '2026-03-12', day: '2026-03-13', total: 18 },
  { story: 'a correction right after adding the deposit', until: '2026-03-05', day: '2026-03-02', total: 28 },
])('only a renewal keeps the former rate until the maturity date: $story', async ({ until, day, total }) => {
  const dates = { custom_start_date: '2026-03-02', custom_maturity_date: until }
  const terms = { ...dates, interest_enabled: true, annual_rate: 0.0365, interest_days_basis: 365 }
  const { id } = await addCustom({ original_amount: 10_000, ...terms })
  setDay(day)
  await ask('PUT', `/assets/${id}`, { ...terms, custom_maturity_date: '2027-03-12', annual_rate: 0.073 })
  setDay('2026-03-15')
  expect((await ask<InterestDetail>('GET', `/assets/${id}/interest-detail`)).total).toBe(total)
})

test.each([
  { start: '2025-03-02', changed: '2025-09-01', opened: '2025-03-02' },
  // Renewed with a new start.
  { start: '2026-04-01', changed: '2026-03-20', opened: '2026-03-02' },
])("lists a principal's changes with their dates if the interest starts on $start", async (dates) => {
  const deposit = await addCustom({ original_amount: 5000 })
  setDay('2026-04-01')
  await record(deposit, { type: 'sell', original_amount: 1000, date: dates.changed })
  const terms = { interest_enabled: true, annual_rate: 0.02, custom_start_date: dates.start }
  await ask('PUT', `/assets/${deposit.id}`, terms)
  const { items } = await ask<PrincipalChanges>('GET', `/assets/${deposit.id}/principal-changes`)
  expect(items).toMatchObject([
    { change_date: dates.changed, amount: -1000 },
    { change_date: dates.opened, amount: 5000 },
  ])
})

test('a transaction with a future date changes nothing until that day', async () => {
  const deposit = await addCustom({ original_amount: 5000 })
  await record(deposit, { type: 'buy', original_amount: 700, date: '2026-03-05' })
  await record(deposit, { type: 'sell', original_amount: 5701, date: '2026-03-06' }, 422)
  await record(deposit, { type: 'adjustment', original_amount: 9, date: '2026-03-05' }, 422)
  expect(await valueOf(deposit)).toBe(5000)
  const principal = () => ask('GET', `/assets/${deposit.id}/principal-changes`)
  expect(await principal()).toMatchObject({ total: 2, current_principal: 5000 })
  setDay('2026-03-05')
  expect(await valueOf(deposit)).toBe(5700)
  expect(await principal()).toMatchObject({ current_principal: 5700 })
})

test('a correction sets the value of its own day, and later transactions still count', async () => {
  const deposit = await addCustom({ original_amount: 5000 })
  await record(deposit, { date: '2026-03-06', original_amount: 700 })
  setDay('2026-03-10')
  // The app sends the change of the value together with the value before.
  const correction = {
    type: 'adjustment',
    date: '2026-03-04',
    original_amount: -600,
    remark: '[修正后资产:5100]',
  }
  const { id } = (await record(deposit, correction)) as { id: string }
  expect(await valueOf(deposit)).toBe(5800)
  await record(deposit, { date: '2199-01-01', original_amount: 1 }, 422)

  // Saving the correction with another remark keeps its value, also after an earlier transaction was added.
  const save = (change: object) =>
    ask('PUT', `/transactions/${id}`, {
      date: '2026-03-04T00:00:00',
      remark: '[修正后资产:5100] 年终',
      ...change,
    })
  await save({})
  expect(await valueOf(deposit)).toBe(5800)
  await record(deposit, { date: '2026-03-03', original_amount: 20 })
  await save({})
  expect(await valueOf(deposit)).toBe(5820)
  // On another date, the correction sets the value of that day. The asset's initial value is older.
  await save({ date: '2026-03-07T00:00:00' })
  expect(await valueOf(deposit)).toBe(5100)
  await save({ date: '2026-02-02T00:00:00' })
  expect(await valueOf(deposit)).toBe(5820)
})

test('deleting a correction also deletes the profits that were entered with it', async () => {
  const deposit = await addCustom({ original_amount: 5000, manual_holding_pnl_original: 123.45 })
  const profits = async () => {
    const { manual_holding_pnl_original: position, cumulative_pnl_original: all } = await ask<Asset>(
      'GET',
      `/assets/${deposit.id}`,
    )
    return [position, all]
  }
  const correct = async (expected: object) => {
    const correction = { type: 'adjustment', remark: '[修正后资产:5100]' }
    const { id: transaction_id } = (await record(deposit, correction)) as { id: string }
    await ask('PATCH', `/assets/${deposit.id}`, { ...expected, transaction_id })
    return () => ask('DELETE', `/transactions/${transaction_id}`)
  }
  const deleteFirst = await correct({ manual_holding_pnl_original: 77.7, cumulative_pnl_original: 80 })
  const deleteSecond = await correct({ manual_holding_pnl_original: 90 })
  expect(await profits()).toEqual([90, 80])
  await deleteFirst()
  expect(await profits()).toEqual([90, undefined])
  await deleteSecond()
  expect(await profits()).toEqual([123.45, undefined])

  const deleteThird = await correct({ manual_holding_pnl_original: 60, cumulative_pnl_original: 70 })
  await ask('PATCH', `/assets/${deposit.id}`, { manual_holding_pnl_original: 65 })
  expect(await profits()).toEqual([65, 70])
  await deleteThird()
  expect(await profits()).toEqual([65, undefined])
})

test('only the cumulative profit of a custom asset remains after everything was withdrawn', async () => {
  await addCustom({ name: '私募', original_amount: 10_000, manual_holding_pnl_original: 2000 })
  const profits = { manual_holding_pnl_original: 3000, cumulative_pnl_original: 3000 }
  const deposit = await addCustom({ original_amount: 5000, ...profits })
  const total = () => ask('GET', '/analysis/profit/overview')
  expect(await total()).toMatchObject({ total_pnl: 5000, return_rate: 0.5, cumulative_pnl: 3000 })
  await record(deposit, { type: 'sell', original_amount: 5000 })
  expect(await total()).toMatchObject({ total_pnl: 2000, return_rate: 0.25, cumulative_pnl: 3000 })
  setDay('2026-03-03')
  await ask('PATCH', `/assets/${deposit.id}`, { cumulative_pnl_original: 3100 })
  await record(deposit, { original_amount: 700, date: '2026-03-03' })
  expect(await total()).toMatchObject({ total_pnl: 2000, cumulative_pnl: 3100 })
  // The next withdrawal is recorded before its date.
  await record(deposit, { type: 'sell', original_amount: 700, date: '2026-03-05' })
  setDay('2026-03-04')
  await ask('PATCH', `/assets/${deposit.id}`, { manual_holding_pnl_original: 5 })
  expect(await total()).toMatchObject({ total_pnl: 2005, cumulative_pnl: 3100 })
  setDay('2026-03-06')
  await record(deposit, { original_amount: 700, date: '2026-03-06' })
  expect(await total()).toMatchObject({ total_pnl: 2000, cumulative_pnl: 3100 })
})

test("a custom asset's profits can be switched off, until the user states them again", async () => {
  const profits = { manual_holding_pnl_original: 300, cumulative_pnl_original: 400 }
  const { id } = await addCustom({ original_amount: 5000, ...profits })
  const shown = async () => {
    const { position_pnl, cumulative_pnl } = await ask<Asset>('GET', `/assets/${id}`)
    const totals = await ask<ProfitOverview>('GET', '/analysis/profit/overview')
    expect([totals.total_pnl, totals.cumulative_pnl]).toEqual([position_pnl ?? null, cumulative_pnl ?? null])
    return [position_pnl, cumulative_pnl]
  }
  const switchTo = (isOn: boolean) =>
    ask('PATCH', `/assets/${id}/profit-display`, { enable_cost_pnl: isOn, enable_cumulative_pnl: isOn })
  await switchTo(false)
  expect(await shown()).toEqual([undefined, undefined])
  await switchTo(true)
  expect(await shown()).toEqual([300, 400])
  await switchTo(false)
  await ask('PATCH', `/assets/${id}`, { manual_holding_pnl_original: 350 })
  expect(await shown()).toEqual([350, undefined])
})

test('a position that was closed and reopened has an annual return', async () => {
  const terms = { portfolio_id, system_asset_id: 'a-609101', add_mode: 'transaction' }
  const first = { first_tx_date: '2024-01-02', first_tx_price: 100, first_tx_quantity: 100, first_tx_fee: 0 }
  const share = await ask<Asset>('POST', '/assets/', { ...terms, ...first, xirr_enabled: true })
  // 10,000 became 14,400 in two years.
  await record(share, { type: 'sell', quantity: 100, original_amount: 14_400, date: '2026-01-01' })
  const { original_price: price } = await ask<Asset>('GET', `/assets/${share.id}`)
  await record(share, { quantity: 100, original_amount: 100 * price!, date: '2026-03-02' })
  const { xirr, first_tx_date } = await ask<Asset>('GET', `/assets/${share.id}`)
  expect(xirr).toBeCloseTo(20, 0)
  expect(first_tx_date).toBe('2024-01-02')
})

test('the holding period begins with the earliest record, also for an opening position', async () => {
  const fund = await addFund(1000)
  expect(fund.holding_days).toBeUndefined()
  await ask('PUT', `/portfolios/${portfolio_id}/display-settings`, { enable_holding_days: true })
  setDay('2026-03-12')
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({
    first_tx_date: '2026-03-02',
    holding_days: 10,
  })
})

test("shows a plan's next date on all pages, and continues after its payment account was deleted", async () => {
  const deposit = await addCustom({ original_amount: 5000 })
  const fund = await addFund(1000)
  const source = { linked_asset_id: deposit.id }
  // Each Wednesday.
  await ask('POST', `/recurring-plans/?asset_id=${fund.id}`, {
    type: 'buy',
    amount: 100,
    frequency: 'weekly',
    day_of_week: 3,
    start_date: '2026-03-13',
    ...source,
  })
  await ask('PUT', `/assets/${fund.id}/dividend-preference`, source)
  await ask('PUT', '/cash/settings', { excluded_asset_ids: [deposit.id, fund.id] })
  const order = { asset_id: fund.id, direction: 'buy', nav_date: '2026-03-12', amount: 101, fee: 1 }
  await ask('POST', '/pending-transactions/', { ...order, ...source })
  setDay('2026-03-12')
  const planned = { next_execute_date: '2026-03-18' }
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ ...source, recurring_plans: [planned] })

  await ask('DELETE', `/assets/${deposit.id}`)
  const none = { linked_asset_id: null }
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ ...none, recurring_plans: [none] })
  expect(await ask('GET', '/pending-transactions/')).toMatchObject([none])
  expect(await ask('GET', '/cash/settings')).toMatchObject({ excluded_asset_ids: [fund.id] })
  setDay('2026-03-13')
  expect(await ask('GET', `/transactions/?asset_id=${fund.id}&type=buy`)).toMatchObject([
    { date: '2026-03-12T00:00:00', original_amount: 101 },
  ])
})

test('a transaction in dollars in an earlier year has the same cost, however it was recorded', async () => {
  const date = '2023-05-04'
  const terms = { portfolio_id, system_asset_id: 'us-lksp', add_mode: 'transaction' }
  const first = { first_tx_date: date, first_tx_price: 100, first_tx_quantity: 10, first_tx_fee: 0 }
  const share = await ask<Asset>('POST', '/assets/', { ...terms, ...first })
  const { rate } = await ask<{ rate: number }>('GET', `/exchange-rates/latest/USD/CNY?date=${date}`)
  const newest = await ask<{ rate: number }>('GET', '/exchange-rates/latest/USD/CNY')
  expect(newest.rate).not.toBe(rate)
  const [bought] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${share.id}`)
  expect(bought!.amount).toBeCloseTo(1000 * rate, 2)

  const other = '2023-06-05'
  const moved = await ask<{ rate: number }>('GET', `/exchange-rates/latest/USD/CNY?date=${other}`)
  await ask('PUT', `/transactions/${bought!.id}`, { date: other, original_amount: 1000 })
  const detail = await ask<Transaction>('GET', `/transactions/${bought!.id}/detail`)
  expect([detail.original_amount, detail.exchange_rate]).toEqual([1000, moved.rate])
  expect(detail.amount).toBeCloseTo(1000 * moved.rate, 2)
})

test('a sale whose purchase was deleted leaves no negative figures, and the holding says so', async () => {
  const fund = await addFund(0)
  const price = await priceOn(fund, '2026-02-27')
  const trade = (type: string, date: string, quantity: number) =>
    record(fund, { type, date, quantity, original_amount: quantity * price, original_price: price })
  const bought = (await trade('buy', '2026-02-24', 100)) as Transaction
  await trade('sell', '2026-02-25', 80)
  await trade('buy', '2026-02-26', 50)
  await ask('DELETE', `/transactions/${bought.id}`)
  const { quantity, original_amount, is_oversold, cumulative_pnl } = await ask<Asset>(
    'GET',
    `/assets/${fund.id}`,
  )
  expect([quantity, is_oversold]).toEqual([50, true])
  expect(original_amount).toBeCloseTo(50 * price, 1)
  // Units that were sold without a recorded purchase have neither gain nor loss.
  expect(cumulative_pnl).toBeCloseTo(0, 1)
  const { totalAssets } = await ask<{ totalAssets: number }>('GET', '/assets/home-stats')
  expect(totalAssets).toBe(original_amount)

  // No more can be sold than is held. Existing oversold positions can still be sold, corrected and explained.
  const sale = { type: 'sell', date: '2026-02-27', quantity: 51, original_amount: 51 }
  const refusal = { detail: '卖出份额超过当时持有的份额' }
  expect(await record(fund, sale, 422)).toMatchObject(refusal)
  expect(await ask('POST', '/transactions/preview', { asset_id: fund.id, ...sale }, 422)).toMatchObject(
    refusal,
  )
  await record(fund, { type: 'adjustment', date: '2026-02-27', quantity: -10 })
  await record(fund, { ...sale, quantity: 40 })
  // There were enough units on that day, but a later sale needs them.
  expect(await record(fund, { ...sale, date: '2026-02-26', quantity: 5 }, 422)).toMatchObject({
    detail: '记上这笔后，之后卖出的份额会超过持有的份额',
  })
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ quantity: 0, is_oversold: true })
  await trade('buy', '2026-02-24', 80)
  expect(await ask('GET', `/assets/${fund.id}`)).toMatchObject({ quantity: 0, is_oversold: false })
})
