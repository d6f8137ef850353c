import { describe, expect, test } from 'vitest'
import type { Entry } from '../schema/trades'
import { annualReturn } from './annualReturn'
import { replayHolding } from './ledger'
import { cumulativeProfit, positionProfit, type Market } from './position'

/** A market with a constant price, so that all figures can be checked by hand. */
const at = (price: number, rate = 1): Market => ({
  rateOn: () => rate,
  valueOn: (_date, quantity) => ({ own: quantity * price, cny: quantity * price * rate }),
  growth: () => 1,
  incomeNotOut: () => 0,
  smallestQuantity: 0.0001,
})

/** The state of a holding after the prices of `published`. */
const state = (entries: Entry[], market: Market, published: string) =>
  replayHolding(entries, market, published)('2025-12-31')

let days = 0
const entry = (fields: Partial<Entry>): Entry => ({
  id: '',
  asset_id: '',
  portfolio_id: '',
  date: `2025-01-${String(++days).padStart(2, '0')}`,
  type: 'buy',
  ...fields,
  amount: fields.amount ?? fields.original_amount ?? 0,
  fee: fields.fee ?? fields.original_fee ?? 0,
})
const buy = (quantity: number, original_amount: number, amount?: number) =>
  entry({ quantity, original_amount, amount })
const sell = (quantity: number, original_amount: number, original_fee = 0) =>
  entry({ type: 'sell', quantity, original_amount, original_fee })

const openingBaseline = (quantity: number) =>
  entry({ type: 'calibration', sub_type: 'initial', quantity, original_price: 10 })

interface Case {
  story: string
  entries: () => Entry[]
  price: number
  rate?: number
  quantity: number
  cost?: number
  position?: number
  positionCny?: number
  cumulative?: number
}

const cases: Case[] = [
  {
    story: 'the cost is the moving average, and a sale leaves the unit cost as it was',
    entries: () => [buy(1000, 10000), buy(1000, 8000), sell(500, 5500)],
    price: 12,
    quantity: 1500,
    cost: 13500,
    position: 4500,
    cumulative: 5500,
  },
  {
    story: 'a buy costs its fee, a sale brings its amount less the fee',
    entries: () => [buy(100, 1005), sell(40, 480, 3)],
    price: 12,
    quantity: 60,
    cost: 603,
    position: 117,
    cumulative: 192,
  },
  {
    story: 'a reinvested dividend brings units that cost nothing',
    entries: () => [
      buy(1000, 1000),
      entry({ type: 'dividend', sub_type: 'reinvest', quantity: 50, original_amount: 52 }),
    ],
    price: 1.1,
    quantity: 1050,
    cost: 1000,
    position: 155,
    cumulative: 155,
  },
  {
    story: 'a cash dividend counts as profit and leaves the cost alone',
    entries: () => [buy(100, 1000), entry({ type: 'dividend', sub_type: 'cash', original_amount: 30 })],
    price: 10,
    quantity: 100,
    cost: 1000,
    position: 30,
    cumulative: 30,
  },
  {
    story: 'dividends of units that were sold leave with them',
    entries: () => [
      buy(1000, 10000),
      entry({ type: 'dividend', sub_type: 'cash', original_amount: 500 }),
      sell(990, 9900),
    ],
    price: 10,
    quantity: 10,
    cost: 100,
    position: 5,
    cumulative: 500,
  },
  {
    story: 'a foreign holding earns in its own currency, and by the exchange rate in CNY',
    entries: () => [buy(10, 1000, 7000)],
    price: 110,
    rate: 7.2,
    quantity: 10,
    cost: 1000,
    position: 100,
    positionCny: 920,
    cumulative: 100,
  },
  {
    story: 'after selling out, dividends included, the next buy begins a new position',
    entries: () => [
      buy(100, 1000),
      entry({ type: 'dividend', sub_type: 'cash', original_amount: 30 }),
      sell(100, 1100),
      buy(10, 120),
    ],
    price: 11,
    quantity: 10,
    cost: 120,
    position: -10,
    cumulative: 120,
  },
  {
    story: 'a dividend that is paid out after selling out is no profit of the next position',
    entries: () => [
      buy(100, 1000),
      sell(100, 1100),
      entry({ type: 'dividend', sub_type: 'cash', original_amount: 30 }),
      buy(10, 120),
    ],
    price: 11,
    quantity: 10,
    cost: 120,
    position: -10,
    cumulative: 120,
  },
  {
    story: 'whoever confirms that nothing is left knows what the next units cost',
    entries: () => [
      buy(100, 1000),
      sell(100, 1200),
      entry({ type: 'calibration', quantity: 0 }),
      buy(50, 600),
    ],
    price: 13,
    quantity: 50,
    cost: 600,
    position: 50,
    cumulative: 250,
  },
  {
    story: 'rounding leaves nothing of a holding that was sold out',
    entries: () => [buy(100.12345, 1000), sell(100.1234, 1000)],
    price: 10,
    quantity: 0,
    cost: 0,
    position: 0,
    cumulative: 0,
  },
  {
    story: 'a holding added as it stands goes on from the cost and the profit that came with it',
    entries: () => [
      entry({
        type: 'calibration',
        sub_type: 'initial',
        quantity: 100,
        original_price: 10,
        original_cost_price: 9,
        cumulative_pnl_original: 50,
      }),
      buy(100, 1100),
    ],
    price: 12,
    quantity: 200,
    cost: 2000,
    position: 400,
    cumulative: 350,
  },
  {
    story: 'buys recorded later that lead to what a holding was added with tell its cost and profit',
    entries: () => [buy(100, 900), openingBaseline(100), sell(50, 600)],
    price: 12,
    quantity: 50,
    cost: 450,
    position: 150,
    cumulative: 300,
  },
  {
    story: 'buys recorded later that are only a part of it tell neither',
    entries: () => [buy(50, 450), openingBaseline(100)],
    price: 12,
    quantity: 100,
  },
  {
    story: 'a calibrated quantity keeps the unit cost and brings no profit',
    entries: () => [buy(100, 1000), entry({ type: 'calibration', sub_type: 'align', quantity: 90 })],
    price: 12,
    quantity: 90,
    cost: 900,
    position: 180,
    cumulative: 200,
  },
  {
    story: 'after a correction of the quantity cost and profit are open',
    entries: () => [buy(100, 1000), entry({ type: 'adjustment', quantity: -20 })],
    price: 12,
    quantity: 80,
  },
]

test.each(cases)(
  '$story',
  ({ entries, price, rate = 1, quantity, cost, position, positionCny, cumulative }) => {
    days = 0
    const market = at(price, rate)
    const found = state(entries(), market, '2025-02-01')
    const value = market.valueOn('', found.quantity)
    expect(found.quantity).toBeCloseTo(quantity, 6)
    expect(found.cost?.own).toEqual(cost === undefined ? undefined : expect.closeTo(cost, 6))
    expect(positionProfit(found, value)?.own).toEqual(
      position === undefined ? undefined : expect.closeTo(position, 6),
    )
    expect(cumulativeProfit(found, value)?.own).toEqual(
      cumulative === undefined ? undefined : expect.closeTo(cumulative, 6),
    )
    if (positionCny !== undefined) expect(positionProfit(found, value)?.cny).toBeCloseTo(positionCny, 6)
  },
)

test.each([
  ['rounded otherwise', 100.04, true],
  ['other than what was traded', 90, false],
])(
  'transactions still explain the profit after a corrected quantity %s: %f, %s',
  (_how, quantity, isTold) => {
    days = 0
    const entries = [buy(100, 1000), entry({ type: 'calibration', sub_type: 'align', quantity })]
    expect(state(entries, at(12), '2025-02-01').flowsComplete).toBe(isTold)
  },
)

const amountOnly = (trade: Entry): Entry => ({ ...trade, quantity: null, is_simple: true })

test.each<[story: string, trades: () => Entry[], isComplete: boolean]>([
  ['purchases explain more units', () => [amountOnly(buy(0, 900))], true],
  ['purchases explain more units, also after a sale', () => [amountOnly(buy(0, 1200)), sell(20, 240)], true],
  ['a sale explains fewer units', () => [buy(120, 1200), amountOnly(sell(0, 240))], true],
  ["a sale doesn't explain more units", () => [buy(60, 600), amountOnly(sell(0, 240))], false],
  ["a purchase doesn't explain fewer units", () => [buy(120, 1200), amountOnly(buy(0, 90))], false],
  ["a small purchase doesn't explain many more units", () => [buy(60, 600), amountOnly(buy(0, 90))], false],
  ['a purchase explains only the next quantity', () => [amountOnly(buy(0, 900)), openingBaseline(90)], false],
  [
    'a later purchase explains a later quantity',
    () => [buy(90, 900), openingBaseline(90), amountOnly(buy(0, 100))],
    true,
  ],
])('trades with only an amount before the user states a quantity: %s', (_story, trades, isComplete) => {
  days = 0
  const stated = { type: 'calibration', sub_type: 'align', quantity: 100 }
  for (const sub_type of ['initial', 'align']) {
    const entries = [...trades(), entry({ ...stated, sub_type })]
    expect(state(entries, at(12), '2025-02-01').flowsComplete).toBe(isComplete)
  }
})

/**
 * A money market fund that grows by 1 % per day, which is known a day later: on 3 January, 100 units of 1 January are
 * worth 102.01, of which 101 are shown.
 */
const moneyMarket: Market = {
  ...at(1),
  growth: (from, to) => 1.01 ** (Number(to.slice(-2)) - Number(from.slice(-2))),
  incomeNotOut: () => 1 - 1 / 1.01,
  smallestQuantity: 0.01,
}

test("selling all visible units of a money market fund closes the position, although a day's income is missing", () => {
  const quantityAfterSale = (sold: number) => {
    const entries = [
      { ...buy(100, 100), date: '2025-01-01' },
      { ...sell(sold, sold), date: '2025-01-03' },
    ]
    return state(entries, moneyMarket, '2025-01-05').quantity
  }
  expect(quantityAfterSale(101)).toBe(0)
  expect(quantityAfterSale(51)).toBeCloseTo(51.01 * 1.01 ** 2, 6)
})

test.each(['initial', 'align'])(
  'stating the visible units of a money market fund (%s) loses no income',
  (sub_type) => {
    const bought = { ...buy(100, 100), date: '2025-01-01' }
    const stated = { ...entry({ type: 'calibration', sub_type, quantity: 101 }), date: '2025-01-03' }
    for (const published of ['2025-01-02', '2025-01-03', '2025-01-05']) {
      const quantities = [[bought], [bought, stated], [stated]].map(
        (entries) => state(entries, moneyMarket, published).quantity,
      )
      expect(quantities).toEqual(quantities.map(() => expect.closeTo(quantities[0]!, 6) as number))
    }
  },
)

test("a transaction doesn't include income that isn't known yet", () => {
  const daysOf = (date: string) => Number(date.slice(-2))
  const earning: Market = { ...at(1), growth: (from, to) => 1 + (daysOf(to) - daysOf(from)) / 100 }
  const entries = [
    { ...buy(100, 100), date: '2025-01-01' },
    { ...sell(51, 51), date: '2025-01-04' },
  ]
  const quantities = ['2025-01-03', '2025-01-04', '2025-01-06'].map(
    (published) => state(entries, earning, published).quantity,
  )
  expect(quantities).toEqual([51, 52, 52 * 1.02])
})

describe('annual return, weighted by money and time', () => {
  test('equals the result of a spreadsheet program', () => {
    const flows = [
      { date: '2008-01-01', amount: -10000 },
      { date: '2008-03-01', amount: 2750 },
      { date: '2008-10-30', amount: 4250 },
      { date: '2009-02-15', amount: 3250 },
      { date: '2009-04-01', amount: 2750 },
    ]
    expect(annualReturn(flows)).toBeCloseTo(0.373362535, 6)
    expect(annualReturn(flows.slice(0, 3))).toBeUndefined()
  })

  test('includes the first part of a position that was closed and reopened', () => {
    // 1,000 became 1,500 in a year. The 2,000 of the last day have earned nothing yet, but lose their fee.
    const flows = [
      { date: '2023-01-01', amount: -1000 },
      { date: '2024-01-01', amount: 1500 },
      { date: '2025-06-01', amount: -2000 },
      { date: '2025-06-02', amount: 1990 },
    ]
    expect(annualReturn(flows)).toBeCloseTo(0.494, 2)
  })

  test.each([
    ['a loss', -1000, 500, -0.5],
    ['a total loss has no rate', -1000, 0, undefined],
    ['many times the money', -1, 300, 299],
  ])('%s', (_story, paid, returned, rate) => {
    const found = annualReturn([
      { date: '2023-01-01', amount: paid },
      { date: '2024-01-01', amount: returned },
    ])
    expect(found).toEqual(rate === undefined ? undefined : expect.closeTo(rate, 4))
  })
})
