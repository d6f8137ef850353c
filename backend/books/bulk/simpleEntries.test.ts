import { beforeEach, expect, test } from 'vitest'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import type { Holding } from '../../schema/assets'
import { alignHolding } from '../assets/alignment'
import { flowAnalysis } from '../assets/breakdown'
import { createHolding } from '../assets/creation'
import { profitConfig } from '../assets/profitSettings'
import { openBook } from '../openBook'
import { changeEntry } from '../trades/editing'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { recurringHistory } from './recurringHistory'
import { changeSimple, findDuplicates, recordBatch } from './simpleEntries'

const today = '2026-12-22'
let account: Account
let fund: Holding

beforeEach(() => {
  account = openTestAccount(today)
  fund = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 1000 })
})

const batch = (items: object[], more: object = {}) =>
  account.transaction(() => recordBatch(account, { asset_id: fund.id, mode: 'full', items, ...more }))
const buy = (tx_date: string, quantity: number, more: object = {}) => ({
  direction: 'buy',
  tx_date,
  price: 2,
  quantity,
  fee: 1,
  amount: 2 * quantity + 1,
  ...more,
})
const days = () => account.book.entries(fund.id).map(({ date }) => date)

test('three fills of one order are three transactions; a batch with a repeated one is refused as a whole', () => {
  const fills = [buy('2026-03-02', 10), buy('2026-03-02', 20), buy('2026-03-02', 30)]
  expect(batch(fills)).toMatchObject({ created: 3, skipped: [] })
  const again = [buy('2026-03-03', 5), buy('2026-03-02', 20)]
  expect(() => batch(again)).toThrow('有重复的记录')
  expect(days()).toHaveLength(4)
  expect(batch([...again, buy('2026-03-03', 5)], { conflict_policy: 'skip_conflicts' })).toMatchObject({
    created: 1,
    skipped: [
      { tx_date: '2026-03-02', reason: 'duplicate' },
      { tx_date: '2026-03-03', reason: 'duplicate_in_batch' },
    ],
  })
  expect(batch([buy('2026-03-02', 20, { allow_duplicate: true })])).toMatchObject({ created: 1 })
  expect(
    findDuplicates(account, { asset_id: fund.id, items: [buy('2026-03-02', 30), buy('2026-03-02', 31)] }),
  ).toMatchObject({ items: [{ index: 0, existing_quantity: 30, existing_source: 'full' }] })
})

test.each([
  ['included in it, if all trades add up to it', 400, 1000],
  ['included in it, if the user entered an amount from which the units were calculated', 400.0016, 1000],
  ['added to it, if the earlier trades alone add up to it', 1000, 1600],
  ['added to it, if the trades never add up to it', 300, 1600],
])('trades on the day of the opening quantity are %s', (_, earlier, held) => {
  batch([buy(today, 600), buy('2026-03-02', earlier)])
  expect(account.book.valuation(fund).quantity).toBe(held)

  const later = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980201-otc', quantity: 1000 })
  batch([buy(today, 600)], { asset_id: later.id })
  batch([buy('2026-03-02', earlier)], { asset_id: later.id })
  expect(account.book.valuation(later).quantity).toBe(held)
})

test('an opening quantity includes only the trades of its day that lead to it', () => {
  batch([buy(today, 500), buy(today, 600), buy('2026-03-02', 400)])
  expect(account.book.valuation(fund).quantity).toBe(1500)
})

test.each([
  ['includes it', 1500],
  ['is from before it', 1000],
])('an imported purchase counts once if the quantity that was corrected that day %s', (_, quantity) => {
  const yesterday = {
    portfolio_id: 'p',
    system_asset_id: 'a-980101-otc',
    quantity: 1000,
    held_on: '2026-12-21',
  }
  fund = createHolding(account, yesterday)
  alignHolding(account, fund, { quantity })
  batch([buy(today, 500)])
  expect(account.book.valuation(fund).quantity).toBe(1500)
})

test.each([
  ['on the day of the opening quantity', today, 1500, [600, 500], buy('2026-03-02', 400), 1500],
  ['before a purchase of its day', '2026-12-10', 1300, [500], buy('2026-12-15', 300), 1800],
])(
  'trades that are imported newest first count once if a quantity was corrected %s',
  (_, held_on, corrected, ofDay, older, held) => {
    const known = { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 1000, held_on }
    fund = createHolding(account, known)
    const [opening] = account.book.entries(fund.id)
    account.book.saveEntry({ ...opening!, create_time: `${today}T01:00:00.000Z` })
    alignHolding(account, fund, { quantity: corrected })
    batch(ofDay.map((quantity) => buy(today, quantity)))
    batch([older])
    expect(account.book.valuation(fund).quantity).toBe(held)
  },
)

test('a corrected quantity still includes the trades imported before it when others of that day follow', () => {
  batch([buy(today, 600)])
  const create_time = `${today}T01:00:00.000Z`
  account.book.saveEntries(account.book.entries(fund.id).map((entry) => ({ ...entry, create_time })))
  alignHolding(account, fund, { quantity: 1000 })
  batch([buy(today, 100)])
  expect(account.book.valuation(fund).quantity).toBe(1100)
})

test("an import doesn't decide again which trades an earlier quantity included", () => {
  const known = { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 1000, held_on: '2026-12-10' }
  fund = createHolding(account, known)
  batch([buy('2026-03-02', 400), buy('2026-12-10', 600)])
  changeEntry(account, account.book.entries(fund.id)[0]!.id, { quantity: 1000, original_amount: 2001 })
  batch([buy(today, 50)])
  expect(account.book.valuation(fund).quantity).toBe(1050)
})

test.each([
  ['a dividend', 1000, { direction: 'dividend', tx_date: '2026-03-02', amount: 58 }],
  ['one of several purchases', 600, buy('2026-03-02', 400)],
])(
  'a purchase recorded after the opening quantity is added to it, also if %s is imported later',
  (_, quantity, older) => {
    const purchase = { asset_id: fund.id, type: 'buy', date: today, quantity, original_amount: 2 * quantity }
    recordEntry(account, readEntry(account, purchase), {})
    batch([older])
    expect(account.book.valuation(fund).quantity).toBe(1000 + quantity)
  },
)

test('a share bought at another price on the same day is no duplicate', () => {
  const { id: asset_id } = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: 'a-609101',
    quantity: 0,
  })
  const items = [10, 10.1].map((price) => ({ ...buy('2026-03-02', 100), price, amount: 100 * price }))
  batch(items.slice(0, 1), { asset_id })
  expect(findDuplicates(account, { asset_id, items }).items.map(({ index }) => index)).toEqual([0])
})

test('finds a duplicate dividend by its amount before or after tax, also if it was paid in CNY', () => {
  const connected = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: 'hk-09812',
    quantity: 1000,
    is_hk_connect: true,
  })
  const paid = { type: 'dividend', sub_type: 'cash', date: '2026-03-02', gross_amount: 100 }
  const money = { original_amount: 100, amount: 90, exchange_rate: 0.9 }
  const known: [holding: Holding, money: object, same: number[], other: number][] = [
    [fund, { original_amount: 80 }, [80, 100], 90],
    [connected, money, [100, 111.11], 90],
  ]
  for (const [{ id: asset_id }, arrived, same, other] of known) {
    recordEntry(account, readEntry(account, { asset_id, ...paid, ...arrived }), {})
    const items = [...same, other].map((amount) => ({
      direction: 'dividend',
      sub_type: 'cash',
      tx_date: paid.date,
      amount,
    }))
    expect(findDuplicates(account, { asset_id, items }).items.map(({ index }) => index)).toEqual([0, 1])
  }
})

test('compares the amounts of dividends, even if the units held then are unknown', () => {
  const shares = { portfolio_id: 'p', system_asset_id: 'a-609101', quantity: 1000 }
  const { id: asset_id } = createHolding(account, shares)
  const paid = { direction: 'dividend', sub_type: 'cash', tx_date: '2026-06-12', amount: 956.8 }
  batch([buy('2026-03-02', 100), paid], { asset_id })
  const items = [956.8, 50].map((amount) => ({ ...paid, tx_date: '2026-06-18', amount }))
  expect(findDuplicates(account, { asset_id, items }).items.map(({ index }) => index)).toEqual([0])
})

test('the cost of a Hong Kong Connect transaction is the settled amount', () => {
  const kind = { portfolio_id: 'p', system_asset_id: 'hk-09812', is_hk_connect: true }
  const { id: asset_id } = createHolding(account, { ...kind, quantity: 0 })
  const trade = {
    direction: 'buy',
    tx_date: '2026-12-18',
    amount: 69_050,
    price: 690,
    quantity: 100,
    fee: 50,
  }
  const sale = { ...trade, direction: 'sell', quantity: 50, settled_amount: 31_050 }
  const saved = batch([{ ...trade, settled_amount: 62_150 }, sale], { asset_id }).items
  const told = saved.map(({ id }) => account.book.entry(id))
  // The fee is in CNY, too.
  const money = { fee: 50, exchange_rate: 0.9, original_fee: expect.closeTo(55.56, 2) as number }
  expect(told).toMatchObject([
    { ...money, amount: 62_150 },
    { ...money, amount: 31_050, original_amount: 34_500 },
  ])
  const paidOut = { direction: 'dividend', sub_type: 'cash', tx_date: '2026-12-21', amount: 90 }
  const dividend = { ...paidOut, settled_amount: 90 }
  expect(account.book.entry(batch([dividend], { asset_id }).items[0]!.id)?.amount).toBe(90)
  expect(findDuplicates(account, { asset_id, items: [dividend] }).items).toHaveLength(1)
})

test.each([
  ['us-lksp', { direction: 'sell', price: 211.37, quantity: 3, fee: 1.99 }, 634.11],
  ['a-980101-otc', { direction: 'dividend', sub_type: 'reinvest', price: 2, quantity: 20.5, fee: 0 }, 41],
])(
  'an imported list of %s gives the same figures to the cent as typing them',
  (system_asset_id, row, original_amount) => {
    const { id: asset_id } = createHolding(account, { portfolio_id: 'p', system_asset_id, quantity: 100 })
    const date = '2026-12-21'
    const { direction: type, price: original_price, fee: original_fee, ...more } = row
    const typed = { asset_id, date, type, original_price, original_fee, original_amount, ...more }
    const one = recordEntry(account, readEntry(account, typed), {})
    const item = { ...row, tx_date: date, amount: 0, allow_duplicate: true }
    const { id, create_time } = account.book.entry(batch([item], { asset_id }).items[0]!.id)!
    expect(account.book.entry(id)).toEqual({ ...one, id, create_time })
  },
)

test('counts the quantity of an imported dividend without a value', () => {
  const { id: asset_id } = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: 'us-lksp',
    quantity: 100,
  })
  const paid = {
    direction: 'dividend',
    sub_type: 'reinvest',
    tx_date: '2026-12-21',
    price: 200,
    quantity: 0.5,
  }
  const { id } = batch([paid], { asset_id }).items[0]!
  const whole = account.book.entry(id)!
  account.put('transactions', id, { ...whole, original_amount: 0, amount: 0 })
  expect(openBook(account).entry(id)).toEqual(whole)
})

test('saves a list that is sorted newest first in chronological order, also within a day', () => {
  const sellAll = { ...buy('2026-03-03', 1010), direction: 'sell', amount: 2020 }
  const { id: asset_id } = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980201-otc' })
  const items = [buy('2026-03-03', 500, { price: 3, amount: 1501 }), sellAll, buy('2026-03-03', 10)]
  batch([...items, buy('2026-03-02', 1000)], { asset_id })
  expect(account.book.valuation(account.book.holding(asset_id)!)).toMatchObject({
    quantity: 500,
    cost: { own: 1501 },
  })
})

test('names the day of a sale in a list that exceeds the holding', () => {
  const sell = (tx_date: string, quantity: number) => ({ ...buy(tx_date, quantity), direction: 'sell' })
  const later = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980201-otc', quantity: 0 })
  const list = [sell('2026-05-04', 90), buy('2026-04-02', 40), sell('2026-03-10', 60), buy('2026-03-02', 100)]
  expect(() => batch(list, { asset_id: later.id })).toThrow('2026-05-04 卖出超过持有份额')
})

test('entries with only an amount change neither holding nor profit, but the annual return', () => {
  const before = account.book.valuation(fund)
  const worth = before.value.own
  expect(before.annualReturn?.()).toBeUndefined()
  const items = [{ direction: 'buy', tx_date: '2024-12-22', amount: Math.round(worth / 1.21), fee: 5 }]
  expect(() => batch(items)).toThrow('请填写价格和份额')
  const { items: saved } = batch(items, { mode: 'auto' })
  const after = account.book.valuation(account.book.holding(fund.id)!)
  expect(after).toMatchObject({ quantity: 1000, value: before.value, position: before.position })
  expect(after.annualReturn?.()).toBeCloseTo(10, 0)

  const { fee: _fee, ...resent } = items[0]!
  changeSimple(account, saved[0]!.id, { ...resent, remark: '首笔' })
  expect(account.book.entry(saved[0]!.id)).toMatchObject({ original_fee: 5, remark: '首笔' })

  changeSimple(account, saved[0]!.id, buy('2024-12-20', 100))
  expect(account.book.entry(saved[0]!.id)).toMatchObject({ quantity: 100, date: '2024-12-20' })
  expect(account.book.entry(saved[0]!.id)?.is_simple).toBeUndefined()
})

test.each([
  [
    'a purchase',
    [buy('2026-03-02', 400)],
    { tx_reason: 'missing_buys', tx_missing_qty: 600 },
    'missing_buys',
  ],
  ['a sale', [buy('2026-03-02', 1300)], { tx_reason: null }, 'missing_sales'],
  [
    'the units of a purchase',
    [buy('2026-03-02', 400), { direction: 'buy', tx_date: '2026-03-03', amount: 1200 }],
    { tx_reason: null },
    'amounts_only',
  ],
])('says what is missing to explain the opening quantity: %s', (_missing, items, gap, reason) => {
  batch(items, { mode: 'auto' })
  const holding = account.book.holding(fund.id)!
  expect(profitConfig(account, holding)).toMatchObject(gap)
  expect(flowAnalysis(account, holding)).toMatchObject({ available: false, reason })
})

test('generates a recurring purchase on trading days, without those that are already recorded', () => {
  batch([buy('2026-03-10', 10)])
  const rule = { asset_id: fund.id, direction: 'buy', frequency: 'monthly', day_of_month: 1, mode: 'full' }
  const range = { start_date: '2026-01-01', end_date: '2026-04-30', amount: 1000, fee: 1.5 }
  const monthly = recurringHistory(account, { ...rule, ...range })
  // New Year and a Sunday are moved to the next trading day, also after a longer holiday.
  expect(monthly.items.map(({ tx_date }) => tx_date)).toEqual([
    ...['2026-01-02', '2026-02-02', '2026-03-02', '2026-04-01'],
  ])
  expect(monthly.coverage.clamped).toBe(false)
  const [first] = monthly.items
  expect(first!.quantity! * first!.price! + 1.5).toBeCloseTo(1000, 1)
  const weekly = recurringHistory(account, { ...rule, ...range, frequency: 'weekly', day_of_week: 2 })
  expect(weekly.skipped).toEqual([{ tx_date: '2026-03-10' }])
  expect(() => recurringHistory(account, { ...rule, ...range, start_date: '2025-04-28' })).toThrow('1 年')
})

test('a sale of all shown units closes a position from generated purchases', () => {
  const { id: asset_id } = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-519801' })
  const rule = { asset_id, direction: 'buy', frequency: 'weekly', amount: 1000, mode: 'full' }
  const { items } = recurringHistory(account, { ...rule, start_date: '2026-03-02', end_date: '2026-03-31' })
  batch(
    items.map((item) => ({ ...item, direction: 'buy' })),
    { asset_id },
  )
  const figures = () => account.book.valuation(account.book.holding(asset_id)!)
  // The app shows units of exchange-traded funds with two decimals.
  const quantity = round(figures().quantity, 2)
  batch([{ direction: 'sell', tx_date: '2026-04-01', price: 4, quantity }], { asset_id })
  expect(figures()).toMatchObject({ quantity: 0, cleared: true })
})

test('says so if the first price of a custom fund is later than the first date', () => {
  const knownPrices = ['2026-04-28', '2026-04-29'].map((date) => ({ date, price: 2 }))
  const told = { id: 'own-1', code: '101234', name: '新基金', currency: 'CNY', knownPrices }
  const { id: system_asset_id } = account.book.saveFund(told)
  const { id: asset_id } = createHolding(account, { portfolio_id: 'p', system_asset_id, quantity: 1 })
  const rule = {
    asset_id,
    direction: 'buy',
    frequency: 'daily',
    start_date: '2026-04-20',
    end_date: '2026-04-30',
  }
  const { items, coverage } = recurringHistory(account, { ...rule, amount: 100, mode: 'full' })
  expect(items).toHaveLength(2)
  expect(coverage).toEqual({ clamped: true, net_value_first_date: '2026-04-28' })
})
