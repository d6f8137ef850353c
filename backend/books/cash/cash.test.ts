import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Account } from '../../accounts/account'
import { openAccounts } from '../../accounts/openAccounts'
import type { Holding } from '../../schema/assets'
import { openStore, type Store } from '../../storage/store'
import { alignHolding } from '../assets/alignment'
import { createHolding } from '../assets/creation'
import { moneyBack, removeHoldings } from '../assets/removal'
import { defaultDisplay } from '../display'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { cashAccounts, ensureCashAccount } from './cash'
import { cashYears, listCashEntries, recordByHand, removeCashEntry } from './cashEntries'
import { cashInterest, interestTotals, interestYears, setCashInterest } from './cashInterest'

const portfolio = {
  description: '',
  color: '#0052D9',
  avatar_icon: null,
  avatar_text: null,
  tags: [],
  goal_amount: null,
  goal_currency: 'CNY',
  xirr_enabled: false,
  settings: defaultDisplay,
}

let store: Store
let account: Account
let today: string

beforeEach(() => {
  store = openStore(':memory:')
  today = '2026-02-27'
  account = openAccounts(store, { now: () => new Date(`${today}T04:00:00Z`), today: () => today })('someone')
  ensureCashAccount(account, 'CNY')
  account.put('portfolios', 'p', { ...portfolio, id: 'p', name: '定投', create_time: '2026-01-02T02:00:00Z' })
})
afterEach(() => store.close())

const balance = () => cashAccounts(account)[0]!.balance
const byHand = (entry_type: string, amount: number) =>
  recordByHand(account, { currency: 'CNY', entry_type, amount, target_balance: amount })

function buyFund(date: string, quantity: number, original_amount: number) {
  const cash_account_id = cashAccounts(account)[0]!.id
  const holding = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: 'a-980101-otc',
    add_mode: 'transaction',
    first_tx_date: '2026-01-05',
    first_tx_price: 1,
    first_tx_quantity: 10,
  })
  const body = { asset_id: holding.id, date, type: 'buy', quantity, original_amount, original_price: 1 }
  return { holding, trade: recordEntry(account, readEntry(account, body), { cash_account_id }) }
}

/** Sells a holding completely and deletes it. The proceeds remain in the cash account. */
function sellOutAndRemove({ id }: Holding) {
  const { quantity } = account.book.valuation(account.book.holding(id)!)
  const sale = { asset_id: id, date: today, type: 'sell', quantity, original_amount: quantity }
  recordEntry(account, readEntry(account, sale), {})
  removeHoldings(account, [account.book.holding(id)!])
}

test('manual entries and those of transactions add up to the balance, and can be deleted', () => {
  byHand('deposit', 1000.1)
  byHand('withdraw', 200.2)
  byHand('adjust', 500)
  byHand('adjust', 500)
  const { holding, trade } = buyFund('2026-01-30', 600, 600)
  expect(balance()).toBe(-100)
  const entries = listCashEntries(account, 'CNY', {})
  expect(entries.map(({ direction, amount, entry_date }) => [direction, amount, entry_date])).toEqual([
    ['out', 299.9, '2026-02-27'],
    ['out', 200.2, '2026-02-27'],
    ['in', 1000.1, '2026-02-27'],
    ['out', 600, '2026-01-30'],
  ])
  expect(cashYears(entries)).toMatchObject([
    {
      year: '2026',
      in_total: 1000.1,
      out_total: 1100.1,
      count: 4,
      months: [
        { month: '2026-02', count: 3 },
        { month: '2026-01', out_total: 600 },
      ],
    },
  ])
  const found = (filter: object) => listCashEntries(account, 'CNY', filter).length
  expect([
    found({ categories: 'manual' }),
    found({ categories: 'buy,sell' }),
    found({ asset_ids: holding.id }),
    found({ portfolio_id: 'p' }),
    found({ portfolio_id: 'ungrouped' }),
  ]).toEqual([3, 1, 1, 1, 0])

  const [correction] = entries
  const ofTrade = entries.at(-1)!
  removeCashEntry(account, correction!.id, false)
  expect(balance()).toBe(199.9)
  expect(() => removeCashEntry(account, ofTrade.id, false)).toThrow('交易详情')
  removeCashEntry(account, ofTrade.id, true)
  expect(balance()).toBe(799.9)
  expect(account.book.entry(trade.id)).toMatchObject({ cash_account_id: null })
})

test('the payment for an existing holding is listed as a purchase, also if a former version stored it', () => {
  const cash_account_id = cashAccounts(account)[0]!.id
  const fund = { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 100 }
  createHolding(account, { ...fund, cash_account_id })
  const purchases = listCashEntries(account, 'CNY', { categories: 'buy' })
  expect(purchases).toMatchObject([{ direction: 'out', transaction_type: 'buy' }])
  for (const transaction_type of ['initial', 'calibration']) {
    account.put('cash_entries', purchases[0]!.id, { ...purchases[0]!, transaction_type })
    const reopened = openAccounts(store, account.clock)('someone')
    expect(listCashEntries(reopened, 'CNY', { categories: 'buy' })).toEqual(purchases)
  }
})

test('entries of a deleted portfolio are found under "no portfolio"', () => {
  sellOutAndRemove(buyFund('2026-01-30', 600, 600).holding)
  account.remove('portfolios', 'p')
  expect(listCashEntries(account, 'CNY', { portfolio_id: 'ungrouped' })).toMatchObject([{ amount: 600 }])
})

test('a transfer with a later date changes balance, statement and the money that returns from that date', () => {
  const custom = { portfolio_id: 'p', is_custom: true, name: '活期', original_amount: 500 }
  const { id: asset_id } = createHolding(account, custom)
  const body = { asset_id, date: '2026-03-02', type: 'sell', original_amount: 200 }
  recordEntry(account, readEntry(account, body), { cash_account_id: cashAccounts(account)[0]!.id })
  const returned = () => moneyBack(account, [account.book.holding(asset_id)!])
  const state = () => [balance(), listCashEntries(account, 'CNY', {}).length, returned()]
  expect(state()).toEqual([0, 0, []])
  today = '2026-03-02'
  expect(state()).toEqual([200, 1, [{ currency: 'CNY', amount: -200 }]])
})

test('no money returns to an account that was calibrated after the payment', () => {
  const payer = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980501-otc', quantity: 900 })
  const holding = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: 'a-980101-otc',
    add_mode: 'transaction',
    first_tx_date: today,
    first_tx_price: 1,
    first_tx_quantity: 200,
    linked_asset_id: payer.id,
  })
  expect(moneyBack(account, [holding])).toEqual([{ currency: 'CNY', amount: 200 }])
  today = '2026-03-02'
  alignHolding(account, payer, { quantity: 650 })
  expect(moneyBack(account, [holding])).toEqual([])
  removeHoldings(account, [holding])
  expect(account.book.valuation(payer).quantity).toBe(650)
})

test('payments of a deleted holding remain, and can be deleted like manual entries', () => {
  sellOutAndRemove(buyFund('2026-02-03', 50, 50).holding)
  const [entry] = listCashEntries(account, 'CNY', {})
  expect(entry).toMatchObject({ transaction_id: null, amount: 50 })
  removeCashEntry(account, entry!.id, false)
  expect(balance()).toBe(0)
})

test.each([
  ['deposit', 0],
  ['withdraw', -1],
  ['adjust', -0.01],
  ['deposit', 0.001],
])('refuses a %s of %d', (type, amount) => {
  expect(() => byHand(type, amount)).toThrow('请输入正确金额')
})

test("calculates interest on the previous day's balance with the terms of that day", () => {
  const terms = (annual_rate: number | null, interest_days_basis: number) =>
    setCashInterest(account, 'CNY', {
      interest_enabled: annual_rate !== null,
      annual_rate,
      interest_days_basis,
    })
  byHand('deposit', 36_000)
  terms(0.01, 360)
  expect(interestTotals(account, 'CNY')).toEqual({ total_interest: 0, month_interest: 0 })
  today = '2026-03-01'
  byHand('withdraw', 40_000)
  today = '2026-03-03'
  byHand('adjust', 73_000)
  terms(0.02, 366)
  today = '2026-03-04'
  terms(null, 360)
  today = '2026-03-09'
  const days = () =>
    cashInterest(account, 'CNY').map(({ record_date, daily_interest }) => [record_date, daily_interest])
  expect(days()).toEqual([
    ['2026-03-04', 4],
    ['2026-03-01', 1],
    ['2026-02-28', 1],
  ])
  expect(interestTotals(account, 'CNY')).toEqual({ total_interest: 6, month_interest: 5 })
  expect(balance()).toBe(73_000)

  // An earlier transaction changes the interest since then.
  buyFund('2026-02-27', 18_000, 18_000)
  expect(days().slice(1)).toEqual([
    ['2026-03-01', 0.5],
    ['2026-02-28', 0.5],
  ])
})

test('adds days with less than a cent of interest up to months and to the total', () => {
  byHand('deposit', 100)
  setCashInterest(account, 'CNY', { interest_enabled: true, annual_rate: 0.0125, interest_days_basis: 365 })
  today = '2027-02-27'
  const days = cashInterest(account, 'CNY')
  const [year, ...earlier] = interestYears(days)
  expect(interestTotals(account, 'CNY').total_interest).toBe(1.25)
  expect(year!.total_interest + earlier[0]!.total_interest).toBeCloseTo(1.25, 9)
  expect(days.every(({ daily_interest }) => [0, 0.01].includes(daily_interest))).toBe(true)
})
