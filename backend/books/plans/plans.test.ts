import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Asset } from '../../../src/api/assets'
import type { Notification } from '../../../src/api/messages'
import type { RecurringPlan, RecurringRecord, RecurringRecordPage } from '../../../src/api/plans'
import type { Portfolio } from '../../../src/api/portfolios'
import type { Transaction } from '../../../src/api/trades'
import { ask, closeBackend, openBackend, setDay, signIn } from '../../testBackend'
import { nextExecution } from './schedule'

/** The executions of recurring plans on consecutive days. */
let portfolio_id: string

beforeEach(async () => {
  setDay('2026-09-21')
  openBackend()
  await signIn()
  portfolio_id = (await ask<Portfolio>('POST', '/portfolios/', { name: '测试' })).id
})
afterEach(closeBackend)

const addDeposit = (original_amount: number, name = '活期') =>
  ask<Asset>('POST', '/assets/', { portfolio_id, is_custom: true, name, original_amount })
const addListed = (system_asset_id: string, more = {}) =>
  ask<Asset>('POST', '/assets/', { portfolio_id, system_asset_id, quantity: 1000, ...more })
const addFund = () => addListed('a-980101-otc')
const valueOf = async ({ id }: Asset) => (await ask<Asset>('GET', `/assets/${id}`)).original_amount
const quantityOf = async ({ id }: Asset) => (await ask<Asset>('GET', `/assets/${id}`)).quantity
const priceOn = async ({ id }: Asset, date: string) =>
  (await ask<{ original_price: number }>('GET', `/assets/${id}/snapshot-price?date=${date}`)).original_price

async function plan(asset: Asset, more: object): Promise<RecurringPlan> {
  const type = asset.is_custom ? 'deposit' : 'buy'
  const body = { type, amount: '1000', frequency: 'monthly', start_date: '2026-09-21', ...more }
  await ask('POST', `/recurring-plans/?asset_id=${asset.id}`, body)
  return (await ask<RecurringPlan[]>('GET', `/recurring-plans/?asset_id=${asset.id}`)).at(-1)!
}
async function records(query = ''): Promise<RecurringRecord[]> {
  return (await ask<RecurringRecordPage>('GET', `/recurring-plans/account-records?limit=100${query}`)).items
}

test.each<
  [
    schedule: { frequency: string; day_of_month?: number; day_of_week?: number },
    upTo: string,
    expected: string[],
  ]
>([
  // 1 to 7 October are holidays, and 1 November is a Sunday.
  [{ frequency: 'monthly', day_of_month: 1 }, '2026-12-02', ['10-08', '11-02', '12-01']],
  [{ frequency: 'weekly', day_of_week: 4 }, '2026-10-16', ['09-24', '10-08', '10-15']],
  [{ frequency: 'biweekly', day_of_week: 5 }, '2026-10-24', ['09-25', '10-09', '10-23']],
  [{ frequency: 'daily' }, '2026-10-09', ['09-28', '09-29', '09-30', '10-08', '10-09']],
])(
  '%o runs once for each due day, whether somebody asks daily or after weeks',
  async (schedule, upTo, expected) => {
    const start_date = schedule.frequency === 'daily' ? '2026-09-26' : '2026-09-21'
    const asked = await addFund()
    const forgotten = await addFund()
    await plan(asked, { ...schedule, start_date })
    const day = new Date()
    while (day.toISOString().slice(0, 10) < upTo) {
      day.setDate(day.getDate() + 1)
      vi.setSystemTime(day)
      await records()
    }
    const days = async ({ id }: Asset) =>
      (await records(`&asset_id=${id}`)).map(({ scheduled_date }) => scheduled_date!.slice(5)).reverse()
    expect(await days(asked)).toEqual(expected)

    setDay('2026-09-21')
    await plan(forgotten, { ...schedule, start_date })
    setDay(upTo)
    expect(await days(forgotten)).toEqual(expected)
  },
)

test('plans through Hong Kong Connect are executed when both markets are open', async () => {
  const runs = async (is_hk_connect: boolean, day_of_month: number) => {
    const share = await addListed('hk-09801', { is_hk_connect })
    const { next_execute_date } = await plan(share, { day_of_month })
    return next_execute_date
  }
  // The Hong Kong market is open during the mainland's holiday.
  expect([await runs(false, 2), await runs(true, 2)]).toEqual(['2026-10-02', '2026-10-08'])
  const [before] = await ask<Asset[]>('GET', '/assets/')
  await ask('PUT', `/assets/${before!.id}`, { is_hk_connect: true })
  setDay('2026-10-20')
  const days = (await records(`&asset_id=${before!.id}`)).map(({ scheduled_date }) => scheduled_date)
  expect(days).toEqual(['2026-10-08'])
  setDay('2026-12-22')
  expect(await runs(true, 25)).toBe('2026-12-28')
})

test.each([
  ['on after the run of its month', false, ['2026-10-02'], '2026-11-02'],
  ['off before that', true, ['2026-10-08'], '2026-11-02'],
])(
  'a plan is executed once a month, also after Hong Kong Connect was switched %s and the plan saved again',
  async (_, isConnect, runs, nextExecuteDate) => {
    const share = await addListed('hk-09801', { is_hk_connect: isConnect })
    const { id, ...planned } = await plan(share, { day_of_month: 2 })
    setDay('2026-10-05')
    await records()
    await ask('PUT', `/assets/${share.id}`, { is_hk_connect: !isConnect })
    const change = (body: object) => ask('PUT', `/recurring-plans/${id}`, body)
    await change({ ...planned, remark: '每月' })
    if (!isConnect) for (const status of ['paused', 'active']) await change({ status })
    setDay('2026-10-20')
    expect((await records()).map(({ scheduled_date }) => scheduled_date)).toEqual(runs)
    const [after] = await ask<RecurringPlan[]>('GET', `/recurring-plans/?asset_id=${share.id}`)
    expect(after).toMatchObject({ next_execute_date: nextExecuteDate, amount: 1000 })
  },
)

test('an execution waits for its price, then changes the holding and the payment account', async () => {
  const deposit = await addDeposit(1500)
  const fund = await addFund()
  const created = await plan(fund, {
    frequency: 'weekly',
    day_of_week: 2,
    linked_asset_id: deposit.id,
    fee_mode: 'percent',
    fee_value: '1.5',
    remark: '养老',
  })
  expect(created).toMatchObject({ next_execute_date: '2026-09-22', executed_count: 0, amount: 1000 })

  setDay('2026-09-22')
  expect(await records()).toMatchObject([{ status: 'pending', amount: 1000, quantity: null, price: null }])
  expect([await valueOf(deposit), await quantityOf(fund)]).toEqual([1500, 1000])

  setDay('2026-09-23')
  const price = await priceOn(fund, '2026-09-22')
  const bought = Math.round((985.22 / price) * 100) / 100
  const [done] = await records()
  expect(done).toMatchObject({
    status: 'executed',
    amount: 1000,
    quantity: bought,
    price,
    date: '2026-09-22',
  })
  expect([await valueOf(deposit), await quantityOf(fund)]).toEqual([500, 1000 + bought])
  const [trade] = await ask<Transaction[]>('GET', `/transactions/?asset_id=${fund.id}&type=buy`)
  expect(trade).toMatchObject({ id: done!.transaction_id, original_fee: 14.78, remark: '养老' })

  // The next execution exceeds the balance: it fails with a reason and changes nothing.
  setDay('2026-09-30')
  const [failed] = await records()
  expect(failed).toMatchObject({ status: 'failed', failure_reason: '「活期」的余额不足' })
  expect(await valueOf(deposit)).toBe(500)

  // Repeats the execution with another amount and the price of another day.
  const rerun = (body: object, expected = 200) =>
    ask<{ record?: RecurringRecord; detail?: string }>(
      'POST',
      `/recurring-plans/records/${failed!.id}/reexecute`,
      { date: '2026-09-28', amount: 400, fee: 0, price: null, ...body },
      expected,
    )
  for (const [body, status, detail] of [
    [{ date: '2026-09-22' }, 409, /已有同一计划/],
    [{ fee: 400 }, 422, /手续费/],
    [{ price: 0 }, 422, /价格/],
    [{ amount: 501 }, 422, /余额不足/],
  ] as const)
    expect((await rerun(body, status)).detail).toMatch(detail)
  // The money comes from the plan's present payment account.
  const savings = await addDeposit(1000, '零钱')
  await ask('PUT', `/recurring-plans/${created.id}`, { ...created, linked_asset_id: savings.id })
  expect((await rerun({ amount: 600 })).record).toMatchObject({
    status: 'executed',
    amount: 600,
    price: await priceOn(fund, '2026-09-28'),
  })
  expect([await valueOf(deposit), await valueOf(savings)]).toEqual([500, 400])
})

test.each([
  ['had deducted the money', 4000, 4000],
  ["hadn't deducted the money yet", 5000, 4000],
])(
  'a purchase is paid once if its payer was corrected that day when the platform %s',
  async (_, shown, left) => {
    const money = await addListed('a-980501-otc', { quantity: 5000 })
    await plan(await addFund(), { day_of_month: 22, linked_asset_id: money.id })
    setDay('2026-09-22')
    await ask('POST', `/assets/${money.id}/align`, { quantity: shown })
    setDay('2026-09-23')
    expect(await quantityOf(money)).toBeCloseTo(left, -1)
    const [{ id, status }] = (await records()) as [RecurringRecord]
    expect(status).toBe('executed')
    for (const step of ['revoke', 'unrevoke'])
      await ask('POST', `/recurring-plans/records/${id}/${step}`, { reason: '录错' })
    expect(await quantityOf(money)).toBeCloseTo(left, -1)
  },
)

test('a purchase is paid if its payer was corrected that day, but before the plan was made', async () => {
  const deposit = await addDeposit(5000)
  const correction = { asset_id: deposit.id, type: 'adjustment', date: '2026-09-21', original_amount: -1000 }
  await ask('POST', '/transactions/', correction)
  vi.setSystemTime('2026-09-21T11:00:00+08:00')
  await plan(await addFund(), { day_of_month: 21, linked_asset_id: deposit.id })
  setDay('2026-09-22')
  expect(await valueOf(deposit)).toBe(3000)
})

test('money that arrives on a day pays for the purchases of that day, even if their plans are older', async () => {
  const card = await addDeposit(0, '工资卡')
  const savings = await addDeposit(0, '零钱')
  const fund = await addListed('a-519801')
  const tomorrow = { frequency: 'daily', start_date: '2026-09-22' }
  await plan(fund, { ...tomorrow, amount: 500, linked_asset_id: savings.id })
  await plan(savings, { ...tomorrow, amount: 600, linked_asset_id: card.id })
  await plan(card, { ...tomorrow, amount: 1000 })
  setDay('2026-09-22')
  expect((await records()).map(({ status }) => status)).toEqual(['executed', 'executed', 'executed'])
  expect([await valueOf(card), await valueOf(savings)]).toEqual([400, 100])
})

test('a message names the schedule of its execution, also if the plan has changed since', async () => {
  const created = await plan(await addFund(), { frequency: 'weekly', day_of_week: 1 })
  await ask('PUT', `/recurring-plans/${created.id}`, { ...created, day_of_week: 4 })
  setDay('2026-09-22')
  const { data } = await ask<{ data: { list: Notification[] } }>('GET', '/notifications/')
  expect(data.list[0]!.content).toBe('「澜石大盘300指数联接A」2026-09-21 的每周周一定投已执行，并记入交易。')
})

test('correcting, revoking and restoring an execution updates holding, money and history', async () => {
  const deposit = await addDeposit(5000)
  const fund = await addFund()
  await plan(fund, { frequency: 'daily', linked_asset_id: deposit.id, fee_mode: 'percent', fee_value: 1.5 })
  setDay('2026-09-22')
  const [, { id } = { id: '' }] = await records()
  const change = (what: string, body?: object) =>
    ask<{ skipped_create?: boolean }>('POST', `/recurring-plans/records/${id}/${what}`, body)
  const state = async () => {
    const [, record] = await records()
    const bought = Math.round(((await quantityOf(fund))! - 1000) * 100) / 100
    return { status: record?.status, amount: record?.amount, bought, left: await valueOf(deposit) }
  }
  const price = await priceOn(fund, '2026-09-21')
  const unitsFor = (net: number) => Math.round((net / price) * 100) / 100

  const [{ transaction_id: made }] = (await records('&status=executed')) as [RecurringRecord]
  await ask('PUT', `/transactions/${made}`, { remark: '年终奖' })
  await change('edit', { amount: 2000, remark: '录错' })
  expect(await ask('GET', `/transactions/${made}/detail`)).toMatchObject({ remark: '年终奖' })
  expect(await records('&status=executed')).toMatchObject([{ failure_reason: '录错' }])
  await ask('PUT', `/transactions/${made}`, { original_fee: 20 })
  await change('edit', { amount: 2000, remark: '费率有误' })
  expect(await ask('GET', `/transactions/${made}/detail`)).toMatchObject({ original_fee: 20 })
  const corrected = { status: 'executed', amount: 2000, bought: unitsFor(1970.44), left: 3000 }
  expect(await state()).toEqual(corrected)

  await change('revoke', { reason: '实际未扣款', remark: '' })
  expect(await state()).toEqual({ status: 'revoked', amount: 2000, bought: 0, left: 5000 })
  expect(await change('unrevoke')).toEqual({ skipped_create: false })
  expect(await state()).toEqual(corrected)

  // Deleting the transaction revokes the execution. A manually recorded transaction isn't created a second time.
  const [{ transaction_id }] = (await records('&status=executed')) as [RecurringRecord]
  expect(await ask('GET', `/transactions/${transaction_id}/detail`)).toMatchObject({ remark: '年终奖' })
  await ask('DELETE', `/transactions/${transaction_id}`)
  expect(await state()).toMatchObject({ status: 'revoked', left: 5000 })
  expect(await ask('GET', '/recurring-plans/')).toMatchObject([{ executed_count: 0 }])
  await ask('POST', '/transactions/', {
    asset_id: fund.id,
    type: 'buy',
    date: '2026-09-21',
    quantity: 1500,
    original_amount: 2000,
  })
  expect(await change('unrevoke')).toEqual({ skipped_create: true })
  expect(await state()).toMatchObject({ status: 'executed', bought: 1500, left: 5000 })
})

test('a restored execution through Hong Kong Connect uses the confirmed figures with all corrections', async () => {
  const share = await addListed('hk-09801', { is_hk_connect: true })
  await plan(share, { frequency: 'daily' })
  const trade = async () => {
    const [{ transaction_id }] = (await records()) as [RecurringRecord]
    const { date, quantity, amount, fee } = await ask<Transaction>(
      'GET',
      `/transactions/${transaction_id}/detail`,
    )
    return { id: transaction_id, booked: { date, quantity, amount, fee } }
  }
  const { id } = await trade()
  await ask('PUT', `/transactions/${id}`, { date: '2026-09-18', original_fee: 12, quantity: 3 })
  const { booked } = await trade()
  const [record] = (await records()) as [RecurringRecord]
  await ask('PUT', `/recurring-plans/${record.plan_id}`, { status: 'paused' })
  await ask('POST', `/recurring-plans/records/${record.id}/revoke`, { reason: '实际未扣款', remark: '' })
  setDay('2026-11-02')
  await ask('POST', `/recurring-plans/records/${record.id}/unrevoke`)
  expect((await trade()).booked).toEqual(booked)
})

test('a revoked and then restored sale has the corrected amount of its transaction', async () => {
  const share = await addListed('a-609118')
  await plan(share, { type: 'sell', frequency: 'daily', invest_mode: 'fixed_quantity', quantity: 100 })
  const [run] = (await records()) as [RecurringRecord]
  await ask('PUT', `/transactions/${run.transaction_id}`, { original_amount: 1234.5 })
  // The execution had no payment account.
  const deposit = await addDeposit(500)
  await ask('PUT', `/assets/${share.id}/dividend-preference`, { linked_asset_id: deposit.id })
  await ask('POST', `/recurring-plans/records/${run.id}/revoke`, { reason: '其他', remark: '' })
  expect(await records()).toMatchObject([{ status: 'revoked', quantity: 100, amount: 1234.5 }])
  await ask('POST', `/recurring-plans/records/${run.id}/unrevoke`)
  expect(await records()).toMatchObject([{ status: 'executed', quantity: 100, amount: 1234.5 }])
  expect(await valueOf(deposit)).toBe(500)
})

test('a restored execution comes before a later sale of the same day, and costs the same as before', async () => {
  const fund = await addListed('a-980101-otc', { original_cost_price: 1 })
  const { id: linked_asset_id } = await addDeposit(10_000)
  await plan(fund, { frequency: 'daily', linked_asset_id })
  setDay('2026-09-22')
  const [, run] = await records()
  setDay('2026-09-23')
  const sale = { type: 'sell', date: '2026-09-21', quantity: 900, original_amount: 1500 }
  await ask('POST', '/transactions/', { asset_id: fund.id, portfolio_id, ...sale })
  const state = async () => {
    const { quantity, position_cost, position_pnl } = await ask<Asset>('GET', `/assets/${fund.id}`)
    const { items } = await ask<{ items: Transaction[] }>('GET', '/transactions/account-records?limit=100')
    const ledger = items.map(({ type, asset_id }) => [type, asset_id])
    return { quantity, position_cost, position_pnl, ledger }
  }
  const before = await state()
  setDay('2026-09-24')
  await ask('PUT', `/recurring-plans/${run!.plan_id}`, { status: 'paused' })
  const later = await state()
  await ask('POST', `/recurring-plans/records/${run!.id}/revoke`, { reason: '实际未扣款', remark: '' })
  await ask('POST', `/recurring-plans/records/${run!.id}/unrevoke`)
  expect(before.quantity).toBeGreaterThan(100)
  expect(await state()).toEqual(later)
})

test("a revoked execution of a Saturday is listed under that day, and restored with Monday's price", async () => {
  const fund = await addFund()
  await plan(fund, { frequency: 'daily', execution_day_type: 'calendar_day', skip_non_trading_day: 0 })
  setDay('2026-10-27')
  const saturday = async () => (await records()).filter((one) => one.scheduled_date === '2026-10-24')
  const [{ id, date } = { id: '' }] = await saturday()
  expect(date).toBe('2026-10-26')
  await ask('POST', `/recurring-plans/records/${id}/revoke`, { reason: '实际未扣款', remark: '' })
  expect(await saturday()).toMatchObject([{ id, status: 'revoked' }])
  await ask('POST', `/recurring-plans/records/${id}/unrevoke`)
  expect(await saturday()).toMatchObject([{ id, status: 'executed', date }])
})

test('an execution that was paid in cash is only restored while its cash account is open', async () => {
  await ask('PUT', '/cash/settings', { link_mode: 'auto' })
  await ask('GET', '/cash/accounts?ensure=true&currency=CNY')
  await plan(await addListed('a-519801'), { frequency: 'daily' })
  const [{ id } = { id: '' }] = await records()
  const open = (enabled: boolean) => ask('POST', '/cash/accounts/CNY/toggle', { enabled })
  await ask('POST', `/recurring-plans/records/${id}/revoke`, { reason: '实际未扣款', remark: '' })
  await open(false)
  await ask('POST', `/recurring-plans/records/${id}/unrevoke`, undefined, 422)
  await open(true)
  await ask('POST', `/recurring-plans/records/${id}/unrevoke`)
  expect(await ask('GET', '/cash/accounts?currency=CNY')).toMatchObject([{ balance: -1000 }])
})

test('a plan through Hong Kong Connect pays the typed amount in CNY, regardless of the exchange rate', async () => {
  const share = await addListed('hk-09801', { is_hk_connect: true })
  const rate = share.exchange_rate!
  const typed = { amount: 5000 / rate, fee_value: 8.88 / rate }
  await plan(share, { frequency: 'daily', ...typed })
  const inCny = async () => {
    const [{ amount, fee_value, exchange_rate }] = (await ask('GET', '/recurring-plans/')) as [RecurringPlan]
    return [amount, fee_value].map((own) => (Number(own) * exchange_rate!).toFixed(2))
  }
  for (const day of ['2026-09-23', '2026-11-02']) {
    setDay(day)
    expect(await inCny()).toEqual(['5000.00', '8.88'])
  }
  const bought = await ask<Transaction[]>('GET', `/transactions/?asset_id=${share.id}&type=buy&limit=50`)
  expect(bought.length).toBeGreaterThan(20)
  expect(new Set(bought.map(({ exchange_rate }) => exchange_rate)).size).toBeGreaterThan(5)
  expect(new Set(bought.map(({ amount, fee }) => `${amount} ${fee}`))).toEqual(new Set(['5000 8.88']))
})

test('plans by quantity, of custom assets, through Hong Kong Connect and with cash record the right amounts', async () => {
  await ask('PUT', '/cash/settings', { link_mode: 'auto' })
  await ask('GET', '/cash/accounts?ensure=true&currency=CNY')
  const balance = async () =>
    (await ask<{ balance: number }[]>('GET', '/cash/accounts?currency=CNY'))[0]!.balance
  const today = { frequency: 'daily' }

  const deposit = await addDeposit(100)
  await ask(
    'POST',
    `/recurring-plans/?asset_id=${deposit.id}`,
    { type: 'buy', amount: 1, ...today, start_date: '2026-09-21' },
    422,
  )
  await plan(deposit, { ...today, amount: 50 })
  expect([await valueOf(deposit), await balance()]).toEqual([150, 0])

  const share = await addListed('a-609118', { quantity: 500 })
  await plan(share, {
    ...today,
    type: 'sell',
    invest_mode: 'fixed_quantity',
    amount: null,
    quantity: 100,
    fee_value: 5,
  })
  const price = await priceOn(share, '2026-09-21')
  expect((await records('&type=sell'))[0]).toMatchObject({
    status: 'executed',
    quantity: 100,
    price,
    amount: price * 100,
  })
  expect(await balance()).toBeCloseTo(price * 100 - 5, 2)

  const connect = await addListed('hk-09801', { is_hk_connect: true })
  await plan(connect, { ...today, amount: 1000 })
  const [bought] = await records('&type=buy')
  expect(bought).toMatchObject({ is_hk_connect: true, original_currency: 'HKD', amount: 1000 })
  const left = await balance()
  expect(left).toBeCloseTo(price * 100 - 5 - 1000 * bought!.exchange_rate!, 2)

  // A plan without a payment account uses the holding's, not the cash account.
  const paid = await addListed('a-609118')
  await ask('PUT', `/assets/${paid.id}/dividend-preference`, { linked_asset_id: deposit.id })
  await plan(paid, { ...today, amount: 145 })
  expect((await records(`&asset_id=${paid.id}`))[0]).toMatchObject({ status: 'executed' })
  expect([await valueOf(deposit), await balance()]).toEqual([5, left])

  // If the user has cleared the plan's payment account, no money moves.
  await plan(paid, { ...today, amount: 100, linked_asset_id: null })
  expect((await records(`&asset_id=${paid.id}`))[0]).toMatchObject({ status: 'executed', amount: 100 })
  expect([await valueOf(deposit), await balance()]).toEqual([5, left])

  // A plan whose payment account was the holding's default follows a change of that default.
  const other = await addDeposit(1000, '零钱')
  await plan(paid, { ...today, type: 'sell', amount: 100, linked_asset_id: deposit.id })
  await ask('PUT', `/assets/${paid.id}/dividend-preference`, { linked_asset_id: other.id })
  const payers = await ask<RecurringPlan[]>('GET', `/recurring-plans/?asset_id=${paid.id}`)
  expect(payers.map(({ linked_asset_id }) => linked_asset_id)).toEqual([null, '', other.id])
})

test('a plan whose payment account was cleared never uses another one', async () => {
  await ask('PUT', '/cash/settings', { link_mode: 'auto' })
  await ask('GET', '/cash/accounts?ensure=true&currency=CNY')
  const share = await addListed('hk-09801')
  const { id: linked_asset_id } = await ask<Asset>('POST', '/assets/', {
    portfolio_id,
    is_custom: true,
    name: '港币',
    original_currency: 'HKD',
    original_amount: 5000,
  })
  await ask('PUT', `/assets/${share.id}/dividend-preference`, { linked_asset_id })
  const body = {
    type: 'buy',
    amount: 100,
    frequency: 'daily',
    start_date: '2026-09-22',
    linked_asset_id: null,
  }
  const { id } = await plan(share, body)

  // Hong Kong Connect needs another currency, so the holding loses its default.
  await ask('PUT', `/assets/${share.id}`, { is_hk_connect: true })
  await ask('PUT', `/recurring-plans/${id}`, { ...body, remark: '港股' })
  setDay('2026-09-23')
  expect(await records()).toMatchObject([{ status: 'executed' }, { status: 'executed' }])
  expect(await ask('GET', '/cash/accounts?currency=CNY')).toMatchObject([{ balance: 0 }])
})

test('refuses a fourth plan of the same type for a holding, and a fee as high as the amount', async () => {
  const fund = await addFund()
  const other = await addFund()
  const refuse = async (more: object, detail: string) => {
    const body = { type: 'buy', amount: 100, frequency: 'daily', start_date: '2026-09-21', ...more }
    const response = await ask('POST', `/recurring-plans/?asset_id=${fund.id}`, body, 422)
    expect(response).toEqual({ detail })
  }
  for (const asset of [other, other, other, fund, fund]) await plan(asset, {})
  await refuse({ fee_value: 100 }, '手续费须小于金额')
  await plan(fund, {})
  await refuse({}, '每种类型最多添加3个计划')
  await plan(fund, { type: 'sell' })
})

test('refuses a schedule whose day never comes, and stops searching for it', async () => {
  const schedules = ['monthly&day_of_month=5.5', 'monthly&day_of_month=29', 'weekly&day_of_week=1.5']
  for (const schedule of schedules)
    await ask(
      'GET',
      `/recurring-plans/preview-dates?start_date=2026-09-25&frequency=${schedule}`,
      undefined,
      422,
    )
  const stored = { frequency: 'monthly', day_of_month: 5.5, start_date: '2026-09-25' } as const
  const unused = { execution_day_type: 'trading_day', day_of_week: null } as const
  expect(() => nextExecution({ ...stored, ...unused }, '2026-09-25', 'a')).toThrow('执行日无效')
})

test("a payment account that was chosen for a plan remains when the holding's own one changes", async () => {
  const fund = await addFund()
  const { id: own } = await addDeposit(1000)
  const { id: other } = await addDeposit(1000, '零钱')
  const setPayerOfHolding = (linked_asset_id: string | null) =>
    ask('PUT', `/assets/${fund.id}/dividend-preference`, { linked_asset_id })
  const payers = async () =>
    (await ask<RecurringPlan[]>('GET', `/recurring-plans/?asset_id=${fund.id}`)).map(
      ({ linked_asset_id }) => linked_asset_id,
    )
  await plan(fund, { linked_asset_id: own })
  await setPayerOfHolding(other)
  await plan(fund, { linked_asset_id: other })
  const shown = []
  for (const payer of [own, null, other]) {
    await setPayerOfHolding(payer)
    shown.push(await payers())
  }
  expect(shown).toEqual([
    [own, own],
    [own, null],
    [own, other],
  ])
})

test("an execution uses its holding's payment account if its own one was deleted while it waited", async () => {
  const fund = await addFund()
  const { id: own } = await addDeposit(1000)
  const other = await addDeposit(1000, '零钱')
  await ask('PUT', `/assets/${fund.id}/dividend-preference`, { linked_asset_id: other.id })
  await plan(fund, { day_of_month: 22, linked_asset_id: own })
  setDay('2026-09-22')
  expect(await records()).toMatchObject([{ status: 'pending' }])
  await ask('DELETE', `/assets/${own}`)
  setDay('2026-09-23')
  expect([(await records())[0]!.status, await valueOf(other)]).toEqual(['executed', 0])
})

test('a paused plan continues on the day it is resumed, and is never executed twice a day', async () => {
  const fund = await addFund()
  const { id } = await plan(fund, { frequency: 'daily' })
  const nextExecuteDate = async () =>
    (await ask<RecurringPlan[]>('GET', `/recurring-plans/?asset_id=${fund.id}`))[0]!.next_execute_date
  const set = (status: string) => ask('PUT', `/recurring-plans/${id}`, { status })
  await set('paused')
  await set('active')
  expect(await nextExecuteDate()).toBe('2026-09-22')
  await set('paused')
  expect(await nextExecuteDate()).toBeNull()
  setDay('2026-10-12')
  expect(await ask('GET', `/recurring-plans/${id}/preview-resume`)).toEqual({
    next_execute_date: '2026-10-12',
  })
  await set('active')
  expect((await records()).map(({ scheduled_date }) => scheduled_date)).toEqual(['2026-10-12', '2026-09-21'])
  await ask('DELETE', `/recurring-plans/${id}`)
  setDay('2026-10-20')
  expect((await records()).map(({ status }) => status)).toEqual(['executed', 'executed'])
})

test('a plan needs a new payment account if a switch of Hong Kong Connect changes the currency', async () => {
  const share = await addListed('hk-09801', { is_hk_connect: true })
  const yuan = await addDeposit(50_000)
  const other = await addDeposit(50_000, '备用')
  const linked_asset_id = yuan.id
  await ask('PUT', `/assets/${share.id}/dividend-preference`, { linked_asset_id })
  await plan(share, { frequency: 'daily', linked_asset_id })
  await plan(share, { frequency: 'weekly', day_of_week: 3, linked_asset_id: other.id })
  await ask('PUT', `/assets/${share.id}`, { is_hk_connect: false })
  const plans = await ask<RecurringPlan[]>('GET', `/recurring-plans/?asset_id=${share.id}`)
  expect(plans.map((one) => one.linked_asset_id)).toEqual([null, null])
  setDay('2026-10-27')
  expect(new Set((await records()).map(({ status }) => status))).toEqual(new Set(['executed']))
})
